/*
 * Reads a star catalogue: a four-byte mark, a count, then the stars as raw records copied straight
 * into memory.
 */
#include "pv/sky/stars.h"

#include <cstdint>
#include <cstring>

#include "pv/base/number.h"

namespace pv::sky {

bool readStarCatalogue(std::span<const unsigned char> file, std::vector<Star>& stars) {
  stars.clear();
  constexpr std::size_t header = 8;
  if (file.size() <= header || std::memcmp(file.data(), "PVS1", 4) != 0) return false;
  std::uint32_t count = 0;
  std::memcpy(&count, file.data() + 4, 4);
  // Checked before the resize, so a wrong count can't demand memory. Failure leaves the list
  // empty.
  if (!fits(file.size(), header, count, sizeof(Star))) return false;
  stars.resize(count);
  if (count > 0) std::memcpy(stars.data(), file.data() + header, count * sizeof(Star));
  return true;
}

}  // namespace pv::sky
