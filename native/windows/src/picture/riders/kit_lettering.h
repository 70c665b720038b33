#pragma once
#include <string>
#include <vector>

#include "pv/apparel/compose.h"

namespace pvw {

// The texts of a kit in capitals, for the painter of its cloth. At most four; any thread. False when there is
// no face to draw them with.
[[nodiscard]] bool rasteriseLettering(const std::vector<std::string>& lines, pv::apparel::TextAtlas& atlas);

}  // namespace pvw
