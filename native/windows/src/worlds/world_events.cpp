#include "worlds/world_events.h"

#include <utility>

#include "pv/base/text.h"
#include "ui/ui.h"
#include "worlds/own_worlds.h"
#include "worlds/world_files.h"
#include "worlds/world_pictures.h"
#include "worlds/worlds.h"

namespace pvw {
namespace {

template <typename Change>
void eachEntry(Worlds& worlds, const std::string& id, Change change) {
  for (pv::WorldEntry& entry : worlds.list.worlds)
    if (entry.id == id) change(entry);
}

std::string sizeText(double bytes) {
  return bytes >= 1e9 ? pv::formatString("%.1f GB", bytes / 1e9) : pv::formatString("%.0f MB", bytes / 1e6);
}

void applyPicture(Worlds& worlds, const WorldEvent& event, Ui* ui) {
  const pv::RgbaImage& picture = event.picture;
  std::int32_t number = -1;
  if (ui)
    number = event.texture ? ui->addBitmap(event.texture)
                           : ui->addBitmap(picture.pixels.data(), picture.width, picture.height);
  const bool small = event.kind == WorldEvent::Kind::smallPicture;
  eachEntry(worlds, event.worldId,
            [&](pv::WorldEntry& entry) { (small ? entry.smallPicture : entry.largePicture) = number; });
}

void applyRoute(Worlds& worlds, const WorldEvent& event) {
  const std::size_t stages = event.stageDocuments.size();
  RouteProfile& profile = worlds.profiles[event.worldId];
  RouteProfile asked = stages > 0 ? buildJoinedProfile(event.stageDocuments) : buildRouteProfile(event.document);
  if (asked.totalDistance <= 0 && profile.totalDistance > 0) return;  // it can't be had just now: what is known stays
  const RouteProfile before = std::exchange(profile, std::move(asked));
  eachEntry(worlds, event.worldId, [&](pv::WorldEntry& entry) {
    // What was taken from the road that it was, before it was built anew or grew by a part.
    if (entry.virtualWorld && entry.distanceM == before.totalDistance) entry.distanceM = entry.ascentM = 0;
    if (event.downloadBytes > 0)
      entry.sizeLine = std::to_string(stages) + " stages · " + sizeText(event.downloadBytes) +
                       " in all · each one downloads while you ride the one before";
    takeMissingFigures(entry, profile);
    entry.resumeM = pv::resumeDistance(worlds.rideProgress, entry);
  });
  if (before.totalDistance <= 0 || before.totalDistance == profile.totalDistance) return;
  worlds.asked.erase("catalog");  // which tells the new length, too
  requestHomeData(worlds);
}

}  // namespace

void WorldEventQueue::post(WorldEvent event) {
  const std::lock_guard guard(lock_);
  events_.push_back(std::move(event));
}

std::vector<WorldEvent> WorldEventQueue::take() {
  const std::lock_guard guard(lock_);
  return std::exchange(events_, {});
}

bool drainWorldEvents(Worlds& worlds, Ui* ui) {
  bool listChanged = false;
  for (const WorldEvent& event : worlds.events.take()) {
    switch (event.kind) {
      case WorldEvent::Kind::smallPicture:
      case WorldEvent::Kind::largePicture:
        applyPicture(worlds, event, ui);
        break;
      case WorldEvent::Kind::route:
        applyRoute(worlds, event);
        break;
      case WorldEvent::Kind::cached:
        eachEntry(worlds, event.worldId, [&](pv::WorldEntry& entry) { entry.cached = event.cached; });
        if (event.cached)
          worlds.notHere.erase(event.worldId);
        else
          worlds.notHere.insert(event.worldId);
        break;
      case WorldEvent::Kind::noAnswer:
        worlds.unanswered.insert(event.worldId);
        break;
      case WorldEvent::Kind::catalogue:
        if (pv::jsonStringOr(event.document["format"], "") == "pelvantir-catalog/1")
          listChanged |= applyCatalogue(worlds, event.document);
        break;
    }
  }
  return listChanged;
}

}  // namespace pvw
