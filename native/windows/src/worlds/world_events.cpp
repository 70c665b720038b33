#include "worlds/world_events.h"

#include <utility>

#include "pv/base/text.h"
#include "ui/ui.h"
#include "worlds/world_files.h"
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
  const std::int32_t number = ui ? ui->addBitmap(picture.pixels.data(), picture.width, picture.height) : -1;
  const bool small = event.kind == WorldEvent::Kind::smallPicture;
  eachEntry(worlds, event.worldId,
            [&](pv::WorldEntry& entry) { (small ? entry.smallPicture : entry.largePicture) = number; });
}

void applyRoute(Worlds& worlds, const WorldEvent& event) {
  RouteProfile& profile = worlds.profiles[event.worldId];
  if (!event.stageDocuments.empty()) {
    profile = buildJoinedProfile(event.stageDocuments);
    if (event.downloadBytes <= 0) return;
    const std::string line = std::to_string(event.stageDocuments.size()) + " stages · " +
                             sizeText(event.downloadBytes) +
                             " in all · each one downloads while you ride the one before";
    eachEntry(worlds, event.worldId, [&](pv::WorldEntry& entry) { entry.sizeLine = line; });
    return;
  }
  profile = buildRouteProfile(event.document);
  if (profile.totalDistance <= 0) return;
  eachEntry(worlds, event.worldId, [&](pv::WorldEntry& entry) {
    if (!entry.virtualWorld || entry.distanceM > 0) return;  // the catalogue's own figures stand
    entry.distanceM = profile.totalDistance;
    entry.ascentM = profile.elevationGain;
  });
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
