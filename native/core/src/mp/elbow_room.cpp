#include "pv/mp/elbow_room.h"

#include <algorithm>
#include <cmath>

namespace pv::mp {
namespace {

constexpr float abreast = 1.0f, inLine = 2.4f;  // between the middles of two riders
constexpr float overlap = 1.5f;                 // nearer than this along the road they ride side by side
constexpr float sameLine = 0.45f;
constexpr float farthest = 1.2f;  // that anybody is moved along the road

struct Push {
  float ahead = 0, aside = 0;  // of the second rider, away from the first
};

Push between(const Neighbour& a, const Neighbour& b) {
  const float gap = b.distance + b.ahead - a.distance - a.ahead,
              side = b.lateral + b.aside - a.lateral - a.aside;
  if (std::fabs(gap) >= inLine || std::fabs(side) >= abreast) return {};
  // Who rides beside his neighbour finds no room before or behind him.
  if (std::fabs(side) < sameLine && std::fabs(b.distance - a.distance) > inLine - farthest)
    return {.ahead = std::copysign(std::min(inLine - std::fabs(gap), farthest), gap)};
  const float share = std::min((inLine - std::fabs(gap)) / (inLine - overlap), 1.0f);
  // To the side where he rides: the way to the other one ends at the widest, within his neighbour.
  const float rides = b.lateral - a.lateral;
  const float to = std::copysign(1.0f, std::fabs(rides) < sameLine ? side : rides);
  return {.aside = to * std::min(abreast - to * side, abreast) * share};
}

}  // namespace

void makeElbowRoom(std::span<Neighbour> bunch, double seconds) {
  constexpr float yields = 3, returns = 0.2f;  // shares a second
  constexpr float widest = 1, edge = 2.4f;     // the last from the road's middle
  const auto time = static_cast<float>(std::min(seconds, 0.1));
  for (std::size_t i = 0; i < bunch.size(); ++i) {
    Neighbour& a = bunch[i];
    for (std::size_t k = i + 1; k < bunch.size(); ++k) {
      Neighbour& b = bunch[k];
      const Push push = between(a, b);
      const float ofA = a.held ? 0 : b.held ? 1 : 0.5f, ofB = b.held ? 0 : 1 - ofA;
      a.ahead -= yields * time * ofA * push.ahead, a.aside -= yields * time * ofA * push.aside;
      b.ahead += yields * time * ofB * push.ahead, b.aside += yields * time * ofB * push.aside;
    }
    if (a.held) continue;
    const float left = std::min(-edge - a.lateral, 0.0f), right = std::max(edge - a.lateral, 0.0f);
    a.ahead = std::clamp(a.ahead * (1 - returns * time), -farthest, farthest);
    a.aside = std::clamp(a.aside * (1 - returns * time), std::max(left, -widest), std::min(right, widest));
  }
}

}  // namespace pv::mp
