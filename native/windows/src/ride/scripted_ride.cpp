/*
 * Moves a whole ride on in steps of 0.05 seconds, by the clock of its scripted sensors. Each step
 * reads the sensors first, then moves the ride, then tells the session.
 */
#include "ride/scripted_ride.h"

#include <utility>

#include "pv/ride/ride_step.h"

namespace pvw {
namespace {
constexpr double frame = 0.05;  // seconds
}

// rides takes the folder before setup is moved away, and near_ reads setup_ afterwards; the order
// of the members in the class decides this.
ScriptedRide::ScriptedRide(Setup setup) : rides(setup.folder), setup_(std::move(setup)), near_(setup_.radio) {
  session.recording = true;
  session.sensors = &near_.sensors;
  session.saver.store = &rides;
  session.saver.history = &history;
}

void ScriptedRide::pairSensors() {
  near_.findAndUse(SIZE_MAX);
}

void ScriptedRide::begin() {
  ride.totalMassKg = setup_.massKg;
  session.begin(makeRideRoad(setup_.id, setup_.title, setup_.document, setup_.line), {}, ride);
}

void ScriptedRide::pass(double seconds) {
  // Half a step of slack keeps rounding from adding one: pass(1) makes 20.
  for (const double end = near_.seconds() + seconds; near_.seconds() < end - frame / 2;) {
    near_.pass(frame);
    (void)session.readSensors(ride, setup_.line, now());
    stepRide(ride, company, setup_.line, frame);
    session.afterStep(ride, now());
    if (!ride.crossing) continue;
    session.finish(ride, now());
    session.saver.finishWriting();  // no time passes by this clock
    pv::beginLap(ride, setup_.line);
  }
}

}  // namespace pvw
