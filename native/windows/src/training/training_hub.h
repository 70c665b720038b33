#pragma once
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "pv/base/file.h"
#include "pv/base/json.h"
#include "rider/rider_settings.h"
#include "training/import_view.h"
#include "training/ride_rows.h"
#include "training/workout_rows.h"

namespace pv {
struct HomeWorkout;
struct Program;
struct RideLists;
struct Workout;
}  // namespace pv

namespace platform {
struct Chosen;
}

namespace pvw {

struct HubHost;    // hub_host.h: what the program lends
struct HubShared;  // hub_shared.h: what jobs write
struct HubState;   // hub_state.h: what only the hub's own files read
struct KitShelf;   // kit_shelf.h
class Rider;
struct UiAction;

struct HubLog {
  std::vector<pv::Json> localRides;  // the records on this PC, newest first
  std::vector<RideRow> rideRows;
  std::string rideListStatus;
  bool cloudRidesLoading = false;
  std::int32_t unsyncedCount = 0;
  std::vector<pv::Json> mergedRides;  // what the rows were made from, in their order
  std::uint32_t mergedGeneration = 0;
  RideDetail detail;
  bool analysisBusy = false;

  std::vector<CalendarDay> calendarDays;    // oldest first
  std::vector<CalendarWeek> calendarWeeks;  // newest first
  std::int32_t todayIndex = 0;
  double calendarMaxHr = 0, calendarRestHr = 0;
  bool maxHrAutomatic = false;
  std::vector<pv::PowerCurvePoint> recentTrainingBests;
};

struct WorkoutShelf {
  std::vector<WorkoutRow> workoutRows;  // the rider's own, then the library's
  std::string selectedWorkoutId;
  std::int32_t selectedWorkoutIndex = -1;
};

struct PlanShelf {
  std::vector<PlanRow> planRows;
  std::int32_t planDay = 0;  // the day that the rows were built for
};

struct RiddenWorkout {
  bool rideWorkoutActive = false;
  WorkoutRow rideWorkoutRow;
  double rideClock = -1;  // seconds; -1 before the workout starts
  HudStep rideStep;
};

// The outside service that rides are sent to and read from.
struct TrainingLogView {
  bool shown = false;
  bool connected = false, busy = false;
  std::string line, message;
  bool messageIsError = false;
};

// What stands behind the training and settings screens: the rider's settings, profile, rides, workouts and
// plans. One for the program's whole run. Main thread only; screens read the structs, jobs write to shared.
// Each group of functions has a source file of its own, hub_*.cpp.
class TrainingHub {
 public:
  explicit TrainingHub(Rider& rider);
  ~TrainingHub();
  TrainingHub(const TrainingHub&) = delete;
  TrainingHub& operator=(const TrainingHub&) = delete;

  const std::shared_ptr<HubShared> shared;
  bool ready = false;       // attached: screens may use it
  bool sampleMode = false;  // shows samples for pictures and writes nothing

  const RiderSettings& settings;  // the rider's
  bool diagnosticsAvailable = false;
  HubLog log;
  WorkoutShelf shelf;
  PlanShelf planShelf;
  RiddenWorkout ridden;
  std::unique_ptr<KitShelf> kits;
  ImportView importView;
  TrainingLogView trainingLogView;

  // --- the program's calls ---
  void attach(HubHost host, const std::string& folder, bool diagnosticsAvailable);  // once, at the start
  void frame();                  // before the interface
  void forgetRider();            // somebody else has signed in, or nobody is any more
  bool handleAction(const UiAction& action);  // whether nobody else needs to see it

  void refreshAccount();
  double maxHrUsed() const;

  // --- rides ---
  // Completes a ride's record before it is saved, on any thread: whose it is, and the training metrics by the
  // rider's numbers of now. A FIT file that can't be read adds none.
  std::function<void(pv::Json& record, const pv::Bytes& fit)> rideSummary() const;
  void markRidesForReload();  // from any thread

  // --- workouts and plans ---
  void loadWorkoutsAndPlans();
  void refreshWorkoutRows();
  void workoutCommand(const UiAction& action);
  bool planCommand(const UiAction& action);       // false: an unknown word
  void importWorkout();                           // asks for the file
  bool openWorkoutFile(const std::string& path);  // one that the program was opened with
  void exportWorkout(const std::string& id, std::int32_t fileType);
  void deleteWorkout(const std::string& id);
  void selectWorkout(const std::string& id);         // "": none
  pv::Json documentOf(const std::string& id) const;  // of the rider's own workout or plan, else null
  bool hasWorkoutHash(const std::string& hash) const;
  bool hasPlan(const pv::Program& plan) const;
  std::string keepShared(const pv::Json& document, const std::string& riderName);  // "" or what went wrong
  void buildPlanRows();
  std::optional<pv::HomeWorkout> workoutToday() const;  // none once the rider has ridden today
  void installSamplePlan();

