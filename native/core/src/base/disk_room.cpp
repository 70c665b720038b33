/*
 * Tells how much may still be written beside a path, with 200,000,000 bytes held back.
 */
#include "pv/base/disk_room.h"

#include <filesystem>
#include <limits>
#include <system_error>

#include "pv/base/file.h"

namespace pv {

std::uint64_t diskRoom(const std::string& path) {
  constexpr std::uintmax_t ridesBytes = 200'000'000;
  std::error_code unknown;
  const auto space = std::filesystem::space(parentFolder(path), unknown);
  // A disk that gives no figure counts as endless, not as full.
  if (unknown) return std::numeric_limits<std::uint64_t>::max();
  // Compared first, since the unsigned difference would wrap.
  return space.available > ridesBytes ? space.available - ridesBytes : 0;
}

}  // namespace pv
