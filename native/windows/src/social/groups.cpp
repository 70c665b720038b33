// The rider's groups and those to discover; joining, leaving, making them.
#include <algorithm>
#include <map>

#include "social/apply_groups.h"
#include "social/open_group.h"
#include "social/social_area.h"
#include "ui/navigation.h"
#include "ui/ui_numbers.h"

namespace pvw {
namespace {

using pv::social::GroupSummary;

using RideLines = std::map<std::string, std::string>;  // by the group's id

// Each costs a request: those that are left out keep what was known.
RideLines nextRides(const SocialHub& hub, SocialClient& client, const pv::Json& mine,
                    const std::string& token) {
  constexpr std::size_t mostRequests = 6;
  RideLines lines;
  for (std::size_t i = 0; i < std::min(mine.size(), mostRequests); ++i) {
    const std::string id = pv::jsonStringOr(mine.at(i)["id"], "");
    if (id.empty()) continue;
    if (hub.someoneWaits()) break;
    const SocialResult group = client.requestJson("GET", idPath("/groups/", id), {}, token);
    if (group.reply == Reply::silent) break;
    if (group.ok()) lines[id] = pv::social::nextRideLines(withoutPastRides(group));
  }
  return lines;
}

std::vector<GroupSummary> readGroups(const pv::Json& list) {
  constexpr std::size_t mostGroups = 500;
  std::vector<GroupSummary> groups;
  for (std::size_t i = 0; i < std::min(list.size(), mostGroups); ++i)
    groups.push_back(pv::social::parseGroupSummary(list.at(i)));
  return groups;
}

const GroupSummary* foundersIn(const std::vector<GroupSummary>& groups) {
  const auto found = std::ranges::find(groups, "founders", &GroupSummary::slug);
  return found == groups.end() ? nullptr : &*found;
}

}  // namespace

void applyGroups(SocialHub& hub, const pv::Json& answer,
                 const std::map<std::string, std::string>& rideLines) {
  SocialState& state = hub.state;
  state.myId = pv::jsonStringOr(answer["me"]["id"], "");
  state.standing = pv::social::readStanding(answer["me"]["standing"]);
  // The page of a group may have been read before it was known who he is.
  for (pv::social::GroupMember& member : state.open.members)
    member.you = !member.id.empty() && member.id == state.myId;
  RideLines lines = rideLines;
  for (const GroupSummary& group : state.myGroups) lines.emplace(group.id, group.nextRide);
  state.myGroups = readGroups(answer["mine"]);
  state.discoverGroups = readGroups(answer["discover"]);
  for (GroupSummary& group : state.myGroups)
    if (const auto line = lines.find(group.id); line != lines.end()) group.nextRide = line->second;

  const GroupSummary* joined = foundersIn(state.myGroups);
  const GroupSummary* founders = joined ? joined : foundersIn(state.discoverGroups);
  state.foundersGroupId = founders ? founders->id : "";
  state.showFoundersCard = state.available && !joined && !hub.foundersHidden();
}

namespace {

void fetchGroups(SocialHub& hub) {
  SocialFetch& list = hub.state.groupsFetch;
  const std::uint32_t generation = hub.beginFetch(list);
  hub.postBehind([&hub, &list, generation, token = hub.session()](SocialClient& client) {
    const SocialResult result = client.requestJson("GET", "/groups", {}, token);
    const RideLines lines = result.ok() ? nextRides(hub, client, result.body["mine"], token) : RideLines();
    return [&hub, &list, generation, result, lines](Ui&) {
      if (SocialHub::takeAnswer(list, generation, result)) applyGroups(hub, result.body, lines);
    };
  });
}

void forget(SocialHub& hub) {
  hub.state.standing = {};
  hub.state.myGroups.clear();
  hub.state.scheduleGroups.clear();
  hub.state.open = {};
  hub.state.inviteLink.clear();
}

void showGroups(Ui& ui) {
  if (mayLeavePage(ui)) go(ui, Page::Groups, Way::Tab);
}

// After a group was made or joined.
void showNewGroup(SocialHub& hub, Ui& ui, const SocialResult& result) {
  if (!result.ok()) return;
  const std::string id = pv::jsonStringOr(result.body["group"]["id"], "");
  hub.refreshLists();
  if (id.empty()) return;
  if (mayLeavePage(ui)) ui.open(Page::Group, id);
  openGroup(hub, id);
}

void join(SocialHub& hub, const UiAction& action) {
  hub.send("Join group", "POST", idPath("/groups/", action.text, "/join"), {},
           [&hub](Ui&, const SocialResult& result) {
             if (!result.ok()) return;
             hub.refreshLists();
             hub.refresh({SocialList::Group});  // the rider may look at another one by now
           });
}

void leave(SocialHub& hub, const UiAction& action) {
  hub.send("Leave group", "POST", idPath("/groups/", action.text, "/leave"), {},
           [&hub](Ui& ui, const SocialResult& result) {
             if (!result.ok()) return;
             showGroups(ui);
             hub.refreshLists();
           });
}

void remove(SocialHub& hub, const UiAction& action) {
  const std::string id = action.text.empty() ? currentGroupId(hub.state) : action.text;
  hub.send("Delete group", "DELETE", idPath("/groups/", id), {}, [&hub](Ui& ui, const SocialResult& result) {
    if (!result.ok()) return;
    showGroups(ui);
    hub.state.openGroupId.clear();
    hub.state.open = {};
    hub.refreshLists();
  });
}

void create(SocialHub& hub, const UiAction& action) {
  const pv::Json body = pv::Json::object()
                            .set("name", action.text)
                            .set("about", action.text2)
                            .set("visibility", action.index == 1 ? "public" : "private");
  hub.send("Create group", "POST", "/groups", body,
           [&hub](Ui& ui, const SocialResult& result) { showNewGroup(hub, ui, result); });
}

void acceptInvitation(SocialHub& hub, const UiAction& action) {
  hub.send("Accept invitation", "POST", "/invites/accept", pv::Json::object().set("token", action.text),
           [&hub](Ui& ui, const SocialResult& result) { showNewGroup(hub, ui, result); });
}

void hideFoundersCard(SocialHub& hub, const UiAction&) {
  hub.hideFoundersCard();
  hub.tapped("Founders: not now");
}

std::vector<SocialClick> clicks() {
  return {
      {Action::JoinGroup, "", join},     {Action::LeaveGroup, "", leave},
      {Action::CreateGroup, "", create}, {Action::AcceptInvitation, "", acceptInvitation},
      {Action::DeleteGroup, "", remove}, {Action::FoundersCard, "", hideFoundersCard},
  };
}

}  // namespace

SocialArea groupArea() {
  return {.list = SocialList::Groups, .fetch = fetchGroups, .forget = forget, .clicks = clicks()};
}

}  // namespace pvw
