/*
 * Rides a road at constant watts and prints rows of time, distance, speed, height and camera. With
 * --save it runs a scripted session instead, saves it to a folder and prints the figures of what
 * was saved. rideCommand reads the options for both and turns exceptions into exit code 1.
 */
#include <cstdio>
#include <exception>

#include "metrics_text.h"
#include "platform/clock.h"
#include "pv/base/text.h"
#include "pv/ride/ride_camera.h"
#include "pv/ride/ride_step.h"
#include "pv/rides/places.h"
#include "pv/rides/savable.h"
#include "ride/scripted_ride.h"
#include "road.h"
#include "shared/command.h"

namespace {

void printRow(const pv::Ride& ride, const pv::RideCamera& camera, double seconds) {
  const pv::float3 eye = camera.view.eye, target = camera.target;
  // Minutes aren't folded into hours: 3725 s prints as 62:05.
  std::printf("%5d:%02d %8.0f %6.1f %6.1f %7.1f   %9.1f %7.1f %9.1f   %9.1f %7.1f %9.1f\n",
              static_cast<int>(seconds) / 60, static_cast<int>(seconds) % 60, ride.distanceM, ride.speedKmh,
              ride.gradient, ride.elevationM, eye.x, eye.y, eye.z, target.x, target.y, target.z);
}

// The program's own session on a scripted trainer: what it saves is what a rider would find.
int rideAndSave(const Road& road, const std::string& folder, double watts, double massKg, double minutes) {
  pvw::ScriptedRide::Setup setup;
  setup.line = road.road.line;
  setup.document = road.document;
  setup.id = road.imported ? road.imported->id : pv::jsonStringOr(road.document["id"], "road");
  // A road without a name takes its id as title, so the id has to be set first.
  setup.title = road.imported ? road.imported->name : pv::jsonStringOr(road.document["name"], setup.id);
  std::string error;
  setup.radio = platform::ble::radioScript(pv::formatString("trainer:%.0f,strap", watts), error);
  setup.folder = folder;
  // Started that many minutes ago, so a ride of 20 minutes ends about now and not in the future.
  setup.startedAt = platform::wallSeconds() - minutes * 60;
  setup.massKg = massKg;

  pvw::ScriptedRide scene(std::move(setup));
  // The order matters: sensors are paired before the ride begins, and the time has to pass before
  // there is something to save.
  scene.pairSensors();
  scene.begin();
  scene.pass(minutes * 60);
  const auto outcome = scene.session.save(scene.ride);
  for (const pv::Json& record : scene.rides.list()) {
    const std::string id = pv::rideId(record);
    std::printf("saved %s\n", id.c_str());
    // A ride whose file can't be loaded is passed on as empty bytes, so the trouble shows up in
    // the decoding. It doesn't change the exit code, which depends on the saving alone.
    if (!printMetrics(scene.rides.loadFit(id).value_or(pv::Bytes()), 200, error))
      std::printf("%s\n", error.c_str());
  }
  if (outcome == pvw::RideSaver::Outcome::saved) return 0;
  const pv::Savable verdict = pv::savable(scene.session.recorder());
  // If the recording was fit to be saved, the saving itself failed and has its own error;
  // otherwise the note tells why it wasn't kept.
  std::fprintf(
      stderr, "%s\n",
      verdict == pv::Savable::yes ? scene.session.saveError.c_str() : pv::notSavedNote(verdict).c_str());
  return 1;
}

}  // namespace

int rideCommand(tools::Arguments& arguments) {
  constexpr double frame = 1 / 60.0;
  constexpr double longestSeconds = 24 * 3600;
  pv::Ride ride;
  ride.powerW = static_cast<float>(arguments.number("--watts", 200));
  ride.totalMassKg = arguments.number("--mass", 84);
  ride.riderShown = true;
  const double every = arguments.number("--every", 100);
  try {
    const auto folder = arguments.option("--save");
    const double minutes = arguments.number("--minutes", 20);
    const Road road = openRoad(arguments.next().value_or(""));
    if (folder) return rideAndSave(road, *folder, ride.powerW, ride.totalMassKg, minutes);
    const pv::RouteLine& line = road.road.line;
    std::printf(
        "    time        m   km/h      %%  height                     eye                            "
        "target\n");
    // No race is started in it, so the rider is alone on the road.
    pvw::Company nobody;
    // With next at 0 the first frame already prints a row.
    double seconds = 0, next = 0;
    for (; seconds < longestSeconds; seconds += frame) {
      stepRide(ride, nobody, line, frame);
      const bool ended = ride.crossing.has_value();
      // Done before the camera is placed, so the last row shows the ride as it stands at the end.
      if (ended) pv::stopAtEnd(ride, line);
      const pv::RideCamera camera = pv::placeCamera(ride, line, frame, {1280, 720});
      // The camera above is placed in every frame, also in those without a row. The end always
      // gets its row, wherever it falls.
      if (ride.distanceM < next && !ended) continue;
      printRow(ride, camera, seconds);
      if (ended) return 0;
      // With --every 100 the rows come at the first frame at or past 0 m, 100 m, 200 m. With 0 or
      // less the next mark is the length of the road, which leaves little but the start and the
      // end.
      next += every > 0 ? every : line.length();
    }
    std::fprintf(stderr, "these watts don't reach the end in a day\n");
    return 1;
  } catch (const std::exception& error) {
    std::fprintf(stderr, "%s\n", error.what());
    return 1;
  }
}
