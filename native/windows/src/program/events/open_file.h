#pragma once
#include <string>
#include <vector>

namespace pvw {

struct App;

// Files that the rider dropped on the window or named on the command line: their content decides what they are.
// For what the program does not know, a notice says what it can open. All rides go into one import.
void openFiles(App& app, const std::vector<std::string>& paths);

}  // namespace pvw
