#pragma once
#include <span>
#include <vector>

namespace pv::sky {

// A star as the catalogue's file and the shader have it.
struct Star {
  float x = 0, y = 0, z = 0;  // towards it: equatorial, J2000
  float magnitude = 0;
  float colour = 0;  // index B-V: blue below 0, red above 1
};
static_assert(sizeof(Star) == 20);

// "PVS1", the count, the stars from the brightest on. False when the file is another or too short.
[[nodiscard]] bool readStarCatalogue(std::span<const unsigned char> file, std::vector<Star>& stars);

}  // namespace pv::sky
