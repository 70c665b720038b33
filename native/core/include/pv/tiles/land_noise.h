#pragma once
#include <cstdint>
#include <string_view>

#include "pv/tiles/tile_doc.h"

// The ground that a new tile begins with. The same kind, place and seed give the same height everywhere.
namespace pv::tile {

double valueNoise(double x, double y, std::uint32_t seed, int octaves);  // 0 to 1
double hash01(int a, int b, int c);                                      // 0 to 1

double startHeight(std::string_view kind, double x, double y, std::uint32_t seed);  // metres
Heights startHeights(std::string_view kind, std::uint32_t seed);

}  // namespace pv::tile
