// What the tours' screens ask for: a tour on show, and the new one that the rider puts together.
#include <algorithm>
#include <array>

#include "pv/base/file.h"
#include "ride/race_cast.h"
#include "ride/ride_choice.h"
#include "rider/rider.h"
#include "social/races.h"
#include "social/stage_join.h"
#include "social/tours.h"
#include "toolbox/rider_file.h"
#include "ui/ui.h"
#include "ui/ui_numbers.h"
#include "worlds/world_page.h"
#include "worlds/worlds.h"

namespace pvw {
namespace {

using pv::social::TourStage;

constexpr std::array categories = {"A", "B", "C", "D"};

void showInOwnCategory(SocialHub& hub, const std::string& id) {
  const std::optional<std::string> category = riderCategory(hub);
  hub.state.tours.category = category.value_or("C");
  showTour(hub, id);
}

void open(SocialHub& hub, const UiAction& action) {
  showInOwnCategory(hub, action.text2);
  hub.log("screen", pv::Json::object().set("tour", action.text2));
}

void showStage(SocialHub& hub, const UiAction& action) {
  SocialTours& state = hub.state.tours;
  state.shownStage = state.shownStage == action.index ? -1 : action.index;
  state.profile = {};
  hub.tapped("Tour stage " + std::to_string(action.index + 1) +
             (state.shownStage < 0 ? ": close" : ": profile"));
}

void chooseCategory(SocialHub& hub, const UiAction& action) {
  SocialTours& state = hub.state.tours;
  if (action.index < 0 || action.index >= 4 || !state.open.results.empty()) return;
  state.category = categories[static_cast<std::size_t>(action.index)];
}

void chooseBoard(SocialHub& hub, const UiAction& action) {
  hub.state.tours.board = std::clamp(action.index, 0, 3);
}
void chooseView(SocialHub& hub, const UiAction& action) {
  hub.state.tours.showRiders = action.index == 1;
}

void ride(SocialHub& hub, const UiAction&) {
  const SocialTours& state = hub.state.tours;
  const pv::social::SocialTour& tour = state.open.tour;
  const std::size_t stage = nextStage(state.open);
  if (!state.resultsKnown || state.resultWaits || stage >= tour.stages.size()) return;
  std::vector<pv::tours::StageResult> earlier;
  for (const pv::social::TourResult& result : state.open.results)
    if (result.field) earlier.push_back(*result.field);
  hub.tapped("Tour ride stage " + std::to_string(stage + 1));
  const std::string world = tour.stages[stage].world;
  if (!hub.worlds.list.find(world)) return hub.ui.tell("This stage's road is not on this PC's list yet.");
  const int number = static_cast<int>(stage);
  TourStageJoin join = stageJoin(tour, number, state.category, earlier, hub.knownRoads, hub.cast.all());
  const std::string title = join.tourTitle + " · Stage " + std::to_string(number + 1);
  hub.choice.join({.world = world,
                   .room = {.world = world, .instance = {}, .title = title, .code = {}},
                   .race = std::move(join)});
  hub.log("tour-open",
          pv::Json::object().set("tour", tour.id).set("stage", number).set("category", state.category));
  openWorldPage(hub.worlds, hub.ui, world);
}

void startAgain(SocialHub& hub, const UiAction&) {
  const std::string id = hub.state.tours.openId;
  hub.send("Tour: start again", "DELETE", idPath("/tours/", id, "/results"), {},
           [&hub, id](Ui&, const SocialResult& result) {
             if (!result.ok()) return;
             hub.choice.end(id);  // it would count as the new stage 1
             if (id == hub.state.tours.openId) fetchTour(hub, id);
             hub.refresh({SocialList::Tours});
           });
}

void remove(SocialHub& hub, const UiAction&) {
  const std::string id = hub.state.tours.openId;
  hub.send("Tour: delete", "DELETE", idPath("/tours/", id), {}, [&hub, id](Ui&, const SocialResult& result) {
    if (!result.ok()) return;
    hub.choice.end(id);
    if (hub.state.tours.openId == id) hub.state.tours.openId.clear();
    hub.refresh({SocialList::Tours});
  });
}

// --- a new one ---

// Each rider's own; "": nothing is kept.
std::string draftPath(const SocialHub& hub) {
  const std::string &folder = hub.dataFolder(), &rider = hub.rider.id();
  return folder.empty() || rider.empty() ? "" : pv::joinPath(folder, ownRiderFile("new-tour.json", rider));
}

bool isBegun(const pv::social::NewTour& tour) {
  return !tour.title.empty() || !tour.about.empty() || !tour.stages.empty();
}

// Its dialog is left, or the program ends.
void keepDraft(SocialHub& hub, const UiAction& action) {
  pv::social::NewTour& tour = hub.state.tours.made;
  tour.title = action.text2;
  tour.about = action.text3;
  const std::string path = draftPath(hub);
  if (path.empty() || hub.state.sampleData) return;
  if (isBegun(tour))
    keepRiderFileAt(path, writeNewTour(tour).dump(2));
  else
    removeRiderFileAt(path);
}

// With what was put together before, also in an earlier run, until it is created.
void begin(SocialHub& hub, const UiAction&) {
  hub.state.message.clear();
  pv::social::NewTour& tour = hub.state.tours.made;
  if (const std::string path = draftPath(hub); !isBegun(tour) && !path.empty()) {
    const pv::Json kept = readRiderFileAt(path);
    tour = {pv::jsonStringOr(kept["title"], ""), pv::jsonStringOr(kept["about"], ""),
            pv::social::readSocialTour(kept).stages, pv::jsonStringOr(kept["group"], "")};
    completeStages(hub, tour.stages);
  }
  if (hub.state.tours.roads.empty()) hub.refresh({SocialList::Tours});
}

void add(SocialHub& hub, const UiAction& action) {
  std::vector<TourStage>& stages = hub.state.tours.made.stages;
  if (stages.size() >= mostTourStages) return;
  stages.push_back({.world = action.text2});
  completeStages(hub, stages);
}

void moveUp(std::vector<TourStage>& stages, std::size_t index) {
  if (index > 0 && index < stages.size()) std::swap(stages[index], stages[index - 1]);
}

template <void (*change)(std::vector<TourStage>& stages, std::size_t index)>
void changeStage(SocialHub& hub, const UiAction& action) {
  std::vector<TourStage>& stages = hub.state.tours.made.stages;
  const auto index = static_cast<std::size_t>(std::max(action.index, 0));
  if (index < stages.size()) change(stages, index);
}
void moveDown(std::vector<TourStage>& stages, std::size_t index) {
  moveUp(stages, index + 1);
}
void takeOut(std::vector<TourStage>& stages, std::size_t index) {
  stages.erase(stages.begin() + static_cast<std::ptrdiff_t>(index));
}
void switchTimeTrial(std::vector<TourStage>& stages, std::size_t index) {
  stages[index].timeTrial = !stages[index].timeTrial;
}

void share(SocialHub& hub, const UiAction& action) {
  hub.state.tours.made.groupId = action.text2;
}

void create(SocialHub& hub, const UiAction& action) {
  pv::social::NewTour& tour = hub.state.tours.made;
  tour.title = action.text2;
  tour.about = action.text3;
  if (tour.title.empty() || tour.stages.empty()) {
    hub.state.message = "A tour needs a title and at least one stage.";
    return hub.answer(hub.request(), Outcome::Refused);
  }
  const auto& groups = hub.state.myGroups;
  if (std::ranges::find(groups, tour.groupId, &pv::social::GroupSummary::id) == groups.end())
    tour.groupId.clear();  // one that he has left: the dialog says "Only me"
  hub.send("Tour: create", "POST", "/tours", writeNewTour(tour), [&hub](Ui&, const SocialResult& result) {
    if (!result.ok()) return;
    hub.state.tours.made = {};
    if (const std::string path = draftPath(hub); !path.empty()) removeRiderFileAt(path);
    const std::string id = pv::jsonStringOr(result.body["tour"]["id"], "");
    hub.log("tour-created", pv::Json::object().set("tour", id));
    hub.refresh({SocialList::Tours});
    showInOwnCategory(hub, id);
  });
}

}  // namespace

std::vector<SocialClick> tourClicks() {
  return {
      {Action::Tour, "open", open},
      {Action::Tour, "expand", showStage},
      {Action::Tour, "category", chooseCategory},
      {Action::Tour, "jersey", chooseBoard},
      {Action::Tour, "view", chooseView},
      {Action::Tour, "ride", ride},
      {Action::Tour, "restart", startAgain},
      {Action::Tour, "delete", remove},
      {Action::Tour, "new", begin},
      {Action::Tour, "draft", keepDraft},
      {Action::Tour, "add", add},
      {Action::Tour, "up", changeStage<moveUp>},
      {Action::Tour, "down", changeStage<moveDown>},
      {Action::Tour, "remove", changeStage<takeOut>},
      {Action::Tour, "tt", changeStage<switchTimeTrial>},
      {Action::Tour, "group", share},
      {Action::Tour, "create", create},
  };
}

}  // namespace pvw
