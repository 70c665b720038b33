#include "ride/ride_session.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "pv/base/format.h"
#include "pv/base/text.h"
#include "pv/base/version.h"
#include "pv/ride/ride.h"
#include "pv/rides/savable.h"
#include "pv/route/trainer_grade.h"
#include "sensors/trainer_and_sensors.h"
#include "toolbox/client_log.h"

namespace pvw {

void RideSession::begin(RideRoad road, std::optional<pv::LapPlan> laps, pv::Ride& ride,
                        const RideMoment& now) {
  road_ = std::move(road);
  laps_ = std::move(laps);
  figures_ = {};
  banner_ = {};
  saveError.clear();
  beginRecord(ride);
  input_.begin(ride, now.seconds);
}

void RideSession::beginRecord(const pv::Ride& ride) {
  totals_ = {};
  recorder_ = {};
  climb_ = {};
  rideId_.clear();
  kept_ = {};
  roadThere_.reset();
  map_ = road_.map;
  behindM_ = 0;
  stageBegan_ = {ride.movingS, 0, ride.distanceM};
}

void RideSession::beginBehindFinish(RideRoad road, std::optional<pv::LapPlan> laps, const pv::Ride& ride) {
  road_ = std::move(road);
  laps_ = std::move(laps);
  beginRecord(ride);
}

// Which part of a journey's stage this ride has covered so far. Called again it says how far it has got since.
void RideSession::noteStage(const pv::Ride& ride, double reachedM) {
  constexpr double fromStartM = 200;  // who begins later has no time for the stage
  if (road_.journey.collectionId.empty() || roadThere_) return;
  const bool timed = stageBegan_.atM <= fromStartM;
  recorder_.noteSitting(road_.id + "@" + std::to_string(std::lround(behindM_)),
                        {.collection = road_.journey.collectionId,
                         .stage = road_.journey.stage,
                         .world = road_.id,
                         .fromM = road_.onDocument(stageBegan_.atM),
                         .toM = road_.onDocument(reachedM),
                         .timeS = timed ? std::optional(ride.movingS - stageBegan_.rideS) : std::nullopt});
}

void RideSession::continueOn(RideRoad road, pv::Ride& ride) {
  map_ = pv::joinedMap(map_, behindM_ + road_.lengthM, road.map, road.lengthM);
  behindM_ += road_.lengthM;
  ride.distanceM = std::max(ride.distanceM - road_.lengthM, 0.0);
  road_ = std::move(road);
  climb_ = {};
  stageBegan_ = {ride.movingS, totals_.distanceM, 0};
}

void RideSession::rideOn(RideRoad road, std::optional<pv::LapPlan> laps, pv::Ride& ride) {
  noteStage(ride, road_.lengthM);
  double watts = 0;
  int samples = 0;
  for (const pv::RideRecorder::Sample& sample : recorder_.samples()) {
    if (sample.rideTimeS < stageBegan_.rideS) continue;
    watts += sample.powerW;
    ++samples;
  }
  recorder_.addEvent(pv::Json::object()
                         .set("kind", "stage")
                         .set("world", road_.id)
                         .set("name", road_.title)
                         .set("timeS", std::round(ride.movingS - stageBegan_.rideS))
                         .set("distanceM", std::round(totals_.distanceM - stageBegan_.rideM))
                         .set("avgPowerW", samples > 0 ? std::round(watts / samples) : 0));
  continueOn(std::move(road), ride);
  roadThere_.reset();
  laps_ = std::move(laps);
}

void RideSession::turnRound(pv::Ride& ride, Way way) {
  noteStage(ride, road_.lengthM);
  recorder_.addEvent(
      pv::Json::object().set("kind", "loop").set("world", road_.id).set("back", way == Way::back));
  RideRoad there = roadThere_ ? std::move(*roadThere_) : road_;
  continueOn(way == Way::back ? there.turned() : there, ride);
  roadThere_.reset();
  if (way == Way::back) roadThere_ = std::move(there);
}

RideSession::SensorSheet RideSession::readSensors(pv::Ride& ride, const pv::RouteLine& line,
                                                  const RideMoment& now) {
  if (!sensors) return SensorSheet::leave;
  const bool wasLost = input_.powerLost();
  roles_ = sensors->read();
  input_.apply(roles_, sensors->powerIsComing(), now.seconds, ride);
  if (!ride.paused) {
    pv::TrainerGradeInput grade;
    grade.line = &line;
    grade.distanceM = static_cast<float>(ride.distanceM);
    grade.speedMps = ride.speedMs;
    grade.looped = beginsAgain;
    // The trainer hears of the next stage's slope before the wheel is there.
    const double soon = ride.distanceM + ride.speedMs * grade.leadSeconds - line.length();
    if (ride.nextRoute && soon > 0) {
      grade.line = ride.nextRoute;
      grade.distanceM = static_cast<float>(ride.distanceM - line.length());
    }
    grade.crr = ride.crr;
    grade.difficulty = trainerDifficulty;
    trainerGrade_ = pv::trainerGrade(grade);
    sensors->setGrade(trainerGrade_, ride.totalMassKg);
  }
  if (!input_.powerLost()) return SensorSheet::close;
  return wasLost ? SensorSheet::leave : SensorSheet::open;
}

void RideSession::afterStep(const pv::Ride& ride, double step, const RideMoment& now) {
  totals_.add(ride, step);
  figures_.add(ride, step);
  trackClimb(ride, now);
  if (recording) record(ride, now);
  if (recording) keep(ride, now);
}

// A program that dies costs the rider so much of a ride and no more.
void RideSession::keep(const pv::Ride& ride, const RideMoment& now) {
  constexpr double pause = 30;  // seconds
  if (pv::savable(recorder_) != pv::Savable::yes) return saver.discard(rideId_);
  const std::size_t samples = recorder_.samples().size();
  if (samples == kept_.samples || (kept_.samples > 0 && now.seconds - kept_.at < pause)) return;
  kept_ = {now.seconds, samples};
  noteStage(ride, ride.distanceM);
  pv::RideInfo described = info(ride);
  saver.keep(recorder_, map_, described, place ? place() : std::nullopt);
  rideId_ = described.id;
}

void RideSession::record(const pv::Ride& ride, const RideMoment& now) {
  pv::RideTick tick;
  tick.distanceM = static_cast<float>(behindM_ + ride.distanceM);
  tick.speedKmh = ride.speedKmh;
  tick.gradePct = ride.gradient;
  tick.altitudeM = ride.elevationM;
  tick.powerW = ride.powerW;
  tick.rideTimeS = ride.movingS;
  tick.paused = ride.paused;
  tick.powerFrom = input_.powerFrom();
  tick.cadenceRpm = input_.cadence();
  tick.heartRateBpm = input_.heartRate();
  recorder_.tickAt(tick, now.wallSeconds);
}

pv::RideInfo RideSession::info(const pv::Ride& ride) const {
  pv::RideInfo info;
  info.id = rideId_;
  info.routeKey = road_.id;
  info.name = title.empty() ? road_.title : title;
  info.routeLengthM = behindM_ + road_.lengthM;
  info.massKg = ride.totalMassKg;
  info.version = pv::appVersion;
  return info;
}

RideSaver::Outcome RideSession::save(const pv::Ride& ride) {
  if (!recording) return RideSaver::Outcome::notSavable;
  noteStage(ride, ride.distanceM);
  pv::RideInfo described = info(ride);
  const RideSaver::Outcome outcome = saver.save(recorder_, map_, described);
  rideId_ = described.id;
  saveError = outcome == RideSaver::Outcome::failed ? saver.error : "";
  return outcome;
}

void RideSession::end() {
  if (sensors) sensors->flatten();
  saver.discard(rideId_);
  saver.retryWaiting();
}

void RideSession::finish(const pv::Ride& ride, const RideMoment& now, const std::string& nextRoad) {
  const int lap = ride.laps + 1;
  noteStage(ride, road_.lengthM);
  pv::RideInfo described = info(ride);
  const auto outcome = saver.save(recorder_, map_, described, RideSaver::IfItFails::keepIt);
  std::string note = pv::notSavedNote(pv::savable(recorder_));
  if (outcome == RideSaver::Outcome::saved) note = "Saved to your rides.";
  if (outcome == RideSaver::Outcome::failed) note = "The ride could not be saved.";

  const auto seconds = static_cast<long>(totals_.movingS);
  const double power = totals_.averagePowerW();
  banner_.title = pv::formatString("Finish · lap %d", lap);
  banner_.detail = pv::formatString("%ld:%02ld · %s · %.0f W avg · %.0f kcal", seconds / 60, seconds % 60,
                                    pv::distanceText(totals_.distanceM, imperial, 1).c_str(), power,
                                    totals_.movingS * power / 1000);
  banner_.note = note + " Keep pedalling for " +
                 (nextRoad.empty() ? pv::formatString("lap %d", lap + 1) : nextRoad) + ".";
  banner_.until = now.seconds + 12;
  logEvent("lap", pv::Json::object()
                      .set("lap", lap)
                      .set("s", std::round(totals_.movingS))
                      .set("w", std::round(power))
                      .set("save", outcome == RideSaver::Outcome::saved));
  if (nextRoad.empty()) figures_ = {};
  beginRecord(ride);
  stageBegan_.atM = 0;  // behind the line
}

const pv::Climb* RideSession::currentClimb() const {
  return climb_.index < 0 ? nullptr : &road_.profile.climbs[static_cast<std::size_t>(climb_.index)];
}

void RideSession::trackClimb(const pv::Ride& ride, const RideMoment& now) {
  const std::vector<pv::Climb>& climbs = road_.profile.climbs;
  int found = -1;
  for (std::size_t i = 0; i < climbs.size() && found < 0; ++i)
    if (road_.onLine(climbs[i].startDistance) <= ride.distanceM &&
        ride.distanceM < road_.onLine(climbs[i].summitDistance))
      found = static_cast<int>(i);
  if (found == climb_.index) return;
  if (const pv::Climb* left = currentClimb(); left && found < 0) showSummit(*left, now);
  climb_.index = found;
  if (found < 0) return;
  constexpr double nearItsStart = 40, moved = 5;  // metres
  climb_.enteredAtS = totals_.movingS;
  const double startM = road_.onLine(currentClimb()->startDistance);
  // Where the road begins with the climb nobody comes from below.
  const bool cameFromBelow = totals_.distanceM > moved || startM < nearItsStart;
  climb_.fromBelow = ride.distanceM < startM + nearItsStart && cameFromBelow;
}

void RideSession::showSummit(const pv::Climb& climb, const RideMoment& now) {
  const double seconds = totals_.movingS - climb_.enteredAtS;
  const std::string time = pv::clockText(seconds);
  banner_.until = now.seconds + 9;
  if (climb_.fromBelow) {
    banner_.title = climb.name + " · summit";
    banner_.detail = time + "  ·  " +
                     pv::distanceText(climb.summitDistance - climb.startDistance, imperial, 1) + "  ·  " +
                     pv::heightText(climb.elevationGain, imperial);
    banner_.note = "Timed from the polka-dot line to the banner.";
  } else {
    banner_.title = climb.name + " · the top";
    banner_.detail = time + " from where you joined it";
    banner_.note = "Start below the polka-dot line for a full time.";
  }
  logEvent(
      "climb-summit",
      pv::Json::object().set("name", climb.name).set("s", std::round(seconds)).set("full", climb_.fromBelow));
}

std::optional<pv::LapStatus> RideSession::lapStatus(double distanceM) const {
  return laps_ ? pv::lapStatus(*laps_, road_.onDocument(distanceM)) : std::nullopt;
}

void RideSession::logEvent(const char* kind, pv::Json fields) const {
  if (log) log->event(kind, std::move(fields));
}

}  // namespace pvw
