#include "worlds/own_worlds.h"

#include <algorithm>
#include <set>

#include "pv/world/cache.h"
#include "pv/world/world_documents.h"
#include "worlds/world_pictures.h"
#include "worlds/worlds.h"

namespace pvw {
namespace {

using Tail = std::vector<pv::WorldEntry>::iterator;

std::vector<OwnWorldEntry> collect(const Worlds& worlds, Tail tail,
                                   const std::vector<OwnWorldSource>& sources) {
  std::vector<OwnWorldEntry> entries;
  std::set<std::string> known;
  for (const OwnWorldSource& source : sources)
    for (OwnWorldEntry& entry : source()) {
      const bool listed =
          std::any_of(worlds.list.worlds.begin(), std::vector<pv::WorldEntry>::const_iterator(tail),
                      [&](const pv::WorldEntry& world) { return world.id == entry.id; });
      if (!listed && pv::isWorldId(entry.id) && !worlds.deleted.contains(entry.id) &&
          known.insert(entry.id).second)
        entries.push_back(std::move(entry));
    }
  return entries;
}

pv::WorldEntry makeEntry(Worlds& worlds, const OwnWorldEntry& own,
                         const std::vector<pv::WorldEntry>& before) {
  pv::WorldEntry entry;
  entry.id = own.id;
  entry.title = own.title;
  entry.location = own.subtitle;
  entry.distanceM = own.distanceM;
  entry.ascentM = own.ascentM;
  entry.virtualWorld = true;
  entry.owner = own.owner;
  entry.part = own.part;
  if (const auto old = std::ranges::find(before, own.id, &pv::WorldEntry::id); old != before.end()) {
    entry.smallPicture = old->smallPicture;
    entry.largePicture = old->largePicture;
    entry.cached = old->cached;
    if (entry.distanceM <= 0) entry.distanceM = old->distanceM, entry.ascentM = old->ascentM;
  }
  if (const RouteProfile* profile = worlds.profile(own.id); profile && entry.distanceM <= 0)
    entry.distanceM = profile->totalDistance, entry.ascentM = profile->elevationGain;
  entry.resumeM = pv::savedRideDistance(worlds.rideProgress, own.id);

  if (!own.packages.empty()) worlds.list.stages[own.id] = own.packages;
  const std::string picture =
      pv::worldPath(own.packages.empty() ? own.id : own.packages.front(), "heightfield.jpg");
  worlds.list.pictures[own.id] = {picture, picture};
  return entry;
}

}  // namespace

bool refreshOwnWorlds(Worlds& worlds, const std::vector<OwnWorldSource>& sources) {
  std::vector<pv::WorldEntry>& all = worlds.list.worlds;
  const Tail tail = std::ranges::find(all, true, &pv::WorldEntry::virtualWorld);
  const std::vector<OwnWorldEntry> entries = collect(worlds, tail, sources);
  const auto same = [](const pv::WorldEntry& world, const OwnWorldEntry& entry) {
    return world.id == entry.id && world.title == entry.title && world.owner == entry.owner;
  };
  if (std::equal(tail, all.end(), entries.begin(), entries.end(), same)) return false;

  const std::vector<pv::WorldEntry> before(tail, all.end());
  all.erase(tail, all.end());
  for (const OwnWorldEntry& own : entries) {
    all.push_back(makeEntry(worlds, own, before));
    if (own.part) continue;
    requestWorldPicture(worlds, all.back(), PictureSize::small);
    requestWorldManifest(worlds, own.id);
    if (own.distanceM <= 0 || !own.packages.empty()) requestWorldRoute(worlds, all.back());
  }
  return true;
}

std::string packageTitle(const Worlds& worlds, const std::string& packageId, const std::string& fallback) {
  const auto titleOf = [&](const std::string& id) {
    const std::int32_t index = worlds.list.indexOf(id);
    return index < 0 ? std::string() : worlds.list.worlds[static_cast<std::size_t>(index)].title;
  };
  if (std::string title = titleOf(packageId); !title.empty()) return title;
  for (const auto& [id, packages] : worlds.list.stages) {
    const auto place = std::ranges::find(packages, packageId);
    if (place == packages.end()) continue;
    const std::string title = worlds.list.indexOf(id) < 0 ? "Your road" : titleOf(id);
    return title + "  ·  part " + std::to_string(place - packages.begin() + 1) + " of " +
           std::to_string(packages.size());
  }
  return fallback.empty() ? packageId : fallback;
}

}  // namespace pvw
