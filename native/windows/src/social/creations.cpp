// What the rider has made, as the Studio lists it: groups, worlds, and what is shared.
#include <algorithm>
#include <iterator>
#include <map>

#include "pv/base/file.h"
#include "pv/base/number.h"
#include "pv/route/route_document.h"
#include "pv/social/rider_text.h"
#include "pv/world/world_id.h"
#include "rider/rider.h"
#include "roads/known_roads.h"
#include "roads/your_roads.h"
#include "social/sharing.h"
#include "social/social_area.h"
#include "toolbox/rider_file.h"

namespace pvw {
namespace {

using pv::social::longestTitle;
using pv::social::riderText;

std::string text(const pv::Json& object, const char* key) {
  return pv::jsonStringOr(object[key], "");
}

bool manages(const pv::social::GroupSummary& group) {
  return group.admin || group.role == "owner" || group.role == "admin";
}

// Groups come with another answer, and stand first.
void followGroups(SocialHub& hub) {
  std::vector<CreationRow>& rows = hub.state.creations.rows;
  const auto isGroup = [](const CreationRow& row) { return !row.groupId.empty(); };
  const auto& groups = hub.state.myGroups;
  if (hub.state.sampleData || std::ranges::count_if(rows, isGroup) == std::ranges::count_if(groups, manages))
    return;
  std::erase_if(rows, isGroup);
  std::vector<CreationRow> own;
  for (const pv::social::GroupSummary& group : groups) {
    if (!manages(group)) continue;
    std::string audience = group.isPrivate ? "By invitation" : "Open to everyone";
    if (group.members > 0)
      audience += " · " + std::to_string(group.members) + (group.members == 1 ? " rider" : " riders");
    own.push_back({.title = group.name,
                   .kind = "Group",
                   .audience = audience,
                   .groupId = group.id,
                   .worldId = {},
                   .roadId = {}});
  }
  rows.insert(rows.begin(), std::make_move_iterator(own.begin()), std::make_move_iterator(own.end()));
}

// worlds: the rider's own and the edited ones. shared: roads, workouts and plans.
std::vector<CreationRow> readCreations(const SocialHub& hub, const pv::Json& worlds, const pv::Json& shared) {
  std::vector<CreationRow> rows;
  std::map<std::string, std::int32_t> placed;  // objects by world
  const pv::Json edits = worlds["edits"], made = worlds["made"], items = shared["creations"];
  for (const pv::Json& edit : edits.items())
    placed[text(edit, "world")] = pv::toInt32(edit["objects"].asNumber().value_or(0));
  const auto add = [&](const std::string& world, std::string title, std::string audience, std::string road) {
    if (placed[world] > 0) audience += " · " + std::to_string(placed[world]) + " placed";
    rows.push_back({.title = std::move(title),
                    .kind = "World",
                    .audience = std::move(audience),
                    .groupId = {},
                    .worldId = world,
                    .isWorld = true,
                    .roadId = std::move(road)});
  };
  for (const pv::Json& world : made.items()) {
    const std::string id = text(world, "id"), road = text(world, "road");
    // The service may not have heard of the road's new name.
    const RouteEntry* here = hub.roads.at(hub.roads.find(road));
    if (pv::isWorldId(id))
      add(id, here ? here->name : riderText(world["title"], longestTitle, "My world"), "Built from your road",
          road);
  }
  if (worlds["me"]["staff"].asBool().value_or(false)) {
    for (const auto& [world, count] : std::map(placed)) {
      const std::string name = hub.knownRoads.titleOf(world, "");
      if (count > 0 && !pv::isBuiltWorldId(world)) add(world, name.empty() ? world : name, "Official", "");
    }
  }
  for (const pv::Json& item : items.items()) {
    const std::string kind = text(item, "kind");
    const std::string with = groupsWith(item);
    rows.push_back({.title = text(item, "title"),
                    .kind = kind == "route"     ? "Road"
                            : kind == "program" ? "Program"
                                                : "Workout",
                    .audience = with.empty() ? "Private" : "Shared with " + with,
                    .groupId = {},
                    .worldId = {},
                    .roadId = {}});
  }
  return rows;
}

std::vector<BuiltRoad> readRoads(const pv::Json& worlds) {
  std::vector<BuiltRoad> roads;
  for (const pv::Json& road : worlds["roads"].items()) {
    BuiltRoad built = {.id = text(road, "id"),
                       .title = riderText(road["title"], longestTitle, "My road"),
                       .distanceM = pv::finiteNumberOr0(road["distanceM"]),
                       .ascentM = pv::finiteNumberOr0(road["ascentM"]),
                       .parts = {}};
    for (const pv::Json& part : road["stages"].items())
      if (const std::string id = pv::jsonStringOr(part, ""); pv::isWorldId(id)) built.parts.push_back(id);
    if (pv::isWorldId(built.id) && pv::isBuiltWorldId(built.id) && !built.parts.empty())
      roads.push_back(std::move(built));
  }
  return roads;
}

// What the service said last is kept: worlds that are on this PC can be ridden while it doesn't answer.
std::string keptFile(const SocialHub& hub) {
  return pv::joinPath(hub.dataFolder(), "built-worlds.json");
}

pv::Json keptWorlds(const SocialHub& hub) {
  if (hub.dataFolder().empty()) return {};
  const pv::Json kept = readRiderFileAt(keptFile(hub));
  return text(kept, "rider") == hub.rider.id() ? kept["worlds"] : pv::Json();
}

void keepWorlds(const SocialHub& hub, const pv::Json& worlds) {
  if (hub.dataFolder().empty() || keptWorlds(hub).dump() == worlds.dump()) return;
  keepRiderFileAt(keptFile(hub),
                  pv::Json::object().set("rider", hub.rider.id()).set("worlds", worlds).dump());
}

void show(SocialHub& hub, const pv::Json& worlds, const pv::Json& shared) {
  hub.state.creations.rows = readCreations(hub, worlds, shared);
  hub.state.built.roads = readRoads(worlds);
}

void forget(SocialHub& hub) {
  hub.state.creations.rows.clear();
  hub.state.built.roads.clear();
  hub.state.creations.fetch.loaded = false;
}

void fetchCreations(SocialHub& hub) {
  SocialFetch& list = hub.state.creations.fetch;
  const std::string session = hub.session();
  if (session.empty()) {
    hub.beginFetch(list);  // an answer that is under way belongs to somebody else
    list.loading = false;
    return forget(hub);
  }
  if (!list.loaded) show(hub, keptWorlds(hub), {});
  hub.postBehind(
      [&hub, &list, session, generation = hub.beginFetch(list)](SocialClient& client) -> SocialContinuation {
        const SocialResult worlds = client.requestJson("GET", "/studio/worlds", {}, session);
        const SocialResult shared = client.requestJson("GET", "/creations", {}, session);
        return [&hub, &list, generation, worlds, shared](Ui&) {
          // One of the two is worth showing.
          if (!SocialHub::takeAnswer(list, generation, worlds.ok() ? worlds : shared)) return;
          if (worlds.ok()) keepWorlds(hub, worlds.body);
          show(hub, worlds.ok() ? worlds.body : keptWorlds(hub), shared.ok() ? shared.body : pv::Json());
        };
      });
}

}  // namespace

SocialArea creationArea() {
  return {.list = SocialList::Creations, .fetch = fetchCreations, .forget = forget, .step = followGroups};
}

}  // namespace pvw
