/*
 * Works out which stretches of road around the rider are worth keeping or drawing. update turns
 * the distance into a 200 m segment and a reach that grows with speed; inside and nearDrape then
 * answer from that state, so it has to run first. With a mapped road they look into sets and
 * ranges found through the traversals, otherwise they count along the route.
 */
#include "pv/ride/look_ahead.h"

#include <algorithm>
#include <cmath>

#include "pv/base/number.h"
#include "pv/route/route_line.h"
#include "pv/route/traversals.h"

namespace pv {

namespace {

constexpr double segmentM = 200;
constexpr float drapesBehind = 400;
constexpr float drapesAhead = 600;

float coveredSoon(float speedKmh) {
  return speedKmh / 3.6f * 20;
}  // metres in 20 s

// On a loop the road goes on at its start: counts steps ahead from so many behind the rider.
double onLoop(double steps, double behind, double lap) {
  // Gives a value from -behind up to lap - behind. On a lap of 10 with 2 behind, -9 becomes 1,
  // just ahead across the start, while -1 stays behind.
  return lap > 0 ? std::fmod(steps + behind + lap, lap) - behind : steps;
}

}  // namespace

void LookAhead::update(const RouteLine& route, const RoadTraversals* traversals, float distance,
                       float speedKmh) {
  distance_ = distance;
  speedKmh_ = speedKmh;
  roadMapped_ = traversals && route.sourceSpacing > 0;
  const double position =
      roadMapped_ ? route.sourceDistance(reversed ? route.length() - distance : distance) : distance;
  // Zero stands for a route that does not close, and the wrapping below is left out then.
  lapM_ = !route.closes() ? 0 : roadMapped_ ? route.sourceLength : route.length();
  const float soon = coveredSoon(speedKmh);
  segment_ = toInt32(std::floor(position / segmentM));
  // At 36 km/h the rider covers 200 m in 20 s, so ahead_ is 2 and kept_ is 3.
  ahead_ = std::max(1, toInt32(std::floor((soon + 300) / segmentM)));
  kept_ = std::max(3, ahead_);
  double edge =
      reversed ? position - (segment_ - kept_) * segmentM : (segment_ + kept_ + 1) * segmentM - position;
  const double segments = std::ceil(lapM_ / segmentM);
  if (!roadMapped_ && (reversed ? segment_ < kept_ : segment_ + kept_ >= segments))
    edge -= segments * segmentM - lapM_;  // the last one is shorter
  // At 450 m going forward with kept_ at 3, the kept road ends at 1200 m, so the edge is 742 m
  // away.
  farEdge_ = std::max(250.0f, static_cast<float>(edge) - 8);
  if (!roadMapped_) return;

  // The segment lookup is repeated only when something it depends on changes, while the drape
  // ranges below follow the exact position in each call.
  if (const Key key = {traversals, segment_, ahead_, kept_, reversed}; mappedFor_ != key) {
    mappedFor_ = key;
    mapSegments(*traversals);
  }
  const float before = drapesBehind, beyond = drapesAhead + soon;
  drapeRanges_.clear();
  // Looks one lap back and one lap on as well, or stretches across the start of a loop would be
  // missed.
  for (const double lap : {0.0, -lapM_, lapM_}) {
    const double at = position + lap;
    const auto ranges =
        traversals->overlaps(at - (reversed ? beyond : before), at + (reversed ? before : beyond));
    drapeRanges_.insert(drapeRanges_.end(), ranges.begin(), ranges.end());
    if (lapM_ <= 0) break;
  }
}

void LookAhead::mapSegments(const RoadTraversals& traversals) {
  const auto cells = [&](std::int32_t ahead, bool exact) {
    // One segment behind the rider is included in either direction: in segment 5 with 2 ahead that
    // is 4 to 7, or 3 to 6 when reversed.
    const std::int32_t first = reversed ? segment_ - ahead : segment_ - 1;
    Segments found;
    for (const double lap : {0.0, -lapM_, lapM_}) {
      found.merge(traversals.segmentCells(first * segmentM + lap, (first + ahead + 2) * segmentM + lap,
                                          segmentM, exact));
      if (lapM_ <= 0) break;
    }
    return found;
  };
  cards_ = cells(kept_, false);
  models_ = cells(ahead_, true);
  cardShadows_ = cells(2, false);
  modelShadows_ = cells(1, true);
}

bool LookAhead::inside(std::int32_t segment, const Segments& mapped, std::int32_t behind,
                       std::int32_t ahead) const {
  // The mapped set was already built for its own reach, so behind and ahead play no part here.
  if (roadMapped_) return mapped.contains(segment);
  const double steps =
      onLoop(reversed ? segment_ - segment : segment - segment_, behind, std::ceil(lapM_ / segmentM));
  return steps >= -behind && steps <= ahead;
}

bool LookAhead::nearDrape(float drapeDistance) const {
  if (roadMapped_) {
    return std::any_of(drapeRanges_.begin(), drapeRanges_.end(), [&](const auto& range) {
      return range.first < drapeDistance && drapeDistance < range.second;
    });
  }
  const double steps =
      onLoop(reversed ? distance_ - drapeDistance : drapeDistance - distance_, drapesBehind, lapM_);
  return steps > -drapesBehind && steps < drapesAhead + coveredSoon(speedKmh_);
}

}  // namespace pv
