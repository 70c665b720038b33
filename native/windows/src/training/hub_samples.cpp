/*
 * Fills the hub with made-up rides, workouts and a plan. The order matters: sample mode and the
 * sample clock come first because later steps depend on them, and the workouts come before the
 * plan that uses them. Rides take the usual way through rebuildRideRows, with their metrics
 * computed beforehand. The screen's name decides on extras such as a selected workout, a plan or
 * the state of an import.
 */
#include <algorithm>

#include "platform/system.h"
#include "pv/training/workout_files.h"
#include "rider/rider.h"
#include "training/hub_shared.h"
#include "training/hub_state.h"
#include "training/sample_rides.h"
#include "training/training_hub.h"

// What pictures show instead of the rider's own data. Nothing of it is ever written.
namespace pvw {
namespace {

// Durations are seconds and powers are shares of the FTP. The first workout adds up to 600 + 120 +
// 4 × 420 + 300 + 480 = 3180 seconds, or 53 minutes.
constexpr const char* sampleWorkouts[] = {
    R"(<workout_file><name>SAMPLE · 4 x 4 VO2</name><author>Pelvantir samples</author>
<description>Four hard four-minute efforts with three minutes easy between.</description><workout>
<Warmup Duration="600" PowerLow="0.45" PowerHigh="0.75"/>
<SteadyState Duration="120" Power="0.9" Cadence="95"><textevent timeoffset="0" message="Spin up"/></SteadyState>
<IntervalsT Repeat="4" OnDuration="240" OffDuration="180" OnPower="1.12" OffPower="0.5" Cadence="100"/>
<FreeRide Duration="300"/><Cooldown Duration="480" PowerLow="0.7" PowerHigh="0.4"/></workout></workout_file>)",
    R"(<workout_file><name>SAMPLE · Sweet spot 3 x 12</name><author>Pelvantir samples</author><workout>
<Warmup Duration="480" PowerLow="0.5" PowerHigh="0.75"/>
<IntervalsT Repeat="3" OnDuration="720" OffDuration="240" OnPower="0.9" OffPower="0.55"/>
<Cooldown Duration="360" PowerLow="0.6" PowerHigh="0.4"/></workout></workout_file>)",
    R"(<workout_file><name>SAMPLE · Endurance hour</name><workout>
<SteadyState Duration="3600" Power="0.68"/></workout></workout_file>)"};

RideImporter::Sample importSample(const std::string& screen) {
  if (screen == "import-progress") return RideImporter::Sample::Running;
  return screen == "import-summary" ? RideImporter::Sample::Done : RideImporter::Sample::None;
}

}  // namespace

void TrainingHub::installSamples(const std::string& screen) {
  ready = sampleMode = true;
  HubState& state = *state_;
  state.sampleScreen = screen;
  state.host.wallMs = [] { return sampleClockMs; };
  addSampleRides();
  addSampleWorkouts();
  if (screen == "hud-workout" || screen == "home-recent")
    shelf.selectedWorkoutId = state.lists.own.empty() ? "" : state.lists.own.front().id;
  state.lists.plans.clear();
  // Clears the followed plans with the list, so no start day is left for a plan that is not there.
  rider_.change([](RiderSettings& changed) { changed.planStart.clear(); });
  if (screen.starts_with("program")) installSamplePlan();
  refreshWorkoutRows();

  diagnosticsAvailable = true;
  // The importer's state is set before the view is updated from it.
  if (screen.starts_with("import-")) state.importer.showSample(importSample(screen));
  updateImportView();
}

void TrainingHub::addSampleRides() {
  const SampleLog samples = sampleLog();
  RideMetricsShelf& shelves = state_->metrics;
  shelves.known.clear();
  shelves.failed.clear();
  rider_.change([](RiderSettings& changed) {
    changed.maxHr = 188;
    changed.restHr = 52;
  });
  log.localRides = samples.onThisPc;
  {
    // The lock ends with this block, because rebuildRideRows takes the same mutex.
    const std::lock_guard lock(shared->mutex);
    shared->cloudRidesKnown = true;
    shared->library = {};
    // Both ids are set alike, as rebuildRideRows takes the library's rows only when its account is
    // the current user.
    shared->library.account = shared->userId = rider_.id();
    for (const pv::Json& ride : samples.inAccount)
      shared->library.rowsById.emplace(pv::jsonStringOr(ride["id"], ""), ride);
  }
  for (const auto* rides : {&samples.onThisPc, &samples.inAccount}) {
    for (const pv::Json& ride : *rides) {
      const RideRow row = buildRideRow(ride);
      // A ride can be in both lists, and its metrics are computed only the first time.
      if (shelves.known.contains(row.id)) continue;
      const pv::RideMetrics metrics =
          pv::computeRideMetrics(sampleRideSamples(row), rider_.ftpW(), settings.maxHr, settings.restHr);
      if (metrics.valid) shelves.known.emplace(row.id, metrics);
    }
  }
  rebuildRideRows();
}

void TrainingHub::addSampleWorkouts() {
  std::vector<pv::Workout>& own = state_->lists.own;
  own.clear();
  for (const char* text : sampleWorkouts) {
    std::string error;
    auto workout = pv::importWorkoutFile(text, "x", platform::randomBytes, error);
    // A text that can't be read is left out. With fewer than three workouts, the sample plan then
    // has no entries.
    if (!workout) continue;
    // Numbered by place, from "wk-sample0", so the ids are the same each time and not random.
    workout->id = "wk-sample" + std::to_string(own.size());
    own.push_back(std::move(*workout));
  }
}

}  // namespace pvw
