#pragma once
#include <optional>
#include <string>
#include <vector>

#include "platform/dialogs.h"
#include "rider/rider_settings.h"
#include "ui/outcomes.h"
#include "workouts/document_folder.h"
#include "workouts/workout_lists.h"

namespace pv {
struct HomeWorkout;
}

namespace pvw {

class Rider;
class Ui;
struct Click;
struct UiAction;

inline constexpr std::int64_t sampleClockMs = 1'796'300'000'000;  // of pictures with samples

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

// The rider's workouts and plans: those that he keeps (a file each, in "workouts" and "programs"), the chosen one,
// and the one that is being ridden. Main thread only; screens read the structs.
class Workouts {
 public:
  Workouts(Rider& rider, Ui& ui, const platform::DialogOwner& dialogs);

  void open(const std::string& folder);
  void frame();  // before the interface
  std::vector<Click> clicks();

  bool ready = false;       // opened: screens may use it
  bool sampleMode = false;  // shows samples for pictures and writes nothing
  WorkoutShelf shelf;
  PlanShelf planShelf;
  RiddenWorkout ridden;
  // What somebody was making when the program had to end, as {"workout": …, "plan": …}: the next new one begins with it.
  pv::Json drafts;

  void selectWorkout(const std::string& id);      // "": none
  bool openWorkoutFile(const std::string& path);  // one that the program was opened with
  void importWorkout();                           // asks for the file
  void exportWorkout(const std::string& id, std::int32_t fileType);
  void deleteWorkout(const std::string& id);
  pv::Json documentOf(const std::string& id) const;  // of the rider's own workout or plan, else null
  bool hasWorkoutHash(const std::string& hash) const;
  bool hasPlan(const pv::Program& plan) const;
  std::string keepShared(const pv::Json& document, const std::string& riderName);  // "" or what went wrong
  std::optional<pv::HomeWorkout> workoutToday() const;  // of a plan that is followed
  std::int32_t today() const;                           // by pv::dayNumber

  // --- the workout in a ride ---
  void startRideWorkout();  // takes the selected workout along
  void advanceRideClock(double seconds, double speedKmh, bool paused);
  void updateRideStep();
  void endRideWorkout();

  void installSamples(const std::string& screen);  // for the picture of that screen

 private:
  struct TakenWorkout {                          // what became of a workout file
    std::string id = {};                         // in the rider's workouts
    std::optional<std::string> knownTitle = {};  // it was there before, under this title
    std::string error = {};                      // empty when it is there now
  };

  // To the screen that asked for what is being done; made is the id of what came out of it.
  void done(const std::string& text = {}, const std::string& made = {}) const;
  void refuse(const std::string& reason) const;

  void load();
  void readDrafts();
  void refreshRows();
  void buildPlanRows();
  [[nodiscard]] std::string storeWorkout(const pv::Workout& workout);
  void listWorkout(const pv::Workout& workout);
  // Both store, list and answer, and replace the one with the same id. Why it isn't kept, or "".
  std::string putWorkout(const pv::Workout& workout);
  std::string putPlan(const pv::Program& plan);
  void saveWorkout(const UiAction& action);
  void chooseToRide(const std::string& id);
  void keepWorkout(const std::string& id);
  platform::Chosen askWorkoutFile() const;
  TakenWorkout takeWorkoutFile(const std::string& path);
  void showTaken(const TakenWorkout& taken);
  void followPlan(const std::string& id, bool follow);
  void savePlan(const std::string& document, bool asNew);
  void deletePlan(const std::string& id);
  void keepDraft(const std::string& kind, const std::string& document);  // "": it is in the editor again
  // Of the rider's own workout or plan, which others may see.
  void tellSharing(const char* what, const std::string& id);
  void keepPlan(const std::string& id);
  void importForPlan();
  void addSampleWorkouts();
  void addSamplePlan();

  Rider& rider_;
  Ui& ui_;
  const platform::DialogOwner& dialogs_;
  std::string folder_;
  std::string draftsOf_, draftsPath_;  // each rider of this PC has his own
  RequestNumber request_ = 0;          // of the action that is being handled
  WorkoutLists lists_;
  DocumentFolder workoutFiles_, planFiles_;
  double rowsFtpW_ = 0;                     // that the rows' watts were made for
  std::string rowsPlanStart_;               // the followed plans that the rows were made for
  std::string sampleScreen_;                // the screen that samples were installed for
  std::optional<pv::Workout> rideWorkout_;  // a copy: the lists may change during the ride
};

}  // namespace pvw
