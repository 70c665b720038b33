#pragma once
#include <string>

#include "pv/base/json.h"

namespace pvw {

// How every self-check of the program ends: adds "ok" to the result, writes it to the file and prints the
// verdict. Answers the exit code. A result that cannot be written is a failed check.
int finishCheck(const std::string& path, pv::Json result, bool passed);

}  // namespace pvw
