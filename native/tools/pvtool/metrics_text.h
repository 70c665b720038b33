#pragma once
#include <string>

#include "pv/base/file.h"

// Prints the training figures of a FIT file. False, and the reason, when it can't be read.
[[nodiscard]] bool printMetrics(const pv::Bytes& fit, double ftp, std::string& error);
