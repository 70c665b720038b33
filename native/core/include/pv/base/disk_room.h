#pragma once
#include <cstdint>
#include <string>

namespace pv {

// How many bytes may still be written to the disk of a file or folder that is there or to come. Its last 200 MB are
// left alone: rides are saved there.
std::uint64_t diskRoom(const std::string& path);

}  // namespace pv
