
#include "platform/system.h"
#include "pv/training/workout_files.h"
#include "pv/training/workout_library.h"
#include "rider/rider.h"
#include "workouts/workouts.h"

// What pictures show instead of the rider's own workouts and plans. Nothing of it is ever written.
namespace pvw {
namespace {

constexpr const char* sampleWorkouts[] = {
    R"(<workout_file><name>SAMPLE · 4 x 4 VO2</name><author>Pelvantir samples</author>
<description>Four hard four-minute efforts with three minutes easy between.</description><workout>
<Warmup Duration="600" PowerLow="0.45" PowerHigh="0.75"/>
<SteadyState Duration="120" Power="0.9" Cadence="95"><textevent timeoffset="0" message="Spin up"/></SteadyState>
<IntervalsT Repeat="4" OnDuration="240" OffDuration="180" OnPower="1.12" OffPower="0.5" Cadence="100">
<textevent timeoffset="420" message="Spin up to 100, keep the shoulders loose and breathe out over three turns of the cranks"/></IntervalsT>
<FreeRide Duration="300"/><Cooldown Duration="480" PowerLow="0.7" PowerHigh="0.4"/></workout></workout_file>)",
    R"(<workout_file><name>SAMPLE · Sweet spot 3 x 12</name><author>Pelvantir samples</author><workout>
<Warmup Duration="480" PowerLow="0.5" PowerHigh="0.75"/>
<IntervalsT Repeat="3" OnDuration="720" OffDuration="240" OnPower="0.9" OffPower="0.55"/>
<Cooldown Duration="360" PowerLow="0.6" PowerHigh="0.4"/></workout></workout_file>)",
    R"(<workout_file><name>SAMPLE · Endurance hour</name><workout>
<SteadyState Duration="3600" Power="0.68"/></workout></workout_file>)"};

}  // namespace

void Workouts::installSamples(const std::string& screen) {
  ready = sampleMode = true;
  sampleScreen_ = screen;
  addSampleWorkouts();
  if (screen == "hud-workout" || screen == "home-recent")
    shelf.selectedWorkoutId = lists_.own.empty() ? "" : lists_.own.front().id;
  lists_.plans.clear();
  rider_.change([](RiderSettings& changed) { changed.planStart.clear(); });
  if (screen.starts_with("program")) addSamplePlan();
  refreshRows();
}

void Workouts::addSampleWorkouts() {
  std::vector<pv::Workout>& own = lists_.own;
  own.clear();
  for (const char* text : sampleWorkouts) {
    std::string error;
    auto workout = pv::importWorkoutFile(text, "x", platform::randomBytes, error);
    if (!workout) continue;
    workout->id = "wk-sample" + std::to_string(own.size());
    own.push_back(std::move(*workout));
  }
}

void Workouts::addSamplePlan() {
  const std::vector<pv::Workout>&own = lists_.own, &library = pv::libraryWorkouts();
  pv::Program plan = {
      .id = "pg-5a5a5a5a5a5a5a01",
      .title = "SAMPLE · Hill month",
      .about = "Two weeks of climbing before the Six Gap: one hard day, one long, the rest easy.",
      .author = "Sample Rider",
      .entries = {}};
  if (own.size() >= 3)
    plan.entries = {{1, own[1]}, {3, library[9]},  {4, own[2]},
                    {8, own[0]}, {10, library[5]}, {13, library[1]}};
  lists_.plans.push_back(plan);
  rider_.change(
      [&](RiderSettings& changed) { changed.planStart = plan.id + "=" + std::to_string(today() - 2); });
}

}  // namespace pvw