  // --- the workout in a ride ---
  void startRideWorkout();  // takes the selected workout along
  void updateRideStep();
  void advanceRideClock(double seconds, double speedKmh, bool paused);
  void endRideWorkout();

  // --- the training log ---
  void rebuildRideRows();
  void openRideDetail(const std::string& rideId);
  void deleteRide(const std::string& rideId, RideDeletion how);
  void exportRideFit(const std::string& rideId);
  void showRideFile(const std::string& rideId);
  void loadAnalytics();
  void buildCalendar();
  std::string fitnessLine() const;  // for the home page; empty without rides
  void installSamples(const std::string& screen);

  // --- kit designs ---
  void loadKitDesigns();
  void saveKitDesigns();
  void kitCommand(const UiAction& action);

  // --- the import of a ride history ---
  bool startRideImport(const std::vector<std::string>& paths);
  bool handleImportCommand(const std::string& command);  // false: an unknown word
  void askToStop();  // at the end of the program: what was read is kept
  bool joinUntil(double nowSeconds);
  void updateImportView();

  // --- the account's copy of rides and training settings ---
  void startRideSync();
  void tickAccountSync();
  void requestEarlySync();
  void sendSavedRide();  // the rider waits for news of it
  // owner: whose account has to hear of it; "": whoever is signed in.
  void markRidesDeleted(const std::vector<std::string>& rideIds, const std::string& owner = {});
  void forgetAccountRides(const std::string& owner);
  void stampTrainingSettings();  // a training setting has changed

 private:
  // To the screen that asked for what is being done; made is the id of what came out of it.
  void done(const std::string& text = {}, const std::string& made = {}) const;
  void refuse(const std::string& reason) const;
  void takeTrainingSettings(const pv::Json& training);
  void reloadRides();
  void nameOwners();
  void removeAllImported();

  // --- the training log ---
  void listRows(const pv::RideLists& lists);
  void fillMetrics(RideRow& row, const pv::Json& ride);
  void startAnalysis();
  void takeAnalysis();
  void saveAnalytics() const;
  void forgetMetrics(const std::vector<std::string>& rideIds);
  // Over the rides of these days, but one.
  std::vector<pv::PowerCurvePoint> bestPowers(std::int32_t firstDay, std::int32_t lastDay,
                                              const std::string& without = {}) const;
  void fetchRideFile(const RideRow& row);
  void takeRideFile(const pv::Bytes& bytes, bool isStream);
  bool removeCopy(const RideRow& ride);
  void saveFitAs(const std::string& name, const pv::Bytes& fit);
  void addSampleRides();
  void addSampleWorkouts();

  bool namedCommand(const UiAction& action);
  void stepHeartRate(const UiAction& action);

  // --- workouts and plans ---
  struct TakenWorkout {                          // what became of a workout file
    std::string id = {};                         // in the rider's workouts
    std::optional<std::string> knownTitle = {};  // it was there before, under this title
    std::string error = {};                      // empty when it is there now
  };
  std::int32_t today() const;  // by pv::dayNumber
  [[nodiscard]] std::string storeWorkout(const pv::Workout& workout);
  void listWorkout(const pv::Workout& workout);
  // Both store, list and answer, and replace the one with the same id. Why it isn't kept, or "".
  std::string putWorkout(const pv::Workout& workout);
  std::string putPlan(const pv::Program& plan);
  void saveWorkout(const UiAction& action);
  void keepWorkout(const std::string& id);
  platform::Chosen askWorkoutFile() const;
  TakenWorkout takeWorkoutFile(const std::string& path);
  void showTaken(const TakenWorkout& taken);
  void followPlan(const std::string& id, bool follow);
  void savePlan(const std::string& document, bool asNew);
  void deletePlan(const std::string& id);
  void keepPlan(const std::string& id);
  void importForPlan();

  bool canPost() const;  // requests to the account are possible

  Rider& rider_;
  const std::unique_ptr<HubState> state_;
};

}  // namespace pvw
