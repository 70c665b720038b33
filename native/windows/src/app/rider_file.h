#pragma once
#include <string>

#include "pv/base/json.h"

namespace pvw {

// Small documents that the program keeps for the rider, in the data folder. Always an object: a missing one
// is empty. One that does not parse is moved aside first, so that no later write destroys it.
pv::Json readRiderFile(const std::string& name);
pv::Json readRiderFileAt(const std::string& path);  // the same, in another folder
// False when it could not be written; the old one is still there.
bool writeRiderFile(const std::string& name, const std::string& text);

}  // namespace pvw
