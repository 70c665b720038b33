#include "ride/hud_model.h"

#include <algorithm>

#include "pv/ride/ride.h"
#include "pv/rides/savable.h"
#include "ride/ride_session.h"
#include "sensors/trainer_and_sensors.h"

namespace pvw {
namespace {

// What fell silent in this ride comes back by itself, also when its ANT+ stick was unplugged.
const DeviceView* silentPower(const std::vector<DeviceView>& devices) {
  const auto silent = std::ranges::find_if(devices, [](const DeviceView& device) {
    return device.wanted && device.status == LinkStatus::lost && givesPower(device);
  });
  return silent == devices.end() ? nullptr : &*silent;
}

HudPower powerView(const RideSession& session, const pv::Ride& ride, double shownW) {
  HudPower view = {.watts = shownW, .from = session.input().powerFrom(), .simulated = ride.powerW};
  if (!pv::isMissing(view.from) || !session.sensors) return view;
  const DeviceView* awaited = session.sensors->awaitedPower();
  if (!awaited && view.from == pv::PowerFrom::lost) awaited = silentPower(session.sensors->devices());
  if (!awaited) return view;
  view.awaited = nameOf(*awaited);
  view.awaitedIsTrainer = isTrainer(*awaited);
  if (!isAntId(awaited->id)) view.problem = session.sensors->bluetoothProblem();
  return view;
}

double ascentFrom(const std::vector<float>& elevations, double share) {
  double climbed = 0;
  const auto from =
      static_cast<std::size_t>(std::clamp(share, 0.0, 1.0) * static_cast<double>(elevations.size()));
  for (std::size_t i = from + 1; i < elevations.size(); ++i)
    climbed += std::max(0.0f, elevations[i] - elevations[i - 1]);
  return climbed;
}

// Of a course the whole is shown, but a climb on it is one of the ridden stage's.
HudRoad roadView(const RideSession& session, const pv::Ride& ride, const std::optional<WholeCourse>& course) {
  const RideRoad& stage = session.road();
  const RouteProfile* whole =
      course && course->profile && course->profile->ele.size() > 1 ? course->profile : nullptr;
  HudRoad view;
  view.title = course ? course->title : stage.title;
  view.distance = course ? course->alongM : ride.distanceM;
  view.length = course ? course->lengthM : stage.lengthM;
  view.progress = view.length > 0 ? view.distance / view.length : 0;
  view.grade = ride.gradient / 100;
  view.profile = whole ? &whole->ele : &stage.elevations;
  view.mapPoints = whole && whole->track.size() > 1 ? &whole->track : stage.outline();

  const double ridden = stage.lengthM > 0 ? ride.distanceM / stage.lengthM : 0;
  double end = 1;  // share of the stage up to which the climbing is told
  view.toGo = std::max(0.0, view.length - view.distance);
  if (const pv::Climb* climb = session.currentClimb()) {
    const double top = stage.onLine(climb->summitDistance);
    view.climbName = climb->name;
    view.climbTime = session.totals().movingS - session.climb().enteredAtS;
    view.climbFull = session.climb().fromBelow;
    view.toGo = top - ride.distanceM;
    if (stage.lengthM > 0) end = top / stage.lengthM;
  } else if (whole) {
    view.toClimb = ascentFrom(whole->ele, view.progress);
    return view;
  }
  view.toClimb = std::max(0.0, stage.ascentAt(end) - stage.ascentAt(ridden));
  return view;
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
  if (!session.finishNote().empty())
    summary.finishNote = "Your ride ended at the finish. " + session.finishNote();
  if (!session.recording) return;
  const pv::Savable savable = pv::savable(session.recorder());
  summary.canSave = savable == pv::Savable::yes;
  summary.notLoggedReason = pv::notSavedReason(savable);
  if (!summary.canSave) return;
  summary.savedFrom = session.recorder().samples().front().riddenM;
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
  const double shownW = hold ? hud.power.watts : ride.powerW;
  if (!hold) powerShownAt = input.now;

  hud = {};
  hud.road = roadView(session, ride, input.course);
  hud.power = powerView(session, ride, shownW);
  hud.speedKmh = ride.speedKmh;
  fillLap(hud, session, ride);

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
