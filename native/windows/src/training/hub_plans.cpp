#include <algorithm>

#include "platform/system.h"
#include "pv/base/dates.h"
#include "pv/social/share.h"
#include "pv/training/plan_library.h"
#include "pv/training/workout_library.h"
#include "training/hub_state.h"
#include "training/training_hub.h"
#include "ui/ui.h"

namespace pvw {
namespace {

constexpr const char* notKept = "The plan could not be kept on this PC.";

bool isPlanId(const std::string& id) {
  return pv::isShareId(id) && pv::shareKind(id) == "program";
}

}  // namespace

std::int32_t TrainingHub::today() const {
  return pv::dayNumber(static_cast<std::int64_t>(state_->host.wallMs()));
}

void TrainingHub::buildPlanRows() {
  planShelf.planDay = today();
  planShelf.planRows = makePlanRows(state_->lists, settings.planStart, planShelf.planDay);
}

void TrainingHub::followPlan(const std::string& id, bool follow) {
  const auto plans = state_->lists.allPlans();
  if (std::none_of(plans.begin(), plans.end(), [&](const pv::Program* plan) { return plan->id == id; }))
    return;
  settings.planStart =
      follow ? withPlanStarted(settings.planStart, id, today()) : withPlanStopped(settings.planStart, id);
  stampTrainingSettings();
  buildPlanRows();
}

bool TrainingHub::hasPlan(const pv::Program& plan) const {
  return state_->lists.hasPlan(plan);
}

void TrainingHub::tellAboutPlan(const std::string& text, bool isError) {
  planShelf.planMessage = text;
  planShelf.planMessageIsError = isError;
}

void TrainingHub::planCommand(const UiAction& action) {
  if (action.text == "pg-save") savePlan(action.text2, action.text3 == "new");
  if (action.text == "pg-delete") deletePlan(action.text2);
  if (action.text == "pg-keep") keepPlan(action.text2);
  if (action.text == "pg-import") importForPlan();
}

bool TrainingHub::putPlan(const pv::Program& plan) {
  if (!sampleMode && !state_->planFiles.write(plan.id, plan.toJson())) return false;
  std::vector<pv::Program>& plans = state_->lists.plans;
  std::erase_if(plans, [&](const pv::Program& other) { return other.id == plan.id; });
  plans.push_back(plan);
  state_->lists.sort();
  refreshWorkoutRows();
  return true;
}

void TrainingHub::savePlan(const std::string& document, bool asNew) {
  const auto read = pv::Program::fromJson(pv::Json::parse(document), platform::randomBytes);
  if (!read || !read->canSave())
    return tellAboutPlan("The plan could not be saved: it needs a name and a workout.", true);
  pv::Program plan = read->normalised();
  if (asNew || !isPlanId(plan.id)) plan.id = pv::makeId("pg", platform::randomBytes);
  const bool known = state_->lists.ownPlan(plan.id) != nullptr;
  if (!putPlan(plan)) return tellAboutPlan(notKept, true);
  tellAboutPlan(plan.title + (known ? " was saved." : " is in your plans."), false);
}

void TrainingHub::deletePlan(const std::string& id) {
  const pv::Program* plan = state_->lists.ownPlan(id);
  if (!plan) return;
  const std::string title = plan->title;
  if (!sampleMode && !state_->planFiles.remove(id))
    return tellAboutPlan(title + " could not be deleted from this PC.", true);
  followPlan(id, false);  // while it is still listed
  if (!sampleMode && state_->host.onWorkoutDeleted) state_->host.onWorkoutDeleted(id);
  std::erase_if(state_->lists.plans, [&](const pv::Program& other) { return other.id == id; });
  refreshWorkoutRows();
  tellAboutPlan(title + " was deleted.", false);
}

void TrainingHub::keepPlan(const std::string& id) {
  const std::vector<pv::Program>& library = pv::libraryPlans();
  const auto found =
      std::find_if(library.begin(), library.end(), [&](const pv::Program& plan) { return plan.id == id; });
  if (found == library.end()) return;
  if (hasPlan(*found)) return tellAboutPlan("Already in your plans.", false);
  pv::Program copy = *found;
  copy.id = pv::makeId("pg", platform::randomBytes);
  if (!putPlan(copy)) return tellAboutPlan(notKept, true);
  tellAboutPlan(copy.title + " is in your plans.", false);
}

void TrainingHub::importForPlan() {
  const platform::Chosen chosen = askWorkoutFile();
  if (chosen.paths.empty() && !chosen.noDialog) return;
  const TakenWorkout taken =
      chosen.noDialog ? TakenWorkout{.error = platform::noDialogText} : takeWorkoutFile(chosen.paths.front());
  planShelf.planImportId = taken.id;
  planShelf.planImportError = taken.error;
  ++planShelf.planImportSerial;
}

void TrainingHub::installSamplePlan() {
  const std::vector<pv::Workout>&own = state_->lists.own, &library = pv::libraryWorkouts();
  pv::Program plan = {
      .id = "pg-5a5a5a5a5a5a5a01",
      .title = "SAMPLE · Hill month",
      .about = "Two weeks of climbing before the Six Gap: one hard day, one long, the rest easy.",
      .author = "Sample Rider",
      .entries = {}};
  if (own.size() >= 3)
    plan.entries = {{1, own[1]}, {3, library[9]},  {4, own[2]},
                    {8, own[0]}, {10, library[5]}, {13, library[1]}};
  state_->lists.plans.push_back(plan);
  settings.planStart = plan.id + "=" + std::to_string(today() - 2);
}

}  // namespace pvw
