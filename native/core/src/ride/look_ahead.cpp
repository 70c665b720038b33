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

}  // namespace

void LookAhead::update(const RouteLine& route, const RoadTraversals* traversals, float distance,
                       float speedKmh) {
  distance_ = distance;
  speedKmh_ = speedKmh;
  roadMapped_ = traversals && route.sourceSpacing > 0;
  const double position =
      roadMapped_ ? route.sourceDistance(reversed ? route.length() - distance : distance) : distance;
  const float soon = coveredSoon(speedKmh);
  segment_ = toInt32(std::floor(position / segmentM));
  ahead_ = std::max(1, toInt32(std::floor((soon + 300) / segmentM)));
  kept_ = std::max(3, ahead_);
  const double edge =
      reversed ? position - (segment_ - kept_) * segmentM : (segment_ + kept_ + 1) * segmentM - position;
  farEdge_ = std::max(250.0f, static_cast<float>(edge) - 8);
  if (!roadMapped_) return;

  if (const Key key = {traversals, segment_, ahead_, kept_, reversed}; mappedFor_ != key) {
    mappedFor_ = key;
    mapSegments(*traversals);
  }
  const float before = drapesBehind, beyond = drapesAhead + soon;
  drapeRanges_ =
      traversals->overlaps(position - (reversed ? beyond : before), position + (reversed ? before : beyond));
}

void LookAhead::mapSegments(const RoadTraversals& traversals) {
  const auto cells = [&](std::int32_t ahead, bool exact) {
    const std::int32_t first = reversed ? segment_ - ahead : segment_ - 1;
    return traversals.segmentCells(first * segmentM, (first + ahead + 2) * segmentM, segmentM, exact);
  };
  cards_ = cells(kept_, false);
  models_ = cells(ahead_, true);
  cardShadows_ = cells(2, false);
  modelShadows_ = cells(1, true);
}

bool LookAhead::inside(std::int32_t segment, const Segments& mapped, std::int32_t behind,
                       std::int32_t ahead) const {
  if (roadMapped_) return mapped.contains(segment);
  const std::int32_t steps = reversed ? segment_ - segment : segment - segment_;
  return steps >= -behind && steps <= ahead;
}

bool LookAhead::nearDrape(float drapeDistance) const {
  if (roadMapped_) {
    return std::any_of(drapeRanges_.begin(), drapeRanges_.end(), [&](const auto& range) {
      return range.first < drapeDistance && drapeDistance < range.second;
    });
  }
  const float steps = reversed ? distance_ - drapeDistance : drapeDistance - distance_;
  return steps > -drapesBehind && steps < drapesAhead + coveredSoon(speedKmh_);
}

}  // namespace pv
