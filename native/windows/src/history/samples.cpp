
/*
 * Fills the history with the made-up log, so that the usual list and import views have something
 * to show. installSamples() puts the rides in first, then sets the importer's state and refreshes
 * its view. addSampleRides() replaces local rides, account library and metrics before it builds
 * the list from them.
 */
#include "history/history.h"
#include "history/history_shared.h"
#include "history/history_state.h"
#include "history/ride_list.h"
#include "history/sample_rides.h"
#include "pv/rides/places.h"
#include "rider/rider.h"

// What pictures show instead of the rider's own data. Nothing of it is ever written.
namespace pvw {
namespace {

RideImporter::Sample importSample(const std::string& screen) {
  if (screen == "import-progress") return RideImporter::Sample::Running;
  return screen == "import-summary" ? RideImporter::Sample::Done : RideImporter::Sample::None;
}

}  // namespace

void History::installSamples(const std::string& screen) {
  ready = sampleMode = true;
  HistoryState& state = *state_;
  addSampleRides();

  diagnosticsAvailable = true;
  // An import screen other than the two known to importSample() gets Sample::None.
  if (screen.starts_with("import-")) state.importer.showSample(importSample(screen));
  updateImportView();
}

void History::addSampleRides() {
  const SampleLog samples = sampleLog();
  RideMetricsShelf& shelves = state_->metrics;
  // Emptied first, so the check for known ids below only meets rides added by this call.
  shelves.files = {};
  rider_.change([](RiderSettings& changed) {
    changed.maxHr = 188;
    changed.restHr = 52;
  });
  log.localRides = samples.onThisPc;
  {
    // Held just for the shared library; the metrics below are computed from the local samples
    // after it is released.
    const std::lock_guard lock(shared->mutex);
    shared->cloudRidesKnown = true;
    shared->library = {};
    shared->library.account = shared->userId = rider_.id();
    for (const pv::Json& ride : samples.inAccount) shared->library.rowsById.emplace(pv::rideId(ride), ride);
  }
  for (const auto* rides : {&samples.onThisPc, &samples.inAccount}) {
    for (const pv::Json& ride : *rides) {
      const RideRow row = buildRideRow(ride);
      // A ride that is in both lists, such as sample-2, is computed once.
      if (shelves.files.known.contains(row.id)) continue;
      const pv::RideMetrics metrics =
          pv::computeRideMetrics(sampleRideSamples(row), rider_.ftpW(), settings.maxHr, settings.restHr);
      if (metrics.valid) shelves.files.known.emplace(row.id, metrics);
    }
  }
  takeList(makeRideList(listSources()));
}

}  // namespace pvw
