#include "social/listed_worlds.h"

#include "pv/base/format.h"
#include "pv/base/text.h"
#include "pv/world/world_id.h"
#include "rider/rider.h"
#include "roads/known_roads.h"
#include "social/social_hub.h"
#include "worlds/world_pictures.h"
#include "worlds/worlds.h"

namespace pvw {

std::string worldLine(const SocialHub& hub, const std::string& id) {
  const KnownRoads::Figures road = hub.knownRoads.figures(id);
  return pv::distanceText(road.lengthM, hub.rider.imperial(), 1) + "  ·  ↑ " +
         pv::heightText(road.ascentM, hub.rider.imperial());
}

std::int32_t worldPicture(SocialHub& hub, const std::string& id) {
  const pv::WorldEntry* world = hub.worlds.list.find(id);
  if (world && world->smallPicture < 0) requestWorldPicture(hub.worlds, *world, PictureSize::small);
  return world ? world->smallPicture : -1;
}

std::vector<SocialChoice> worldChoices(const SocialHub& hub) {
  std::vector<SocialChoice> choices;
  for (const pv::WorldEntry& world : hub.worlds.list.worlds)
    if (!world.virtualWorld && !world.part) choices.push_back({world.id, world.title});
  return choices;
}

std::vector<OwnWorldEntry> roadWorlds(const SocialState& state) {
  std::vector<OwnWorldEntry> worlds;
  for (const BuiltRoad& road : state.built.roads) {
    const OwnWorldEntry whole = {.id = road.id,
                                 .title = road.title,
                                 .subtitle = "Built from your road",
                                 .distanceM = road.distanceM,
                                 .ascentM = road.ascentM,
                                 .owner = "you",
                                 .packages = road.parts};
    worlds.push_back(whole);
    for (std::size_t i = 0; i < road.parts.size(); ++i)
      worlds.push_back(
          {.id = road.parts[i],
           .title = road.title + pv::formatString(" · part %zu of %zu", i + 1, road.parts.size()),
           .subtitle = whole.subtitle,
           .owner = "you",
           .part = true});
  }
  for (const CreationRow& made : state.creations.rows)
    if (made.isWorld && pv::isBuiltWorldId(made.worldId))
      worlds.push_back({.id = made.worldId, .title = made.title, .subtitle = made.audience, .owner = "you"});
  for (const pv::social::TourRoad& road : state.tours.roads)
    if (pv::isBuiltWorldId(road.world))
      worlds.push_back({.id = road.world,
                        .title = road.title,
                        .subtitle = road.mine ? "Built by you" : "Built by " + road.creatorName,
                        .owner = road.mine ? "you" : road.creatorName});
  return worlds;
}

}  // namespace pvw
