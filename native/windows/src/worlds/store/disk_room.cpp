#include "worlds/store/disk_room.h"

#include <filesystem>
#include <system_error>

#include "pv/base/file.h"

namespace pvw {

bool hasRoomFor(const std::string& path) {
  constexpr std::uintmax_t ridesBytes = 200'000'000;
  std::error_code unknown;
  const auto space = std::filesystem::space(pv::parentFolder(path), unknown);
  return unknown || space.available > ridesBytes;
}

}  // namespace pvw
