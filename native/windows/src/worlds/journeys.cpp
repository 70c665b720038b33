#include "worlds/journeys.h"

#include "platform/clock.h"
#include "toolbox/client_log.h"
#include "toolbox/jobs.h"
#include "worlds/store/store.h"
#include "worlds/world_pictures.h"
#include "worlds/worlds.h"

namespace pvw {
namespace {

// Answers without a request.
struct OnThisPc : pv::Files {
  explicit OnThisPc(const Store& from) : store(from) {}
  std::optional<std::string> fetch(const std::string& serverPath, bool) override {
    return store.localCopy(serverPath);
  }
  const Store& store;
};

}  // namespace

// The journey's own figures are a little off the length of the road that was built.
void Journeys::keep(const std::optional<RiddenStretch>& ridden) {
  if (!ridden || ridden->lengthM <= 0) return;
  const pv::collections::Place place = service.locateWorld(worlds_.list, ridden->world);
  if (!place) return;
  const double scale = place.stage->distanceM / ridden->lengthM;
  service.recordSpan(worlds_.list, ridden->world,
                     {.stage = {},
                      .fromM = ridden->fromM * scale,
                      .toM = ridden->toM * scale,
                      .timeS = ridden->timeS,
                      .at = platform::wallMs(),
                      .rideKey = ridden->key});
}

void Journeys::followCourses() {
  for (const std::string& id : service.updateCourses(worlds_.list)) {
    log_.event("course-from-manifest",
               pv::Json::object().set("course", id).set("stages", worlds_.list.stages[id].size()));
    forgetWorldRoute(worlds_, id);  // it is that of other stages
  }
}

void Journeys::fetch() {
  if (worlds_.store && worlds_.askOnce("collections")) {
    OnThisPc files(*worlds_.store);
    service.fetchCollections(files);  // a line that hangs may take a minute
    worlds_.loader->post([this, seconds = listPatience(worlds_)] {
      worlds_.store->newerWithin = seconds;
      service.fetchCollections(*worlds_.store);
      noteIfUnanswered(worlds_, "collections");
    });
  }
  service.takePending();
}

void Journeys::refresh(const std::vector<pv::Json>* savedRides, std::uint32_t revision) {
  followCourses();
  service.setHistory(savedRides, revision);
  service.rebuildViews(worlds_.list);
}

pv::collections::NextStep Journeys::after(const std::string& world) const {
  return service.afterStageFor(worlds_.list, world);
}

JourneyStage Journeys::placeOf(const std::string& world) const {
  const pv::collections::Place place = service.locateWorld(worlds_.list, world);
  return place ? JourneyStage{place.collection->id, place.stage->id, place.stage->distanceM} : JourneyStage();
}

}  // namespace pvw
