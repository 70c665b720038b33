#pragma once
#include <string>

namespace pvw {

// Downloads leave the last of the disk alone: rides are saved there. path: of the file that grows.
bool hasRoomFor(const std::string& path);

}  // namespace pvw
