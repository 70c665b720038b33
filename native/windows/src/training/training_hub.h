#pragma once
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "pv/base/file.h"
#include "pv/base/json.h"
#include "training/hub_settings.h"
#include "training/import_view.h"
#include "training/ride_rows.h"
#include "training/workout_rows.h"

namespace pv {
struct Program;
struct Workout;
}  // namespace pv

namespace pvw {

struct HubHost;    // hub_host.h: what the program lends
struct HubShared;  // hub_shared.h: what jobs write
struct HubState;   // hub_state.h: what only the hub's own files read
struct KitShelf;   // kit_shelf.h
struct UiAction;

struct HubAccount {
  bool signedIn = false;
  std::string accountName, accountEmail;

  bool profileLoaded = false;
  std::string formName, formWeight, formFtp;  // the form, filled from the profile
  bool formImperial = false;                  // its weight is in pounds
  std::uint32_t formSerial = 0;               // grows when it is filled anew

  bool accountBusy = false;  // a request is running
  std::string accountMessage;
  bool accountMessageIsError = false;
  std::uint32_t createdSerial = 0, messageSerial = 0;  // forms compare them with those they opened with

  double ftpUsed = 200;                             // watts, for workouts and metrics
  bool ftpKnown = false;                            // from the account or the rider; else ftpUsed is a guess
  double accountWeightKg = 0, accountHeightCm = 0;  // 0: unknown

  bool pendingFtp = false, pendingWeight = false, pendingHeight = false;  // to be sent
  double sendPendingAt = 0;   // on the host's clock; 0: nothing waits
  double lastWriteStamp = 0;  // milliseconds since 1970
};

struct HubLog {
  std::vector<pv::Json> localRides;  // the records on this PC, newest first
  std::string statusText;            // about the last action on a ride
  bool statusIsError = false, statusBusy = false;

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
  std::string workoutMessage;
  bool workoutMessageIsError = false;
  std::uint32_t savedSerial = 0;
  std::string savedWorkoutId;
  ShowRequest showRequest;
};

struct PlanShelf {
  std::vector<PlanRow> planRows;
  std::int32_t planDay = 0;  // the day that the rows were built for
  std::string planMessage;
  bool planMessageIsError = false;
  std::string planImportId, planImportError;
  std::uint32_t planImportSerial = 0;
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
  TrainingHub();
  ~TrainingHub();
  TrainingHub(const TrainingHub&) = delete;
  TrainingHub& operator=(const TrainingHub&) = delete;

  const std::shared_ptr<HubShared> shared;
  bool ready = false;       // attached: screens may use it
  bool sampleMode = false;  // shows samples for pictures and writes nothing

  HubSettings settings;
  bool diagnosticsAvailable = false;
  std::string versionLine;
  HubAccount account;
  HubLog log;
  WorkoutShelf shelf;
  PlanShelf planShelf;
  RiddenWorkout ridden;
  std::unique_ptr<KitShelf> kits;
  ImportView importView;
  TrainingLogView trainingLogView;

  // --- the program's calls ---
  void attach(HubHost host, const std::string& folder, bool diagnosticsAvailable);  // once, at the start
  void frame(bool signedIn, const std::string& name, const std::string& email);     // before the interface
  bool handleAction(const UiAction& action);  // whether nobody else needs to see it
  void acceptDroppedFiles();

  // --- settings and account ---
  void loadSettings();
  void saveSettings();  // after every change
  void refreshAccount();
  void setAccountMessage(const std::string& text, bool isError, bool busy);
  double riderWeightKg() const;
  double metricsFtp() const;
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
  void planCommand(const UiAction& action);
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
  void installSamplePlan();

  // --- the workout in a ride ---
  void startRideWorkout();  // takes the selected workout along
  void updateRideStep();
  void advanceRideClock(double seconds, double speedKmh, bool paused);
  void endRideWorkout();

