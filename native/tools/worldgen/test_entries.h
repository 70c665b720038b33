#pragma once
#include <string>

namespace worldgen {

// Puts worlds that do not ship beside those that do: one with several stages, two without their packages, one
// that needs a newer program, and one that only this program can ride. For tests, pictures of screens and the
// stand-in server. programLooks: the looks folder beside the program, whose other files are needed too.
void addTestEntries(const std::string& content, const std::string& looks, const std::string& programLooks);

}  // namespace worldgen
