#include <algorithm>
#include <limits>

#include "home/front_page.h"
#include "platform/clock.h"
#include "program/app.h"
#include "program/events/links.h"
#include "pv/links/ride_link.h"
#include "pv/world/package_tiers.h"
#include "pv/world/world_documents.h"
#include "worlds/world_pictures.h"

namespace pvw {
namespace {

constexpr const char* noAnswer = "No connection: the ride opens when you are back online.";

// What the account's server knows about a world, or why it can't be ridden.
struct LinkedWorld {
  pv::WorldEntry card;
  std::string problem;
  bool answered = false;
};

LinkedWorld askForWorld(AccountClient& account, const std::string& id) {
  LinkedWorld found;
  AccountError error;
  const std::optional<pv::Json> manifest = account.getJson(pv::worldPath(id, "manifest.json"), error);
  found.answered = manifest || error.status != 0;
  if (!manifest || pv::jsonStringOr((*manifest)["id"], "") != id) {
    found.problem = found.answered
                        ? "This ride is not available. The link may be old, or the world was taken down."
                        : noAnswer;
    return found;
  }
  if (!pv::unmetRequirements((*manifest)["requires"], pv::supportedFeatures()).empty()) {
    found.problem = "This ride needs a newer version of Pelvantir. Update the app, then open the link again.";
    return found;
  }
  found.card.id = id;
  found.card.title = pv::jsonStringOr((*manifest)["name"], id);
  found.card.location = "Opened from a link";
  const pv::Json route = account.getJson(pv::worldPath(id, "route.json"), error).value_or(pv::Json());
  found.card.distanceM = route["totalDistance"].asNumber().value_or(0);
  found.card.ascentM = route["elevationGain"].asNumber().value_or(0);
  found.card.summitM = route["maxElevation"].asNumber().value_or(0);
  found.card.climb = pv::jsonStringOr(route["climbs"].at(0)["name"], "");
  return found;
}

// Behind the catalogue's worlds and before those of riders. New catalogues keep them.
void listWorld(Worlds& worlds, pv::WorldEntry card) {
  if (worlds.list.indexOf(card.id) >= 0) return;
  card.resumeM = pv::savedRideDistance(worlds.rideProgress, card.id);
  const std::string picture = pv::worldPath(card.id, "heightfield.jpg");
  worlds.list.pictures[card.id] = {picture, picture};
  worlds.list.linked.push_back(card);
  std::vector<pv::WorldEntry>& all = worlds.list.worlds;
  const auto place = all.insert(std::ranges::find(all, true, &pv::WorldEntry::virtualWorld), std::move(card));
  requestWorldManifest(worlds, place->id);
  requestWorldPicture(worlds, *place, PictureSize::small);
}

void takeLinkedWorld(App& app, const std::string& id, const LinkedWorld& found) {
  constexpr double patienceSeconds = 30;
  Links& links = app.links;
  if (found.problem.empty()) return listWorld(app.worlds, found.card);
  if (found.answered)
    links.lookedUp.erase(id);  // a new link asks again
  else
    links.lookedUp[id] = platform::nowSeconds() + patienceSeconds;
  if (!links.pending || links.pending->world != id) return;
  if (found.answered || !std::exchange(links.toldOffline, true)) app.ui.tell(found.problem);
  if (!found.answered) return;
  app.log.event("deep-link-missing", pv::Json::object().set("world", id));
  links.pending.reset();
  savePendingLink({});
  if (app.ui.topSheet() == Sheet::Welcome) app.ui.closeSheets();
}

}  // namespace

void lookUpLinkedWorld(App& app, const std::string& id) {
  double& nextTry = app.links.lookedUp[id];
  if (app.worlds.list.indexOf(id) >= 0 || platform::nowSeconds() < nextTry) return;
  nextTry = std::numeric_limits<double>::infinity();
  app.loader.postFirst([account = &app.rider.account(), id] { return askForWorld(*account, id); },
                       [&app, id](const std::optional<LinkedWorld>& found) {
                         takeLinkedWorld(app, id,
                                         found.value_or(LinkedWorld{.card = {}, .problem = noAnswer}));
                       });
}

void followPendingLink(App& app, double now) {
  constexpr double climbSeconds = 20;  // the road's climbs are known by then
  Links& links = app.links;
  if (!app.ui.mayInterrupt()) return;
  if (!pv::links::isPendingLinkFresh(links.pending->at, static_cast<double>(platform::nowMs()))) {
    links.pending.reset();
    return savePendingLink({});
  }
  const std::int32_t index = app.worlds.list.indexOf(links.pending->world);
  if (index < 0) return lookUpLinkedWorld(app, links.pending->world);

  const PendingLink link = *std::exchange(links.pending, std::nullopt);
  savePendingLink({});
  links.notNow = false;
  if (app.ui.page != Page::Home) app.ui.goHome();
  openWorldPage(app.worlds, app.ui, index);
  if (!link.climb.empty()) links.climbWish = {link.world, link.climb, now + climbSeconds};
  app.log.event("deep-link-landed",
                pv::Json::object().set("world", link.world).set("climb", link.climb).set("via", link.via));
  sendReferralOnce(app);  // who has just signed in was sent by a partner too
}

void startAtLinkedClimb(App& app, double now) {
  auto& wish = app.links.climbWish;
  if (wish.world.empty()) return;
  const KnownRoad road = app.knownRoads.road(wish.world, Urgency::next);
  if (road.answer == KnownRoad::Answer::comes || road.answer == KnownRoad::Answer::noNetwork) {
    if (now > wish.until) wish = {};
    return;
  }
  std::vector<std::pair<std::string, double>> climbs;
  if (road.profile)
    for (const pv::Climb& climb : road.profile->climbs) climbs.emplace_back(climb.name, climb.startDistance);
  const std::optional<double> start = pv::links::pickClimb(climbs, wish.climb);
  if (start && app.worlds.list.indexOf(wish.world) >= 0) {
    app.ui.setStartPoint(wish.world, *start);
    app.log.event("deep-link-climb", pv::Json::object().set("world", wish.world).set("start", *start));
  }
  wish = {};
}

}  // namespace pvw
