#include "road_sides.h"

#include <algorithm>
#include <cmath>

#include "pv/base/parallel.h"
#include "ribbon_look.h"
#include "road_ground.h"

namespace pv {

namespace {

constexpr float vergeM = 4.2f, vergeDropM = 0.75f;
constexpr float levelM = 24;  // how far the road's own level may go on towards a hill
constexpr float bankM = 36;
constexpr float closeM = 0.1f;
constexpr float bridgeM = 3;

// One side of a row, seen from the edge of its asphalt outwards.
class Beside {
 public:
  Beside(const RoadPlace& place, float3 outwards, const RibbonLook& look, const RoadGround& ground,
         const std::vector<RoadStep>& roads)
      : edge_(place.point + outwards * look.roadHalfWidth),
        outwards_(outwards),
        halfWidth_(look.roadHalfWidth),
        ground_(ground),
        roads_(roads) {}

  // How deep the land lies below the edge.
  float landAt(float out) const {
    const float3 point = edge_ + outwards_ * out;
    const auto land = ground_.at(point.x, point.z);
    return land ? edge_.y - land->height : bankM;
  }

  // Where the next asphalt begins that is not higher than this one, or far off. What is higher has banks of
  // its own, and the land goes on below them.
  struct Asphalt {
    float out = 2 * bankM, down = 0;
  };
  Asphalt nextAsphalt() const {
    constexpr float least = 0.25f;
    for (float out = 0; out < bankM;) {
      const Asphalt nearest = asphaltFrom(out);
      if (nearest.out < closeM) return {out, nearest.down};
      out += std::max(nearest.out, least);
    }
    return {};
  }

 private:
  Asphalt asphaltFrom(float out) const {
    constexpr float higherM = 0.3f;
    const float3 point = edge_ + outwards_ * out;
    Asphalt nearest;
    for (const RoadStep& road : roads_) {
      const RoadStep::Place place = road.nearest(point);
      if (place.height > edge_.y + higherM || place.distance - halfWidth_ >= nearest.out) continue;
      nearest = {place.distance - halfWidth_, edge_.y - place.height};
    }
    return nearest;
  }

  float3 edge_, outwards_;
  float halfWidth_;
  const RoadGround& ground_;
  const std::vector<RoadStep>& roads_;
};

BesideRoad vergeTo(float out) {
  return {out, vergeDropM * out / vergeM};
}

// A bank of 45° down to the land. With less room it is steeper, up to a wall that leans a little.
RoadSide bankDown(const Beside& beside, BesideRoad verge, float room) {
  constexpr float stepM = 0.5f, sunkM = 0.3f, lean = 0.12f, narrowM = 2;
  BesideRoad foot = {room, beside.landAt(room)};
  for (float out = verge.out; out < room; out += stepM) {
    const float land = beside.landAt(out);
    if (land > verge.down + out - verge.out) continue;
    foot = {out, land};
    break;
  }
  foot.down = std::max(foot.down, verge.down) + sunkM;
  const float drop = foot.down - verge.down;
  if (foot.out - verge.out < drop) {
    verge = vergeTo(std::clamp(foot.out - drop, std::min(narrowM, verge.out), verge.out));
    verge = vergeTo(std::clamp(foot.out - lean * drop, 0.0f, verge.out));
  }
  return {verge, foot};
}

RoadSide layRoadSide(const Beside& beside) {
  constexpr float clearM = 1, stepM = 1, levelWithM = 1;
  const Beside::Asphalt next = beside.nextAsphalt();
  if (next.out < closeM) return {};
  const float half = next.out / 2;
  const BesideRoad verge = vergeTo(std::min(vergeM, half));
  if (beside.landAt(verge.out) <= verge.down) return {verge, verge};

  const float level = std::min(levelM, half);
  for (float out = verge.out + stepM; out <= level; out += stepM) {
    if (beside.landAt(out) <= verge.down) return {verge, {out, verge.down}};
  }
  // Two roads side by side share what lies between them.
  if (half < levelM && std::abs(next.down) < levelWithM) return {verge, {half, verge.down}};
  return bankDown(beside, verge, std::min(next.out - std::min(clearM, next.out / 4), bankM));
}

// How far the nearest road that goes through below lies below; 0 where there is none.
float clearanceOf(const RoadPlace& place, const RibbonLook& look, const std::vector<RoadStep>& roads) {
  constexpr float besideM = 1.2f, sameWay = 0.866f;
  float clearance = 0;
  for (const RoadStep& road : roads) {
    const bool crosses = std::abs(dot(levelDirection(road.from, road.to), place.forward)) < sameWay;
    for (const float out : {-1.0f, 0.0f, 1.0f}) {
      const RoadStep::Place below = road.nearest(place.point + place.side * (out * look.roadHalfWidth));
      const float height = place.point.y - below.height;
      if (height < bridgeM || below.distance > look.roadHalfWidth + besideM) continue;
      if (!crosses && out != 0) continue;
      if (clearance == 0 || height < clearance) clearance = height;
    }
  }
  return clearance;
}

// Where a pass leaves an earlier one, its asphalt lies lower until it is clear of the other.
float sunkOf(const RoadPlace& place, const RibbonLook& look, const std::vector<RoadStep>& roads) {
  constexpr float depthM = 0.02f, levelWithM = 0.1f, besideM = 0.3f;
  float sunk = 0;
  for (const RoadStep& road : roads) {
    if (!road.earlier) continue;
    const RoadStep::Place other = road.nearest(place.point);
    const float higher = place.point.y - other.height;
    if (other.distance > 2 * look.roadHalfWidth + besideM || std::abs(higher) > levelWithM) continue;
    sunk = std::max(sunk, higher + depthM);
  }
  return sunk;
}

}  // namespace

std::vector<RoadSection> layRoadSections(const RoadRows& rows, const RoadGround& ground,
                                         const RibbonLook& look) {
  constexpr int band = 256;
  std::vector<RoadSection> sections(static_cast<std::size_t>(rows.count()));
  parallelFor((rows.count() + band - 1) / band, [&](int at) {
    for (int row = at * band; row < std::min((at + 1) * band, rows.count()); ++row) {
      if (!rows.laidFrom(row) && !rows.laidFrom(row - 1)) continue;
      const RoadPlace& place = rows[row].place;
      const std::vector<RoadStep> roads = rows.around(row, bankM + 2 * look.roadHalfWidth);
      RoadSection& section = sections[static_cast<std::size_t>(row)];
      section.clearance = clearanceOf(place, look, roads);
      section.sunk = sunkOf(place, look, roads);
      for (const std::size_t side : {0, 1}) {
        const float3 outwards = side == 0 ? place.side : -place.side;
        section.sides[side] = layRoadSide(Beside(place, outwards, look, ground, roads));
      }
    }
  });
  return sections;
}

}  // namespace pv
