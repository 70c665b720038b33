#include "ride/hud_model.h"

#include <algorithm>

#include "pv/ride/ride.h"
#include "pv/rides/savable.h"
#include "ride/ride_session.h"
#include "sensors/trainer_and_sensors.h"

namespace pvw {
namespace {

void fillPower(RideHud& hud, const RideSession& session, const pv::Ride& ride) {
  hud.powerFrom = session.input().powerFrom();
  hud.simulatedPower = ride.powerW;
  const DeviceView* awaited = session.sensors ? session.sensors->awaitedPower() : nullptr;
  if (!pv::isMissing(hud.powerFrom) || !awaited) return;
  hud.awaitedSensor = nameOf(*awaited);
  hud.awaitedIsTrainer = isTrainer(*awaited);
}

void fillRoad(RideHud& hud, const RideSession& session, const pv::Ride& ride) {
  const RideRoad& road = session.road();
  const double length = road.lengthM;
  hud.title = road.title;
  hud.distance = ride.distanceM;
  hud.routeLength = length;
  hud.progress = length > 0 ? ride.distanceM / length : 0;
  hud.toGo = std::max(0.0, length - ride.distanceM);
  double end = 1;  // share of the road up to which the climbing is told
  if (const pv::Climb* climb = session.currentClimb()) {
    const double top = road.onLine(climb->summitDistance);
    hud.climbName = climb->name;
    hud.toGo = top - ride.distanceM;
    hud.climbTime = session.totals().movingS - session.climb().enteredAtS;
    hud.climbFull = session.climb().fromBelow;
    if (length > 0) end = top / length;
  }
  hud.toClimb = std::max(0.0, road.ascentAt(end) - road.ascentAt(hud.progress));
  hud.profile = &road.elevations;
  hud.mapPoints = road.outline();
}

double ascentFrom(const std::vector<float>& elevations, double share) {
  double climbed = 0;
  const auto from =
      static_cast<std::size_t>(std::clamp(share, 0.0, 1.0) * static_cast<double>(elevations.size()));
  for (std::size_t i = from + 1; i < elevations.size(); ++i)
    climbed += std::max(0.0f, elevations[i] - elevations[i - 1]);
  return climbed;
}

void fillCourse(RideHud& hud, const WholeCourse& course) {
  hud.title = course.title;
  hud.distance = course.alongM;
  hud.routeLength = course.lengthM;
  hud.progress = course.lengthM > 0 ? course.alongM / course.lengthM : 0;
  const bool drawn = course.profile && course.profile->ele.size() > 1;
  if (hud.climbName.empty()) {
    hud.toGo = std::max(0.0, course.lengthM - course.alongM);
    if (drawn) hud.toClimb = ascentFrom(course.profile->ele, hud.progress);
  }
  if (!drawn) return;
  hud.profile = &course.profile->ele;
  if (course.profile->track.size() > 1) hud.mapPoints = &course.profile->track;
}

void fillLap(RideHud& hud, const RideSession& session, const pv::Ride& ride) {
  const auto lap = session.lapStatus(ride.distanceM);
  if (!lap) return;
  hud.lapTitle = lap->banner;
  if (!lap->finished) hud.lapDetail = lap->counter;
  hud.lapFinal = lap->finalLap;
}

void fillSummary(RideSummary& summary, const RideSession& session, const pv::Ride& ride,
                 const HudInput& input) {
  const RideTotals& totals = session.totals();
  summary = {};
  summary.title = session.title.empty() ? session.road().title : session.title;
  summary.distance = totals.distanceM;
  summary.movingTime = totals.movingS;
  summary.averagePower = totals.averagePowerW();
  summary.climbing = totals.climbedM;
  summary.rollOut = session.rollOut();
  summary.completed = !ride.noFinish && ride.distanceM >= session.road().lengthM - 5;
  summary.savingEnabled = session.recording;
  if (!session.recording) return;
  const pv::Savable savable = pv::savable(session.recorder());
  summary.canSave = savable == pv::Savable::yes;
  summary.notLoggedReason = pv::notSavedReason(savable);
  if (!summary.canSave) return;
  summary.footerNote = input.signedIn   ? "Save keeps it on this PC and sends it to your account."
                       : input.accounts ? "Save keeps it on this PC. Sign in to send it to your account."
                                        : "Save keeps it on this PC.";
}

}  // namespace

void HudModel::fill(const RideSession& session, const pv::Ride& ride, const HudInput& input) {
  const SensorInput& sensors = session.input();
  // Averaged power is calmer to read when it changes once a second.
  const bool average = session.sensors && session.sensors->averagesPower();
  const bool hold = pv::isMeasured(sensors.powerFrom()) && average && input.now >= powerShownAt &&
                    input.now - powerShownAt < 1;
  const double shown = hold ? hud.power : ride.powerW;
  if (!hold) powerShownAt = input.now;

  hud = {};
  hud.power = shown;
  hud.speedKmh = ride.speedKmh;
  hud.grade = ride.gradient / 100;
  fillRoad(hud, session, ride);
  if (input.course) fillCourse(hud, *input.course);
  fillLap(hud, session, ride);
  fillPower(hud, session, ride);

  const RideTotals& totals = session.figures();
  hud.rideDistance = totals.distanceM;
  hud.climbed = totals.climbedM;
  hud.rideTime = totals.movingS;
  hud.energy = totals.energyJ / 1000;
  hud.hasCadence = sensors.cadence().has_value();
  hud.cadence = sensors.cadence().value_or(0);
  hud.hasHeartRate = sensors.heartRate().has_value();
  hud.heartRate = sensors.heartRate().value_or(0);

  constexpr const char* cameras[] = {"3rd", "Far", "1st"};
  hud.cameraLabel = cameras[std::clamp(ride.cameraMode, 0, 2)];
  hud.readout = input.readout;
  if (session.sensors && session.sensors->slopeIgnored())
    hud.trainerNote =
        "The trainer is not answering the slope over ANT+: the hills feel flat. Pair it over Bluetooth "
        "(Trainer and sensors).";
  if (input.now < session.banner().until) {
    hud.summitTitle = session.banner().title;
    hud.summitDetail = session.banner().detail;
    hud.summitNote = session.banner().note;
    if (!session.banner().saving.empty()) hud.summitNote = session.banner().saving + " " + hud.summitNote;
  }
  hud.draft = ride.draftShare;
  fillSummary(summary, session, ride, input);
}

}  // namespace pvw
