#include "ride/ridden_road.h"

#include <algorithm>
#include <cstdint>
#include <utility>

namespace pvw {

void RiddenRoad::begin(const RideStart& start) {
  id_ = world_ = start.road;
  title_ = start.title;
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

void RiddenRoad::measure(const std::vector<double>& lengths) {
  if (lengths.size() == stages_.size()) spans_ = pv::StageSpans(lengths);
}

void RiddenRoad::rideOn(const std::string& world) {
  world_ = world;
  if (onCourse())
    stage_ = (stage_ + 1) % stages_.size();
  else
    title_.clear();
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
