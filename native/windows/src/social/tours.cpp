// Tours: the list, the one on show, and what the rider has ridden in them.
#include "social/tours.h"

#include <algorithm>
#include <cmath>

#include "app/rider_file.h"
#include "pv/base/file.h"
#include "pv/races/groups.h"
#include "pv/world/files.h"
#include "social/social_area.h"

namespace pvw {
namespace {

using pv::social::SocialTour;
using pv::social::TourRoad;
using pv::social::TourStage;

// --- results on their way ---

std::string unsentPath(const SocialHub& hub) {
  return hub.dataFolder().empty() ? "" : pv::joinPath(hub.dataFolder(), "tour-results.json");
}

pv::Json& unsent(SocialHub& hub) {
  pv::Json& waiting = hub.state.tours.unsent;
  if (waiting) return waiting;
  const std::string path = unsentPath(hub);
  if (!path.empty()) waiting = readRiderFileAt(path)["results"];
  if (waiting.type() != pv::Json::Array) waiting = pv::Json::array();
  return waiting;
}

void keepUnsent(SocialHub& hub, pv::Json waiting) {
  hub.state.tours.unsent = waiting;
  const std::string path = unsentPath(hub);
  if (!path.empty()) writeRiderFileAt(path, pv::Json::object().set("results", waiting).dump());
}

// The service may take it later; anything else is its last word.
bool mayWorkLater(int status) {
  return status == 0 || status == 401 || status == 408 || status == 429 || status >= 500;
}

// Another rider of this PC doesn't get it.
bool isMine(const SocialHub& hub, const pv::Json& waiting) {
  const std::string owner = pv::jsonStringOr(waiting["rider"], "");
  return owner.empty() || owner == hub.state.myId;
}

// True when the service has it now.
bool resultSent(SocialHub& hub, const pv::Json& sent, int status) {
  const bool taken = status >= 200 && status <= 299;
  hub.log(taken ? "tour-stage" : "tour-report-failed",
          pv::Json::object().set("tour", sent["tour"]).set("stage", sent["result"]["stage"]));
  if (mayWorkLater(status)) return false;
  pv::Json left = pv::Json::array();
  for (const pv::Json& waiting : unsent(hub).items())
    if (waiting.dump() != sent.dump()) left.push(waiting);
  keepUnsent(hub, left);
  return taken;
}

// Waits until it is known who is signed in.
void sendResults(SocialHub& hub) {
  SocialTours& state = hub.state.tours;
  if (!state.sendWanted || state.sending || hub.state.myId.empty() || !hub.reachable()) return;
  state.sendWanted = false;
  std::vector<std::string> mine;  // as text: the worker shares no document with this thread
  for (const pv::Json& waiting : unsent(hub).items())
    if (isMine(hub, waiting)) mine.push_back(waiting.dump());
  if (mine.empty()) return;
  state.sending = true;
  hub.post([&hub, mine, token = hub.session()](SocialClient& client) {
    std::vector<int> answers;
    for (const std::string& text : mine) {
      const pv::Json sent = pv::Json::parse(text);
      const std::string path = idPath("/tours/", pv::jsonStringOr(sent["tour"], ""), "/result");
      answers.push_back(client.requestJson("POST", path, sent["result"], token).status);
    }
    return [&hub, mine, answers](Ui&) {
      hub.state.tours.sending = false;
      bool news = false;
      for (std::size_t i = 0; i < mine.size(); ++i)
        news |= resultSent(hub, pv::Json::parse(mine[i]), answers[i]);
      if (!news) return;
      hub.refresh({SocialList::Tours});
      if (!hub.state.tours.openId.empty()) fetchTour(hub, hub.state.tours.openId);
    };
  });
}

// --- the list ---

void applyTours(SocialHub& hub, const SocialResult& tours, const SocialResult& roads) {
  SocialTours& state = hub.state.tours;
  if (roads.ok()) state.roads = pv::social::readTourRoads(roads.body);
  if (tours.status == 404) {  // a service without tours
    state.fetch.error.clear();
    state.list.clear();
  }
  if (!tours.ok()) return;
  state.list.clear();
  for (const pv::Json& tour : tours.body["tours"].items())
    state.list.push_back(pv::social::readSocialTour(tour));
}

void forget(SocialHub& hub) {
  SocialTours& state = hub.state.tours;
  state.list.clear();
  state.roads.clear();
  state.openId.clear();
  state.open = {};
  ++state.fetch.generation;  // answers on their way belong to who left
  ++state.openFetch.generation;
  state.fetch.loaded = true;
  state.fetch.loading = false;
}

void fetchTours(SocialHub& hub) {
  const std::string token = hub.session();
  if (token.empty()) return forget(hub);
  hub.state.tours.sendWanted = true;
  SocialFetch& list = hub.state.tours.fetch;
  const std::uint32_t generation = hub.beginFetch(list);
  hub.post([&hub, &list, generation, token](SocialClient& client) {
    const SocialResult tours = client.requestJson("GET", "/tours", {}, token);
    const SocialResult roads = client.requestJson("GET", "/tours/roads", {}, token);
    return [&hub, &list, generation, tours, roads](Ui&) {
      if (list.generation != generation) return;
      SocialHub::takeAnswer(list, generation, tours);
      applyTours(hub, tours, roads);
    };
  });
}

// --- the tour on show ---

void readProfile(SocialHub& hub) {
  SocialTours& state = hub.state.tours;
  const auto index = static_cast<std::size_t>(state.shownStage);
  if (state.shownStage < 0 || index >= state.open.tour.stages.size() || !hub.host.tourSummary) return;
  const TourStage& stage = state.open.tour.stages[index];
  StageProfileView& shown = state.profile;
  if (shown.world == stage.world && shown.timeTrial == stage.timeTrial) return;
  const std::optional<pv::tours::Summary> road = hub.host.tourSummary(stage.world);
  if (!road || !(road->totalDistance > 0)) return;
  shown = {
      .world = stage.world,
      .timeTrial = stage.timeTrial,
      .distanceM = road->totalDistance,
      .gainM = road->elevationGain,
      .plan = planStage(*road, stage.timeTrial ? pv::tours::Raced::TimeTrial : pv::tours::Raced::Together)};
  constexpr std::size_t mostHeights = 400;
  const std::size_t count = std::clamp(road->ele.size(), std::size_t{2}, mostHeights);
  for (std::size_t i = 0; i < count; ++i) {
    const double at = static_cast<double>(i) * road->totalDistance / static_cast<double>(count - 1);
    shown.elevations.push_back(static_cast<float>(elevationAt(*road, at)));
  }
  for (const pv::tours::Climb& climb : road->climbs)
    if ((climb.category == "HC" || climb.category.starts_with("Cat ")) && climb.summitDistance > 0 &&
        climb.summitDistance <= road->totalDistance)
      shown.climbs.push_back(climb);
  std::ranges::stable_sort(shown.climbs, {}, &pv::tours::Climb::summitDistance);
}

// The catalogue may learn of a road after the tour has come.
void step(SocialHub& hub) {
  SocialTours& state = hub.state.tours;
  for (SocialTour& tour : state.list) completeStages(hub, tour.stages);
  completeStages(hub, state.open.tour.stages);
  completeStages(hub, state.made.stages);
  readProfile(hub);
  sendResults(hub);
}

}  // namespace

void completeStages(const SocialHub& hub, std::vector<TourStage>& stages) {
  for (TourStage& stage : stages) {
    if (!stage.sizeKnown && hub.host.measureStage) stage.sizeKnown = hub.host.measureStage(stage);
    if (!stage.title.empty()) continue;
    for (const TourRoad& road : hub.state.tours.roads)
      if (road.world == stage.world) stage.title = road.title;
    if (stage.title.empty() && hub.host.worldName) stage.title = hub.host.worldName(stage.world);
  }
}

void applyTour(SocialHub& hub, const pv::Json& answer) {
  SocialTours& state = hub.state.tours;
  state.open = pv::social::readTourView(answer);
  state.resultsKnown = true;
  if (!state.open.results.empty()) state.category = state.open.results.front().category;
  std::vector<pv::tours::StageResult> stages;
  state.riderNames = {{pv::tours::riderId, "You"}};
  for (const pv::social::TourResult& result : state.open.results) {
    if (!result.field) continue;
    stages.push_back(*result.field);
    for (const pv::tours::StageRider& rider : result.field->riders)
      if (!state.riderNames.contains(rider.id))
        state.riderNames[rider.id] =
            hub.host.simulatedRiderName ? hub.host.simulatedRiderName(rider.id) : rider.id;
  }
  state.standings = computeStandings(stages);
}

void fetchTour(SocialHub& hub, const std::string& id) {
  SocialTours& state = hub.state.tours;
  hub.fetch(state.openFetch, idPath("/tours/", id), [&hub, id](const SocialResult& result) {
    if (id == hub.state.tours.openId) applyTour(hub, result.body);
  });
}

void showTour(SocialHub& hub, const std::string& id) {
  SocialTours& state = hub.state.tours;
  state.openId = id;
  state.open = {};
  for (const SocialTour& tour : state.list)
    if (tour.id == id) state.open.tour = tour;
  state.resultsKnown = false;
  state.standings = {};
  state.riderNames.clear();
  state.board = 0;
  state.showRiders = false;
  state.shownStage = -1;
  state.profile = {};
  fetchTour(hub, id);
}

void reportTourStage(SocialHub& hub, const pv::social::StageReport& report) {
  pv::Json waiting = pv::Json::array();
  for (const pv::Json& other : unsent(hub).items()) waiting.push(other);
  waiting.push(pv::Json::object()
                   .set("tour", report.tourId)
                   .set("rider", hub.state.myId)
                   .set("result", pv::social::writeStageReport(report)));
  keepUnsent(hub, waiting);
  hub.refresh({SocialList::Tours});
}

SocialArea tourArea() {
  return {.list = SocialList::Tours, .fetch = fetchTours, .forget = forget, .step = step, .act = tourAction};
}

}  // namespace pvw
