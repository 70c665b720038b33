/*
 * Goes through a ride as a rider without a network would and reports how far it gets. The list of
 * worlds is filled first, then the world is loaded and drawn, and last an invented ride is saved
 * and an upload is tried. Each step adds its part to one JSON result, and later steps are left out
 * when the load fails, while the report is still written. The ride goes into a folder of its own
 * under the cache root.
 */
#include <algorithm>
#include <cmath>

#include "platform/clock.h"
#include "platform/system.h"
#include "program/app.h"
#include "program/captures/capture_run.h"
#include "program/captures/captures.h"
#include "program/events/home_actions.h"
#include "pv/base/file.h"
#include "pv/base/version.h"
#include "pv/rides/savable.h"
#include "pv/rides/store.h"
#include "rider/account.h"
#include "toolbox/network.h"
#include "toolbox/self_check.h"
#include "worlds/world_events.h"
#include "worlds/world_folders.h"
#include "worlds/world_pictures.h"

// Whether a rider without a network can ride: the list of worlds, a world that is here, a ride that is kept.
namespace pvw {
namespace {

// Seconds since start, to a tenth: 12.34 becomes 12.3.
double since(double start) {
  return std::round((platform::nowSeconds() - start) * 10) / 10;
}

// Ten minutes at an even speed, with a power sensor.
pv::RideRecorder sampleRide() {
  pv::RideRecorder recorder;
  // Whole seconds, so that the 600 ticks fall on whole seconds as well.
  const double start = std::floor(platform::wallSeconds());
  for (int i = 0; i < 600; ++i) {
    pv::RideTick tick;
    tick.rideTimeS = i;
    // 8.3 m a second is 29.9 km/h, in keeping with the 30 below. The last tick, at 599 s, stands
    // at 4971.7 m.
    tick.riddenM = i * 8.3;
    tick.speedKmh = 30;
    tick.gradePct = 2;
    tick.altitudeM = 500;
    tick.powerW = 210;
    tick.powerFrom = pv::PowerFrom::trainer;
    tick.cadenceRpm = 85;
    tick.heartRateBpm = 140;
    recorder.tickAt(tick, start + i);
  }
  return recorder;
}

// What became of the sample ride. The defaults are also what is reported when the world didn't
// load and no ride was kept.
struct SavedRide {
  bool saved = false;
  std::string error;
  double metres = 0;
  int sent = 0;
  std::size_t waiting = 0;
  std::string syncError;
};

SavedRide keepRide(const App& app) {
  const std::string folder = pv::joinPath(cacheRoot(app.options), "offline-check");
  pv::RideStore rides(pv::joinPath(folder, "activities"));
  const pv::RideRecorder recorder = sampleRide();
  pv::RideInfo info;
  info.routeKey = app.road.world();
  info.name = app.knownRoads.titleOf(app.road.world());
  info.routeLengthM = 20000;
  info.version = pv::appVersion;
  pv::RideRecorder::RandomBytes random;
  platform::randomBytes(random.data(), random.size());
  SavedRide kept;
  kept.metres = recorder.distance();
  // The ride is written only if it counts as savable. If it doesn't, save isn't called, and saved
  // is false with an empty error.
  kept.saved = pv::savable(recorder) == pv::Savable::yes &&
               rides.save(recorder.writeSummary(info, random), recorder.fitBytes({}), kept.error);
  const auto account =
      makeHttpAccount({app.options.apiBase, pv::joinPath(folder, "account"), app.options.offline});
  AccountError error;
  // An upload is tried for the rides that wait, and the list is then read again, so that waiting
  // tells what the store itself still holds as unsent.
  for (const pv::Json& ride : rides.listUnsynced()) kept.sent += account->uploadRide(rides, ride, error);
  kept.waiting = rides.listUnsynced().size();
  kept.syncError = error.message;
  return kept;
}

// The start page's list with what lies on this PC.
void listWorlds(App& app) {
  app.loader.holdJobs();
  prepareFrontPage(app);
  requestHomeData(app.worlds);
  // The first round runs the held jobs, and what they bring may call for more data. The second
  // round runs the jobs of that new request.
  for (int round = 0; round < 2; ++round) {
    app.loader.runWaiting();
    if (drainWorldEvents(app.worlds, nullptr)) requestHomeData(app.worlds);
  }
}

}  // namespace

int runOfflineCheck(App& app) {
  const double start = platform::nowSeconds();
  const std::string& world = app.road.world();
  listWorlds(app);
  const std::vector<pv::WorldEntry>& worlds = app.worlds.list.worlds;
  const pv::WorldEntry* listed = app.worlds.list.find(world);
  const bool here = listed && listed->cached;
  pv::Json result = pv::Json::object().set("base", app.options.apiBase).set("world", world);
  result.set("catalogue",
             pv::Json::object()
                 .set("worlds", worlds.size())
                 .set("bundled", pv::isFile(pv::joinPath(looksFolder(app.options), "catalog.json")))
                 .set("publishedCopy", app.stores.loader().isCached("/worlds/catalog.json"))
                 .set("onThisPc", std::ranges::count(worlds, true, &pv::WorldEntry::cached))
                 .set("seconds", since(start)));
  // Noted before the world is loaded, so that it tells of the catalogue's requests alone.
  result.set("networkDownAfterCatalogue", networkBackoffActive());

  CaptureRun run(app, {});
  const bool ready = run.startRenderer() && app.renderer->setOutputSize(640, 360);
  const double loadStart = platform::nowSeconds();
  const bool loaded = ready && run.loadWorld();
  // Stays 0 when the renderer didn't start. That can't pass for a quick load, since loaded is
  // false then.
  const double loadSeconds = ready ? since(loadStart) : 0;
  const Store* store = app.stores.rideIfMade();
  // Collected before the ride is drawn and saved, so errors from those steps aren't among these.
  pv::Json errors = pv::Json::array();
  for (const std::string& text : app.errors.all()) errors.push(text);
  result.set("load", pv::Json::object()
                         .set("ok", loaded)
                         .set("seconds", loadSeconds)
                         .set("downloads", store ? store->fetchedCount : 0)
                         .set("errors", errors));
  SavedRide kept;
  if (loaded) {
    run.drawRide();
    kept = keepRide(app);
    result.set(
        "sync",
        pv::Json::object().set("sent", kept.sent).set("left", kept.waiting).set("error", kept.syncError));
  }
  result.set("ride", pv::Json::object()
                         .set("metres", std::round(kept.metres))
                         .set("saved", kept.saved)
                         .set("error", kept.error)
                         .set("pendingAfterSync", kept.waiting));
  result.set("seconds", since(start));
  // Exactly one ride must still wait: without a network the sample can't have been sent, and 0
  // would mean that it was sent or never listed. The time is already rounded, so 89.96 s counts as
  // 90 and doesn't pass.
  const bool passed = here && loaded && kept.saved && kept.waiting == 1 && loadSeconds < 90;
  if (!passed && !here)
    result.set("note", "the world is not in --cache: run a capture of it first (it downloads it)");
  return finishCheck(app.options.offlineCheckPath, result, passed);
}

}  // namespace pvw
