/*
 * Picks the riders of a race by seed and category, and turns weight and height into factors for
 * drawing a body.
 */
#include "pv/races/field.h"

#include <algorithm>
#include <cmath>

#include "pv/base/random.h"

namespace pv::races {

std::vector<std::string> drawField(double seed, const std::string& category, double count,
                                   const std::vector<Persona>& cast) {
  constexpr double fewest = 4, most = 15;
  std::vector<std::string> ids;
  for (const Persona& persona : cast) {
    if (persona.category == category) ids.push_back(persona.id);
  }
  // Sorted first so that the draw does not depend on the order of the cast.
  std::sort(ids.begin(), ids.end());
  RngState random = subSeed(seedFromNumber(seed), category);
  shuffle(ids, random);
  // A count of 7.9 gives 7 and one of 2 gives 4, but never more riders than the category has.
  const double wanted = std::isfinite(count) ? std::clamp(std::floor(count), fewest, most) : fewest;
  ids.resize(std::min(ids.size(), static_cast<std::size_t>(wanted)));
  return ids;
}

BodyFactors bodyFactors(double massKg, double heightCm) {
  const double height = heightCm > 0 && heightCm < 260 ? heightCm : 178;
  BodyFactors body;
  if (massKg > 0 && massKg < 300) {
    // 82 kg at 180 cm is an index of 25.3, hence a build of about 1.08.
    const double massIndex = massKg / ((height / 100) * (height / 100));
    body.build = std::clamp((massIndex - 22) * 0.025 + 1, 0.9, 1.1);
  }
  body.scale = std::clamp(height / 178, 0.87, 1.12);
  return body;
}

}  // namespace pv::races