  // --- the training log ---
  void rebuildRideRows();
  void openRideDetail(const std::string& rideId);
  void rideDetailStep();
  void deleteRide(const std::string& rideId, std::int32_t scope);
  void exportRideFit(const std::string& rideId);
  void showRideFile(const std::string& rideId);
  void loadAnalytics();
  void buildCalendar();
  std::string fitnessLine() const;  // for the home page; empty without rides
  void installSamples(const std::string& screen, bool imperial);

  // --- the profile ---
  void fillProfileForm(const pv::Json& profile);
  void saveProfile(const UiAction& action);
  void adjustFtp(double step);
  void adjustHeight(double step, bool imperial);
  enum class Weight { Rider, Bike };
  void adjustWeight(Weight whose, double step, bool imperial);

  // --- kit designs ---
  void loadKitDesigns();
  void saveKitDesigns();
  void kitCommand(const UiAction& action);

  // --- the import of a ride history ---
  bool startRideImport(const std::vector<std::string>& paths);
  void handleImportCommand(const std::string& command);
  void updateImportView();

  // --- the account's copy of rides and training settings ---
  void startRideSync();
  void tickAccountSync();
  void requestEarlySync();
  void markRidesDeleted(const std::vector<std::string>& rideIds);
  void forgetAccountRides();
  void stampTrainingSettings();  // a training setting has changed

 private:
  void applySettings();
  void takeSignIn(bool signedIn, const std::string& email);
  pv::Json takeShared();  // the profile when it is new, else null
  void takeProfile(const pv::Json& profile);
  void forgetProfile();
  void refreshTrainingLog(double now);
  void sendPendingFields();
  void takeTrainingSettings(const pv::Json& training);
  std::string signedInUser() const;
  void changeProfile(const char* member, double value);
  void sendSoon(bool& pending);
  void writeFetchedFit();
  void reloadRides();
  void listImportedAgain();

  // --- the training log ---
  void fillMetrics(RideRow& row, const pv::Json& ride);
  void startAnalysis();
  void takeAnalysis();
  void saveAnalytics() const;
  void forgetMetrics(const std::vector<std::string>& rideIds);
  // Over the rides of these days, but one.
  std::vector<pv::PowerCurvePoint> bestPowers(std::int32_t firstDay, std::int32_t lastDay,
                                              const std::string& without = {}) const;
  void fetchRideFile(const RideRow& row);
  void takeRideFile();
  void setRideStatus(const std::string& text, bool isError, bool busy = false);
  void saveFitAs(const std::string& name, const pv::Bytes& fit);
  void addSampleRides();
  void addSampleWorkouts();

  void namedCommand(const UiAction& action);
  void stepHeartRate(const UiAction& action);
  bool changeSetting(const UiAction& action);
  void changeLook(const UiAction& action);
  void sendUnits();
  void signUp(const UiAction& action);
  void requestPasswordReset(const UiAction& action);

  // --- workouts and plans ---
  struct TakenWorkout {                          // what became of a workout file
    std::string id = {};                         // in the rider's workouts
    std::optional<std::string> knownTitle = {};  // it was there before, under this title
    std::string error = {};                      // empty when it is there now
  };
  std::int32_t today() const;  // by pv::dayNumber
  void tellAboutWorkout(const std::string& text, bool isError);
  void tellAboutPlan(const std::string& text, bool isError);
  void showTrainingScreen(std::int32_t page, const std::string& workoutId);
  [[nodiscard]] bool storeWorkout(const pv::Workout& workout);
  void listWorkout(const pv::Workout& workout);
  bool putWorkout(const pv::Workout& workout);  // stores, lists and tells; replaces the one with its id
  bool putPlan(const pv::Program& plan);
  void saveWorkout(const UiAction& action);
  void keepWorkout(const std::string& id);
  std::optional<std::string> askWorkoutFile() const;
  TakenWorkout takeWorkoutFile(const std::string& path);
  void showTaken(const TakenWorkout& taken);
  void followPlan(const std::string& id, bool follow);
  void savePlan(const std::string& document, bool asNew);
  void deletePlan(const std::string& id);
  void keepPlan(const std::string& id);
  void importForPlan();

  bool canPost() const;  // requests to the account are possible
  double nextWriteStamp();

  const std::unique_ptr<HubState> state_;
};

}  // namespace pvw
