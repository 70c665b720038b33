#include "social/open_group.h"

#include "platform/clock.h"
#include "pv/route/route_document.h"
#include "roads/known_roads.h"
#include "roads/your_roads.h"
#include "social/listed_worlds.h"
#include "social/social_area.h"
#include "ui/navigation.h"
#include "ui/ui_impl.h"
#include "ui/ui_numbers.h"
#include "worlds/worlds.h"

namespace pvw {

pv::Json withoutPastRides(const SocialResult& group) {
  const double now = platform::wallMs() + group.clockBehindMs;
  pv::Json rides = pv::Json::array();
  for (const pv::Json& ride : group.body["rides"].items()) {
    const double start = pv::finiteNumberOr0(ride["startsAt"]);  // 0: at any time
    if (start <= 0 || pv::social::mayStillJoin(start, now) || pv::finiteNumberOr0(ride["riding"]) > 0)
      rides.push(ride);
  }
  return pv::Json(group.body).set("rides", std::move(rides));
}

void openGroup(SocialHub& hub, const std::string& idOrSlug) {
  SocialState& state = hub.state;
  if (idOrSlug.empty()) return;
  if (state.openGroupId != idOrSlug) {
    state.openGroupId = idOrSlug;
    state.open = {};
    state.inviteLink.clear();
    state.message.clear();
    state.groupFetch.error.clear();
  }
  hub.fetch(state.groupFetch, idPath("/groups/", idOrSlug), [&state](const SocialResult& result) {
    state.open = pv::social::readGroupView(withoutPastRides(result), state.myId);
  });
}

const std::string& currentGroupId(const SocialState& state) {
  return state.open.group.id.empty() ? state.openGroupId : state.open.group.id;
}

bool mayLeavePage(const Ui& ui) {
  const bool here = ui.page == Page::Groups || ui.page == Page::Group || ui.page == Page::Events;
  return topSheetOf(ui).ofCommunity || (here && ui.mayInterrupt());
}

namespace {

void reloadOpenGroup(SocialHub& hub) {
  openGroup(hub, std::string(currentGroupId(hub.state)));
}

// The catalogue may learn of a world after the answer came, and pictures take their time.
void showWorlds(SocialHub& hub) {
  if (hub.state.groupFetch.closed) hub.state.open = {};  // whoever was removed sees its riders no longer
  for (pv::social::GroupRide& ride : hub.state.open.rides) {
    if (ride.inCatalogue || (!hub.worlds.list.find(ride.world) && hub.roads.find(ride.world) < 0)) continue;
    ride.inCatalogue = true;
    ride.sharedId.clear();
    ride.worldName = hub.knownRoads.titleOf(ride.world, "");
  }
  for (pv::social::CollectionItem& item : hub.state.open.worlds) {
    if (!item.inCatalogue && hub.worlds.list.find(item.world)) {
      item.inCatalogue = true;
      item.name = hub.knownRoads.titleOf(item.world, "");
    }
    if (!item.inCatalogue) continue;
    item.subtitle = worldLine(hub, item.world);  // the rider may switch units
    if (item.picture < 0) item.picture = worldPicture(hub, item.world);
  }
}

// --- actions on the open group ---

void open(SocialHub& hub, const UiAction& action) {
  hub.state.inviteLink.clear();  // Manage is closed: the next invitation gets a link of its own
  openGroup(hub, action.text.empty() ? hub.state.openGroupId : action.text);
  hub.refresh({SocialList::Events, SocialList::Races});  // the page shows races, and events time its rides
  if (!action.text.empty()) hub.log("screen", pv::Json::object().set("community", action.text));
}

void post(SocialHub& hub, const UiAction& action) {
  const bool feedback = action.kind == Action::GroupFeedback;
  pv::Json body = pv::Json::object();
  if (feedback) body.set("kind", "feedback");
  body.set("text", action.text);
  const std::string group = currentGroupId(hub.state);
  hub.send(feedback ? "Send feedback" : "Post announcement", "POST", idPath("/groups/", group, "/posts"),
           body, [&hub, feedback](Ui&, const SocialResult& result) {
             if (!result.ok()) return;
             hub.state.message = feedback ? "Sent to the administrators." : "Posted.";
             reloadOpenGroup(hub);
           });
}

void makeInvitation(SocialHub& hub, const UiAction&) {
  constexpr int days = 7, riders = 25;  // as the dialog says
  const std::string group = currentGroupId(hub.state);
  hub.send("Create invitation", "POST", idPath("/groups/", group, "/invites"),
           pv::Json::object().set("days", days).set("maxUses", riders),
           [&hub, group](Ui&, const SocialResult& result) {
             if (!result.ok() || group != currentGroupId(hub.state)) return;
             hub.state.inviteLink = pv::jsonStringOr(result.body["link"], "").substr(0, 2000);
             if (!hub.state.inviteLink.empty()) hub.ui.impl->writeClipboard(hub.state.inviteLink);
           });
}

void changeMember(SocialHub& hub, const UiAction& action) {
  const std::string group = currentGroupId(hub.state);
  const std::string path = idPath("/groups/", group) + idPath("/members/", action.text);
  const bool role = action.kind == Action::GroupRole;
  hub.send(role ? "Change role" : "Remove member", role ? "PATCH" : "DELETE", path,
           role ? pv::Json::object().set("role", action.text2) : pv::Json(),
           [&hub](Ui&, const SocialResult& result) {
             if (result.ok()) reloadOpenGroup(hub);
           });
}

std::vector<SocialClick> clicks() {
  return {
      {Action::OpenGroup, "", open},         {Action::GroupPost, "", post},
      {Action::GroupFeedback, "", post},     {Action::Invitation, "", makeInvitation},
      {Action::GroupRole, "", changeMember}, {Action::RemoveMember, "", changeMember},
  };
}

}  // namespace

SocialArea openGroupArea() {
  return {.list = SocialList::Group, .fetch = reloadOpenGroup, .step = showWorlds, .clicks = clicks()};
}

}  // namespace pvw
