#pragma once
#include <string>

// What keeps a file from being read or written.
namespace pv {

// Nothing has this name. A file that merely can't be read or asked about is there.
bool isAbsent(const std::string& path);

// Why the last write on this thread failed, as a sentence for the rider: "The disk is full." Ask at once.
std::string writeProblem(const std::string& path);

}  // namespace pv
