/*
 * Builds an invented journey round six mountain towns, gives it some ridden progress and brings it
 * up for four pictures. The static town table feeds sampleJourney, whose collection then goes
 * through the app's world list and its journey service. That order matters: the stages' worlds are
 * listed before spans are recorded on them, and the pages are opened last, when there is progress
 * to show. The four screens share one set-up function, which tells them apart by the name in the
 * options.
 */
#include <algorithm>

#include "program/app.h"
#include "program/captures/capture_run.h"
#include "program/captures/screens.h"
#include "program/events/home_actions.h"
#include "pv/base/text.h"
#include "ui/ui_numbers.h"
#include "worlds/world_page.h"

// A journey of six stages whose rider is in the third.
namespace pvw {
namespace {

using pv::collections::Collection;
using pv::collections::Stage;

constexpr const char* note = "SAMPLE progress";

struct Town {
  const char* name;
  double lat, lon;
  double distanceM, ascentM;  // to the next
};
// The rows are in riding order, and the modulo in stageId and sampleJourney joins the last town to
// the first. The distances add up to 167000 m and the ascents to 2940 m, the totals that
// sampleJourney writes out, so a changed row needs a changed total there.
constexpr Town towns[] = {
    {"Dahlonega", 34.533, -83.985, 42300, 884},   {"Neels Gap", 34.735, -83.918, 33400, 570},
    {"Unicoi Gap", 34.802, -83.743, 28000, 685},  {"Hogpen Gap", 34.726, -83.839, 22100, 460},
    {"Wolfpen Gap", 34.763, -83.952, 15900, 215}, {"Woody Gap", 34.678, -84.000, 25300, 126}};
constexpr std::size_t count = std::size(towns);

// The id is made from the two towns of the stage, so neighbours can name each other before both
// exist. Index 0 gives "dahlonega-neels-gap", and index 5 wraps round to "woody-gap-dahlonega".
std::string stageId(std::size_t index) {
  std::string id = pv::toLower(std::string(towns[index].name) + "-" + towns[(index + 1) % count].name);
  std::ranges::replace(id, ' ', '-');
  return id;
}

pv::collections::StagePoint pointAt(const Town& town) {
  pv::collections::StagePoint point;
  point.name = town.name;
  point.lat = town.lat;
  point.lon = town.lon;
  return point;
}

// A loop links its last stage to its first. The planned variant is open at both ends and has no
// worlds for its last two stages.
Collection sampleJourney(bool planned) {
  Collection journey;
  journey.id = "six-gap-century";
  journey.title = "Six Gap Century";
  journey.location = "Georgia · North Georgia mountains";
  journey.blurb = "Six gaps of the southern mountains, from the old gold town and back to it.";
  journey.kind = planned ? "expedition" : "loop";
  journey.distanceM = 167000;
  journey.ascentM = 2940;
  if (planned) journey.title += " (SAMPLE: stages 5 and 6 planned)";
  for (std::size_t i = 0; i < count; ++i) {
    const Town &from = towns[i], &to = towns[(i + 1) % count];
    Stage& stage = journey.stages.emplace_back();
    stage.id = stageId(i);
    stage.title = pv::formatString("Six Gap %zu: %s to %s", i + 1, from.name, to.name);
    // In the planned variant the indices 0 to 3 are built. Stages 5 and 6 keep an empty world,
    // which listWorlds takes as the sign to skip them.
    const bool built = !planned || i < 4;
    stage.state = built ? "published" : "planned";
    if (built) stage.world = "six-gap-" + std::to_string(i + 1);
    stage.distanceM = from.distanceM;
    stage.ascentM = from.ascentM;
    stage.start = pointAt(from);
    stage.end = pointAt(to);
    // Adding count before taking 1 keeps the unsigned index from wrapping below zero: for stage 0
    // it is (0 + 6 - 1) % 6 = 5, the last stage.
    if (i > 0 || !planned) stage.prev = stageId((i + count - 1) % count);
    if (i + 1 < count || !planned) stage.next = stageId((i + 1) % count);
  }
  journey.stages.back().end.gapM = 1060;
  return journey;
}

// The stages' worlds need not be here: they look like those that are.
void listWorlds(pv::WorldList& worlds, const Collection& journey) {
  // A copy, because the loop appends to the same vector: the models are then only worlds that were
  // there before, and growth can't invalidate them.
  const std::vector<pv::WorldEntry> known = worlds.worlds;
  for (const Stage& stage : journey.stages) {
    if (stage.world.empty() || worlds.find(stage.world)) continue;
    // The models are taken in turn. With three known worlds the first added entry copies known[3 %
    // 3], the second known[4 % 3]. An empty list gets a default entry, which also avoids a modulo
    // by zero.
    pv::WorldEntry world = known.empty() ? pv::WorldEntry{} : known[worlds.worlds.size() % known.size()];
    world.id = stage.world;
    world.title = stage.title;
    world.location = journey.location;
    world.distanceM = stage.distanceM;
    world.ascentM = stage.ascentM;
    worlds.worlds.push_back(std::move(world));
  }
}

// Records two whole stages and 46 % of the third, which is 12880 of its 28000 m. Needs at least
// three stages with worlds, which both variants have.
void rideAWay(CollectionsService& service, const pv::WorldList& worlds, const Collection& journey) {
  // The times are in milliseconds, a day being 86400000, and put the three rides on successive
  // days. The speed is in metres per second, so the first stage's 42300 m take about 5716 s.
  constexpr double firstRide = 1765700000000, day = 86400000, speed = 7.4;
  for (std::size_t i = 0; i < 3; ++i) {
    const Stage& stage = journey.stages[i];
    const bool whole = i < 2;
    service.recordSpan(worlds, stage.world,
                       {.stage = stage.id,
                        .fromM = 0,
                        .toM = whole ? stage.distanceM : 0.46 * stage.distanceM,
                        .timeS = whole ? std::optional(stage.distanceM / speed) : std::nullopt,
                        .at = firstRide + static_cast<double>(i) * day,
                        .rideKey = "sample-" + std::to_string(i)});
  }
}

bool showJourney(CaptureRun& run, App& app) {
  goToFrontPage(app);
  run.settle(2);
  const std::string& name = app.options.captureScreen;
  const Collection journey = sampleJourney(name == "collection-planned");
  CollectionsService& service = app.journeys.service;
  listWorlds(app.worlds.list, journey);
  service.installCollections({journey});
  service.takePending();
  rideAWay(service, app.worlds.list, journey);
  service.view.note = note;
  run.settle(1);
  if (name == "explore-collections") app.ui.open(Page::Journey, journey.id);
  if (name == "collection-stage") {
    app.ui.open(Page::Journey, journey.id);
    // The id has to match the one sampleJourney makes for index 3, the stage after the one in
    // progress. The world page is opened after the journey's page.
    openWorldPage(app.worlds, app.ui, "six-gap-4");
  }
  return true;
}

}  // namespace

// These names are compared with in showJourney, so a renamed entry must be renamed there too.
// "collection" and "collection-planned" open nothing more and stay on the front page.
std::vector<ScreenCapture> journeyCaptures() {
  return {{.name = "collection", .sampleData = true, .setUp = showJourney},
          {.name = "collection-planned", .sampleData = true, .setUp = showJourney},
          {.name = "explore-collections", .sampleData = true, .setUp = showJourney},
          {.name = "collection-stage", .sampleData = true, .setUp = showJourney}};
}

}  // namespace pvw
