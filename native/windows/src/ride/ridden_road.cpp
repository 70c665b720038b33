#include "ride/ridden_road.h"

#include <algorithm>
#include <cstdint>
#include <utility>

namespace pvw {
namespace {

bool unknown(double lengthM) {
  return lengthM <= 0;
}

}  // namespace

void RiddenRoad::begin(const RideStart& start) {
  id_ = world_ = start.road;
  startM_ = std::max(start.startM, 0.0);
  groupRide_ = start.groupRide;
  stages_.clear();
  stage_ = 0;
}

void RiddenRoad::begin(const RideStart& start, std::vector<std::string> stages,
                       const std::vector<double>& lengths) {
  begin(start);
  spans_ = pv::StageSpans(lengths);
  const auto [stage, alongM] = spans_.locate(startM_);
  stage_ = static_cast<std::size_t>(stage);
  world_ = stages[stage_];
  startM_ = alongM;
  if (stages.size() > 1) stages_ = std::move(stages);
}

void RiddenRoad::standOn(double roadLengthM) {
  if (!onCourse()) return;
  startM_ *= scale(roadLengthM);
  std::vector<double> lengths = spans_.lengths;
  if (lengths[stage_] <= 0) lengths[stage_] = roadLengthM;
  spans_ = pv::StageSpans(lengths);
}

void RiddenRoad::measure(const std::vector<double>& lengths) {
  if (lengths.size() == stages_.size() && std::ranges::none_of(lengths, unknown))
    spans_ = pv::StageSpans(lengths);
}

bool RiddenRoad::measured() const {
  return !onCourse() || std::ranges::none_of(spans_.lengths, unknown);
}

void RiddenRoad::rideOn(const std::string& world) {
  world_ = world;
  startM_ = 0;
  if (onCourse()) stage_ = (stage_ + 1) % stages_.size();
}

double RiddenRoad::scale(double roadLengthM) const {
  const double documented = spans_.lengths[stage_];
  return documented > 0 && roadLengthM > 0 ? roadLengthM / documented : 1;
}

double RiddenRoad::alongCourse(double roadM, double roadLengthM) const {
  return spans_.routeDistance(static_cast<std::int32_t>(stage_), roadM, scale(roadLengthM));
}

double RiddenRoad::onRoad(double courseM, double roadLengthM) const {
  return (courseM - spans_.starts[stage_]) * scale(roadLengthM);
}

}  // namespace pvw
