/*
 * Holds the rider's workouts and plans in memory, in step with their files and with the rows that
 * the screens read. open loads everything before any click is acted on, and clicks ties each
 * action to its handler. A change goes to disk, then into lists_, and then refreshRows rebuilds
 * the library, the rows and the selection. frame picks up what changes elsewhere: the rider, his
 * FTP, the day and the followed plans. Answers go out through done and refuse under the request
 * number of the current click.
 */
#include "workouts/workouts.h"

#include "platform/system.h"
#include "pv/base/file.h"
#include "pv/rides/store.h"
#include "rider/rider.h"
#include "toolbox/rider_file.h"
#include "ui/clicks.h"
#include "ui/ui_numbers.h"

// The rider's workouts: kept one a file in the folder "workouts", beside the plans in "programs".
namespace pvw {
namespace {

// Built-in ids begin with this prefix; saveWorkout gives such a workout an id of the rider's own.
bool isBuiltIn(const std::string& id) {
  return id.starts_with("lib-");
}

}  // namespace

Workouts::Workouts(Rider& whose, Ui& ui, const platform::DialogOwner& dialogs)
    : rider_(whose), ui_(ui), dialogs_(dialogs) {}

void Workouts::open(const std::string& folder) {
  folder_ = folder;
  load();
  // Set only after loading, because the handlers in clicks do nothing until then.
  ready = true;
  refreshRows();
}

void Workouts::load() {
  lists_.own = workoutFiles_.load<pv::Workout>(pv::joinPath(folder_, "workouts"), "wk", pv::workoutFromJson,
                                               platform::randomBytes);
  lists_.plans = planFiles_.load<pv::Program>(pv::joinPath(folder_, "programs"), "pg", pv::Program::fromJson,
                                              platform::randomBytes);
  lists_.sort();
  readDrafts();
}

void Workouts::readDrafts() {
  // Remembered so that frame notices another rider and reads his drafts instead.
  draftsOf_ = rider_.lastId();
  draftsPath_ = pv::joinPath(folder_, ownRiderFile("drafts.json", draftsOf_));
  drafts = readRiderFileAt(draftsPath_);
}

void Workouts::frame() {
  // Clears the number of the last click, so that an answer given outside a click is not taken for
  // its outcome.
  request_ = 0;
  // Runs before the check below, so the ride's step is kept up even in sample mode.
  updateRideStep();
  if (!ready || sampleMode) return;
  if (draftsOf_ != rider_.lastId()) readDrafts();
  // The rows contain texts made for one FTP, so a new value means making them all again.
  if (rowsFtpW_ != rider_.ftpW()) refreshRows();
  // A new day or a change in followed plans touches the plan rows only, so the workout rows are
  // left alone.
  if (today() != planShelf.planDay || rowsPlanStart_ != rider_.settings().planStart) buildPlanRows();
}

void Workouts::refreshRows() {
  // Has to come first: the rows and the index of the selection both count through the library that
  // it builds.
  lists_.buildLibrary();
  rowsFtpW_ = rider_.ftpW();
  shelf.workoutRows = makeWorkoutRows(lists_, rider_.ftpW());
  // The index is looked up again by id, as places shift when workouts come and go. If the id is
  // gone, the selection is cleared.
  shelf.selectedWorkoutIndex = shelf.selectedWorkoutId.empty() ? -1 : lists_.indexOf(shelf.selectedWorkoutId);
  if (shelf.selectedWorkoutIndex < 0) shelf.selectedWorkoutId.clear();
  buildPlanRows();
}

void Workouts::done(const std::string& text, const std::string& made) const {
  ui_.done(request_, text, made);
}
void Workouts::refuse(const std::string& reason) const {
  ui_.refuse(request_, reason);
}

std::vector<Click> Workouts::clicks() {
  using Sent = const UiAction&;
  const auto on = [this](Action kind, std::string_view word, auto act) {
    // The handler keeps its own copy of act but only a pointer to this object, which must
    // therefore outlive the clicks. The request number is set before act runs, so that done and
    // refuse answer the right screen.
    return Click{kind, word, [this, act](Sent sent) {
                   request_ = sent.request;
                   if (ready) act(sent);
                 }};
  };
  const auto named = [&](std::string_view word, auto act) { return on(Action::Workout, word, act); };
  return {named("wk-save", [this](Sent sent) { saveWorkout(sent); }),
          named("draft", [this](Sent sent) { keepDraft(sent.text2, sent.text3); }),
          named("wk-keep", [this](Sent sent) { keepWorkout(sent.text2); }),
          named("plan-start", [this](Sent sent) { followPlan(sent.text2, true); }),
          named("plan-stop", [this](Sent sent) { followPlan(sent.text2, false); }),
          named("pg-save", [this](Sent sent) { savePlan(sent.text2, sent.text3 == "new"); }),
          named("pg-delete", [this](Sent sent) { deletePlan(sent.text2); }),
          named("pg-keep", [this](Sent sent) { keepPlan(sent.text2); }),
          named("pg-import", [this](Sent) { importForPlan(); }),
          on(Action::ClearWorkoutMessage, "", [](Sent) {}),  // who reads it clears it
          on(Action::ImportWorkout, "", [this](Sent) { importWorkout(); }),
          on(Action::SelectWorkout, "", [this](Sent sent) { chooseToRide(sent.text); }),
          on(Action::UnselectWorkout, "", [this](Sent) { selectWorkout(""); }),
          on(Action::ExportWorkout, "", [this](Sent sent) { exportWorkout(sent.text, sent.index); }),
          on(Action::DeleteWorkout, "", [this](Sent sent) { deleteWorkout(sent.text); })};
}

void Workouts::chooseToRide(const std::string& id) {
  selectWorkout(id);
  if (!shelf.selectedWorkoutId.empty()) ui_.post({.kind = Action::Choice, .text = "road-for-workout"});
}

void Workouts::keepDraft(const std::string& kind, const std::string& document) {
  // Clearing a draft that isn't there would only write the same file again.
  if (sampleMode || (document.empty() && !drafts[kind.c_str()])) return;
  drafts.set(kind, pv::Json::parse(document));
  keepRiderFileAt(draftsPath_, drafts.dump(2));
}

void Workouts::tellSharing(const char* what, const std::string& id) {
  ui_.post({.kind = Action::Share, .id = id, .text = what});
}

void Workouts::selectWorkout(const std::string& id) {
  // An empty id passes and unselects; an unknown one leaves the selection as it is.
  if (!id.empty() && lists_.indexOf(id) < 0) return;
  shelf.selectedWorkoutId = id;
  refreshRows();
}

std::string Workouts::storeWorkout(const pv::Workout& workout) {
  // The id is also the name under which the workout is written, so an unfit one is refused before
  // anything reaches the disk.
  if (!pv::isValidRideId(workout.id)) return "It has no name for its file.";
  return workoutFiles_.write(workout.id, workout.toJson());
}

void Workouts::listWorkout(const pv::Workout& workout) {
  std::vector<pv::Workout>& own = lists_.own;
  // Taking out the one with the same id turns the push into a replacement. The argument must not
  // be an element of own, since erasing would move or destroy it before it is copied.
  std::erase_if(own, [&](const pv::Workout& other) { return other.id == workout.id; });
  own.push_back(workout);
  lists_.sort();
  refreshRows();
}

std::string Workouts::putWorkout(const pv::Workout& workout) {
  // Asked before listWorkout, after which the answer would be yes for any workout.
  const bool known = lists_.ownWorkout(workout.id) != nullptr;
  // Sample mode skips the file but still lists the workout.
  if (const std::string problem = sampleMode ? "" : storeWorkout(workout); !problem.empty()) {
    refuse("The workout is not saved. " + problem);
    return problem;
  }
  listWorkout(workout);
  // Only a change to a workout that was there before is passed on; a new one has nothing to
  // update.
  if (known && !sampleMode) tellSharing("changed", workout.id);
  done(workout.title + (known ? " was saved." : " is in your workouts."), workout.id);
  return "";
}

void Workouts::saveWorkout(const UiAction& action) {
  auto workout = pv::workoutFromJson(pv::Json::parse(action.text2), platform::randomBytes);
  if (!workout || workout->title.empty()) return refuse("The workout could not be saved.");
  // A fresh id makes it a separate workout. An edited built-in one thus becomes the rider's own
  // copy, while his own keeps its id and is replaced.
  if (action.text3 == "new" || !pv::isValidRideId(workout->id) || isBuiltIn(workout->id))
    workout->id = pv::makeId("wk", platform::randomBytes);

  const bool rides = action.index == 1;
  // It is chosen for riding only once it has been stored, as putWorkout returns "" just then.
  if (putWorkout(*workout).empty() && rides) chooseToRide(workout->id);
}

void Workouts::keepWorkout(const std::string& id) {
  const pv::Workout* found = lists_.at(lists_.indexOf(id));
  if (!found || lists_.withHash(found->hash)) return;
  // A copy is needed: putWorkout rebuilds the library, and found may point into it.
  pv::Workout copy = *found;
  copy.id = pv::makeId("wk", platform::randomBytes);
  putWorkout(copy);
}

// The document is tried as a workout first and then as a plan. An empty string means that it was
// kept.
std::string Workouts::keepShared(const pv::Json& document, const std::string& riderName) {
  if (auto workout = pv::workoutFromJson(document, platform::randomBytes)) {
    if (hasWorkoutHash(workout->hash)) return "Already in your workouts.";
    if (workout->author.empty()) workout->author = riderName;
    // The sender's id is dropped, since putWorkout would replace a workout of the rider's that
    // happens to have the same one.
    workout->id = pv::makeId("wk", platform::randomBytes);
    return putWorkout(*workout);
  }
  auto plan = pv::Program::fromJson(document, platform::randomBytes);
  if (!plan) return "This could not be read.";
  if (hasPlan(*plan)) return "Already in your plans.";
  if (plan->author.empty()) plan->author = riderName;
  plan->id = pv::makeId("pg", platform::randomBytes);
  return putPlan(*plan);
}

// Workouts are searched before plans. An id from the library is in neither list and gives null.
pv::Json Workouts::documentOf(const std::string& id) const {
  for (const pv::Workout& workout : lists_.own)
    if (workout.id == id) return workout.toJson();
  for (const pv::Program& plan : lists_.plans)
    if (plan.id == id) return plan.toJson();
  return {};
}

bool Workouts::hasWorkoutHash(const std::string& hash) const {
  return lists_.withHash(hash) != nullptr;
}

}  // namespace pvw
