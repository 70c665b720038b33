#pragma once
#include <cstdint>
#include <string>
#include <vector>

#include "pv/races/persona.h"

namespace pv::races {

// Who rides a race: from these three every machine draws the same riders.
struct RaceField {
  std::uint32_t seed = 0;
  std::string category;
  std::int32_t count = 0;
};

// The ids of 4 to 15 riders, fewer when the category has fewer. The order of the cast doesn't matter.
std::vector<std::string> drawField(double seed, const std::string& category, double count,
                                   const std::vector<Persona>& cast);

struct BodyFactors {
  double scale = 1;  // against a rider of 178 cm
  double build = 1;  // above 1: sturdier
};
// What is no height or mass of a person counts as the usual one.
BodyFactors bodyFactors(double massKg, double heightCm);

}  // namespace pv::races
