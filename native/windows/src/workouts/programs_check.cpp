#include "workouts/programs_check.h"

#include <memory>

#include "platform/folders.h"
#include "platform/process.h"
#include "platform/system.h"
#include "pv/base/file.h"
#include "pv/social/share.h"
#include "pv/training/program.h"
#include "pv/training/workout_library.h"
#include "rider/rider.h"
#include "ui/clicks.h"
#include "ui/registry.h"
#include "ui/ui_numbers.h"
#include "workouts/workouts.h"

namespace pvw {
namespace {

pv::Program checkPlan() {
  const std::vector<pv::Workout>& library = pv::libraryWorkouts();
  return {.id = "",
          .title = "  Check · hill month  ",
          .about = "Made by the check.",
          .author = "Check",
          .entries = {{8, library[5]}, {1, library[1]}, {3, library[9]}}};
}

class Check {
 public:
  int run(const std::string& reportPath) {
    start();
    ok("starts empty", plans() == 0);
    savesANewPlan();
    start();
    ok("read back by a second start", plans() == 1);
    if (plans() == 1) editsAndFollows();
    start();
    ok("the edit was kept", plans() == 1 && own().title == "Check · edited");
    ok("still followed after a restart", row(id_).following);
    deletesAndKeeps();
    workouts_.reset();

    pv::Json report = pv::Json::object().set("dir", folder_).set("steps", steps_).set("ok", allOk_);
    pv::makeParentDirs(reportPath);
    const bool written = pv::writeFile(reportPath, report.dump(2));
    return allOk_ && written ? 0 : 1;
  }

 private:
  void savesANewPlan() {
    command("pg-save", checkPlan().toJson().dump(), "new");
    ok("saved", plans() == 1 && contains(answer_.text, "is in your plans"));
    id_ = own().id;
    ok("a pg- creation id", pv::isShareId(id_) && pv::shareKind(id_) == "program");
    ok("the file", pv::isFile(file()));
    const PlanRow shown = row(id_);
    bool found = shown.own && shown.entries.size() == 3;
    for (const PlanRowEntry& entry : shown.entries)
      found = found && entry.workoutIndex >= 0 &&
              entry.workoutIndex < static_cast<std::int32_t>(workouts_->shelf.workoutRows.size());
    ok("a plan row of the rider's own, every workout found", found);
  }

  void editsAndFollows() {
    const std::vector<pv::Workout>& library = pv::libraryWorkouts();
    pv::Program plan = storedPlan();
    const auto& entries = plan.entries;
    const bool three = entries.size() == 3;
    ok("Save's rules: the name trimmed, the days in order", plan.title == "Check · hill month" && three &&
                                                                entries[0].day == 1 && entries[1].day == 3 &&
                                                                entries[2].day == 8);
    ok("the workouts whole",
       three && entries[0].workout.hash == library[1].hash && entries[2].workout.hash == library[5].hash);
    const pv::Json shared = workouts_->documentOf(id_);
    const auto read = pv::Program::fromJson(shared, platform::randomBytes);
    ok("the document shared is the file's", shared["format"].asString() == "pelvantir-program/1" && read &&
                                                read->toJson().dump() == plan.toJson().dump());

    plan.title = "Check · edited";
    if (three) plan.entries[0].day = 10;
    command("pg-save", plan.toJson().dump());
    ok("edited in place", plans() == 1 && own().id == id_ && own().title == plan.title &&
                              !own().entries.empty() && own().entries.back().day == 10);
    command("plan-start", id_);
    ok("followed from today", row(id_).following);
  }

  void deletesAndKeeps() {
    command("pg-delete", id_);
    ok("deleted", plans() == 0 && !pv::isFile(file()));
    bool following = false;
    for (const PlanRow& plan : workouts_->planShelf.planRows) following = following || plan.following;
    ok("no longer followed", !following);

    command("pg-keep", "lib-ftp-builder-4");
    ok("a Pelvantir plan kept", plans() == 1 && own().author == "Pelvantir" && own().id.starts_with("pg-"));
    command("pg-keep", "lib-ftp-builder-4");
    ok("kept once", plans() == 1 && answer_.text == "Already in your plans.");
    command("pg-save", R"({"format":"pelvantir-program/1","title":"  ","entries":[]})", "new");
    ok("a program with no name and no workout is refused", plans() == 1 && answer_.state == Outcome::Refused);
  }

  // As the program starts: the last ones are gone, new ones read the folder.
  void start() {
    rider_.open({.folder = folder_});
    workouts_ = std::make_unique<Workouts>(rider_, ui_, dialogs_);
    workouts_->open(folder_);
  }

  void command(const std::string& word, const std::string& text2, const std::string& text3 = "") {
    const RequestNumber request =
        ui_.ask({.kind = Action::Workout, .text = word, .text2 = text2, .text3 = text3});
    const Clicks clicks(workouts_->clicks());
    for (const UiAction& action : ui_.takeActions()) clicks.act(action);
    answer_ = ui_.answerTo(request);
  }

  void ok(const char* name, bool passed) {
    steps_.push(pv::Json::object().set("check", name).set("ok", passed));
    allOk_ = allOk_ && passed;
  }

  static bool contains(const std::string& text, const char* part) {
    return text.find(part) != std::string::npos;
  }

  // The rows of the rider's own plans, and the first of them.
  std::size_t plans() const {
    std::size_t count = 0;
    for (const PlanRow& plan : workouts_->planShelf.planRows) count += plan.own;
    return count;
  }
  PlanRow own() const {
    for (const PlanRow& plan : workouts_->planShelf.planRows)
      if (plan.own) return plan;
    return {};
  }
  PlanRow row(const std::string& id) const {
    for (const PlanRow& plan : workouts_->planShelf.planRows)
      if (plan.id == id) return plan;
    return {};
  }

  std::string file() const { return pv::joinPath(folder_, "programs", id_ + ".json"); }

  pv::Program storedPlan() const {
    pv::Bytes bytes;
    if (!pv::readFile(file(), bytes)) return {};
    return pv::Program::fromJson(pv::Json::parse(bytes.data(), bytes.size()), platform::randomBytes)
        .value_or(pv::Program());
  }

  const std::string folder_ =
      pv::joinPath(platform::tempDir(), "pelvantir-programs-check-" + std::to_string(platform::processId()));
  Rider rider_;
  const Registry noScreens_{{}};
  Ui ui_{nullptr, noScreens_};
  const platform::DialogOwner dialogs_;
  std::unique_ptr<Workouts> workouts_;
  Outcome answer_;  // the last one
  std::string id_;  // of the check's plan
  pv::Json steps_ = pv::Json::array();
  bool allOk_ = true;
};

}  // namespace

int runProgramsCheck(const std::string& reportPath) {
  return Check().run(reportPath);
}

}  // namespace pvw
