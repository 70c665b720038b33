#pragma once
#include <string>
#include <vector>

namespace platform {

// Runs a program found by PATH to its end, without input or output. Its exit code; -1 when it could not be run.
int runToEnd(std::vector<std::string> words);

}  // namespace platform
