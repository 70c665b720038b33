#include "pv/rides/recorder.h"

#include <algorithm>
#include <cmath>

#include "pv/rides/fit.h"
#include "pv/route/route_map.h"

namespace pv {
namespace {

std::optional<float> narrowed(const std::optional<double>& value) {
  return value ? std::optional(static_cast<float>(*value)) : std::nullopt;
}

// The place on the map for a place on the road: the line's pixels are only a measure for the share.
TrackPoint placeOnMap(const RouteMap& map, double distanceM) {
  const double at = std::clamp(distanceM / map.totalDistance, 0.0, 1.0) * map.lengths.back();
  const auto after = std::lower_bound(map.lengths.begin() + 1, map.lengths.end() - 1, at);
  const auto i = static_cast<std::size_t>(after - map.lengths.begin());
  const double share = (at - map.lengths[i - 1]) / std::max(0.0001, map.lengths[i] - map.lengths[i - 1]);
  const TrackPoint &from = map.track[i - 1], &to = map.track[i];
  return {from.latitude + (to.latitude - from.latitude) * share,
          from.longitude + (to.longitude - from.longitude) * share, from.known && to.known};
}

}  // namespace

void RideRecorder::tickAt(const RideTick& tick, double nowS) {
  sensorPower_ |= isMeasured(tick.powerFrom);
  const auto seconds = static_cast<double>(samples_.size());
  if (!samples_.empty() && tick.rideTimeS < samples_.front().rideTimeS + seconds) return;

  if (!startedAtMs_) startedAtMs_ = nowS * 1000;
  if (tick.powerFrom == PowerFrom::simulated && tick.powerW > 0) ++simulatedSeconds_;
  samples_.push_back({tick.rideTimeS, tick.riddenM, tick.distanceM, tick.altitudeM, tick.powerW,
                      tick.speedKmh / 3.6f, nowS * 1000, tick.gradePct, narrowed(tick.cadenceRpm),
                      narrowed(tick.heartRateBpm)});
}

double RideRecorder::distance() const {
  return samples_.empty() ? 0 : samples_.back().riddenM - samples_.front().riddenM;
}

double RideRecorder::elapsed() const {
  return samples_.empty() ? 0 : samples_.back().rideTimeS - samples_.front().rideTimeS;
}

void RideRecorder::addEvent(Json event) {
  event.set("atS", std::round(elapsed())).set("atM", std::round(distance()));
  events_.push_back(std::move(event));
}

void RideRecorder::noteSitting(const std::string& key, const Sitting& sitting) {
  Json record = Json::object();
  record.set("collection", sitting.collection).set("stage", sitting.stage).set("world", sitting.world);
  record.set("fromM", std::round(sitting.fromM)).set("toM", std::round(sitting.toM));
  record.set("atS", std::round(elapsed()));
  if (sitting.timeS) record.set("timeS", std::round(*sitting.timeS));
  for (auto& [known, value] : sittings_)
    if (known == key) {
      value = record;
      return;
    }
  sittings_.emplace_back(key, record);
}

Bytes RideRecorder::fitBytes(const RouteMap& map) const {
  if (samples_.empty()) return {};
  const bool placed = map.track.size() > 1 && map.track.size() == map.lengths.size() && map.totalDistance > 0;
  const Sample &first = samples_.front(), &last = samples_.back();
  std::vector<FitPoint> points;
  points.reserve(samples_.size());
  for (const Sample& s : samples_) {
    FitPoint point;
    point.timestampMs = s.wallMs;
    if (placed) {
      const TrackPoint place = placeOnMap(map, s.distanceM);
      if (place.known) {
        point.latitude = place.latitude;
        point.longitude = place.longitude;
      }
    }
    point.altitudeM = s.altitudeM;
    point.distanceM = s.riddenM - first.riddenM;
    point.speedMps = s.speedMps;
    point.powerW = s.powerW;
    point.heartRateBpm = s.heartRateBpm;
    point.cadenceRpm = s.cadenceRpm;
    point.gradePct = s.gradePct;
    points.push_back(point);
  }
  // What the wall clock counted and the ride's clock did not.
  const double pausedMs = (last.wallMs - first.wallMs) - (last.rideTimeS - first.rideTimeS) * 1000;
  return writeFitActivity(startedAtMs_, points, std::max(0.0, pausedMs));
}

}  // namespace pv
