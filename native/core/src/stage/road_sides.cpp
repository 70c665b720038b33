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

// Where the next asphalt begins beside a row, seen from its edge; far off when there is none.
struct NextAsphalt {
  float out = 2 * bankM, down = 0;
};

// One side of a row.
struct Outwards {
  Outwards(const RoadPlace& place, std::size_t side, const RibbonLook& look)
      : way(side == 0 ? place.side : -place.side), edge(place.point + way * look.roadHalfWidth) {}

  float3 at(float out) const { return edge + way * out; }

  float3 way, edge;
};

// What is higher than the row doesn't count: it has banks of its own, and the land goes on below them.
NextAsphalt asphaltAround(const Outwards& row, float out, float halfWidth,
                          const std::vector<RoadStep>& roads) {
  constexpr float higherM = 0.3f;
  NextAsphalt nearest;
  for (const RoadStep& road : roads) {
    const RoadStep::Place place = road.nearest(row.at(out));
    // Of two edges that lie on each other the earlier one has the verge.
    const float away = place.distance - halfWidth + (road.earlier ? 0 : 2 * closeM);
    if (place.height > row.edge.y + higherM || away >= nearest.out) continue;
    nearest = {away, row.edge.y - place.height};
  }
  return nearest;
}

// Where a loop closes, or a pass lies a finger's breadth above an earlier one, the road simply goes on.
bool isSameRoad(const RoadPlace& place, const RoadStep& road) {
  constexpr float apartM = 0.1f, higherM = 0.1f, sameWay = 0.995f;
  const float3 way = levelDirection(road.from, road.to), here = place.point - road.from;
  return std::abs(dot(way, place.forward)) > sameWay && std::abs(way.x * here.z - way.z * here.x) < apartM &&
         std::abs(here.y - dot(way, here) * (road.to.y - road.from.y) / RoadRows::spacingM) < higherM;
}

NextAsphalt findAsphalt(const Outwards& row, float halfWidth, const std::vector<RoadStep>& roads) {
  constexpr float least = 0.25f;
  for (float out = 0; out < bankM;) {
    const NextAsphalt nearest = asphaltAround(row, out, halfWidth, roads);
    if (nearest.out < closeM) return {out, nearest.down};
    out += std::max(nearest.out, least);
  }
  return {};
}

// How deep the land lies below the edge of a row.
float landAt(const RoadGround& ground, const Outwards& row, float out) {
  const float3 point = row.at(out);
  const auto land = ground.at(point.x, point.z);
  return land ? row.edge.y - land->height : bankM;
}

BesideRoad vergeTo(float out) {
  return {out, vergeDropM * out / vergeM};
}

// A bank down to the land: gentle where it is low, since from 45° on it is bare rock. With less room it is steeper, up
// to a wall that leans a little.
template <typename LandAt>
RoadSide bankDown(LandAt landAt, BesideRoad verge, float room) {
  constexpr float stepM = 0.5f, sunkM = 0.3f, gentleM = 1.5f, lean = 0.12f, narrowM = 2;
  BesideRoad foot = {room, landAt(room)};
  for (float out = verge.out; out < room; out += stepM) {
    const float land = landAt(out);
    const float away = out - verge.out;
    if (land + sunkM > verge.down + std::max(away / 2, away - gentleM)) continue;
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

// room: for a bank, up to the next asphalt beside this row or its neighbours.
template <typename LandAt>
RoadSide layRoadSide(LandAt landAt, const NextAsphalt& next, float room) {
  constexpr float clearM = 1, stepM = 1, levelWithM = 1, belowM = 0.4f;
  // On another pass's asphalt: the verge dives below it, or a strip of it would lie there up to the next row.
  if (next.out < closeM) return {{0, belowM}, {0, belowM}};
  const float half = next.out / 2;
  const BesideRoad verge = vergeTo(std::min(vergeM, half));
  if (landAt(verge.out) <= verge.down) return {verge, verge};

  const float level = std::min(levelM, half);
  for (float out = verge.out + stepM; out <= level; out += stepM) {
    if (landAt(out) <= verge.down) return {verge, {out, verge.down}};
  }
  // Two roads side by side share what lies between them.
  if (half < levelM && std::abs(next.down) < levelWithM) return {verge, {half, verge.down}};
  return bankDown(landAt, verge, std::min(room - std::min(clearM, room / 4), bankM));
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
      // A road that comes in at a small angle lies below one edge first: a bank would end on its asphalt.
      const float room = crosses || out == 0 ? besideM : 0;
      if (height < bridgeM || below.distance > look.roadHalfWidth + room) continue;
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

// Calls use with each row that has asphalt, on all processors.
template <typename Use>
void forEachLaidRow(const RoadRows& rows, Use use) {
  constexpr int band = 256;
  parallelFor((rows.count() + band - 1) / band, [&](int at) {
    for (int row = at * band; row < std::min((at + 1) * band, rows.count()); ++row) {
      if (rows.laidFrom(row) || rows.laidFrom(row - 1)) use(row, static_cast<std::size_t>(row));
    }
  });
}

// In a bend banks spread like a fan. Each leaves room for the asphalt beside the next one.
std::vector<float> roomForBanks(const std::vector<std::array<NextAsphalt, 2>>& next, std::size_t side) {
  constexpr float widerM = 2;  // at most, from row to row
  std::vector<float> room;
  for (const auto& row : next)
    room.push_back(std::min(row[side].out, room.empty() ? bankM : room.back() + widerM));
  for (std::size_t i = room.size(); i-- > 1;) room[i - 1] = std::min(room[i - 1], room[i] + widerM);
  return room;
}

}  // namespace

std::vector<RoadSection> layRoadSections(const RoadRows& rows, const RoadGround& ground,
                                         const RibbonLook& look) {
  std::vector<RoadSection> sections(static_cast<std::size_t>(rows.count()));
  std::vector<std::array<NextAsphalt, 2>> next(sections.size());
  forEachLaidRow(rows, [&](int row, std::size_t at) {
    const RoadPlace& place = rows[row].place;
    std::vector<RoadStep> roads = rows.around(row, bankM + 2 * look.roadHalfWidth);
    sections[at].clearance = clearanceOf(place, look, roads);
    sections[at].sunk = sunkOf(place, look, roads);
    std::erase_if(roads, [&](const RoadStep& road) { return isSameRoad(place, road); });
    for (const std::size_t side : {0, 1}) {
      next[at][side] = findAsphalt(Outwards(place, side, look), look.roadHalfWidth, roads);
    }
  });
  const std::array<std::vector<float>, 2> room = {roomForBanks(next, 0), roomForBanks(next, 1)};
  forEachLaidRow(rows, [&](int row, std::size_t at) {
    for (const std::size_t side : {0, 1}) {
      const Outwards outwards(rows[row].place, side, look);
      const auto land = [&](float out) { return landAt(ground, outwards, out); };
      sections[at].sides[side] = layRoadSide(land, next[at][side], room[side][at]);
    }
  });
  return sections;
}

}  // namespace pv
