#include "worlds/world_pictures.h"

#include <utility>

#include "platform/canvas.h"
#include "platform/clock.h"
#include "pv/base/disk_room.h"
#include "pv/base/file.h"
#include "pv/world/world_id.h"
#include "toolbox/jobs.h"
#include "toolbox/network.h"
#include "worlds/store/store.h"
#include "worlds/worlds.h"

namespace pvw {
namespace {

// The frame that shows a picture has no time to copy it.
void copyPicture(const platform::gpu::Device& gpu, WorldEvent& event) {
  if (!gpu || event.picture.pixels.empty()) return;
  event.texture =
      platform::makePicture(gpu, event.picture.pixels.data(), event.picture.width, event.picture.height);
  if (event.texture) event.picture.pixels = {};
}

// A job that answers an event, or none.
template <typename Job>
void post(Worlds& worlds, Urgency urgency, Job job) {
  auto work = [&events = worlds.events, gpu = worlds.gpu, job = std::move(job)] {
    std::optional<WorldEvent> event = job();
    if (!event) return;
    copyPicture(gpu, *event);
    events.post(std::move(*event));
  };
  if (urgency == Urgency::next)
    worlds.loader->postFirst(std::move(work));
  else
    worlds.loader->post(std::move(work));
}

// The same once in a run. A picture that is here needs no network; all else is asked for anew.
template <typename Job>
void postOnce(Worlds& worlds, const std::string& key, Urgency urgency, Job job) {
  if (!worlds.askOnce(key)) return;
  post(worlds, urgency, [&worlds, key, job = std::move(job)]() -> std::optional<WorldEvent> {
    std::optional<WorldEvent> event = job();
    if (!event || event->picture.width == 0) noteIfUnanswered(worlds, key);
    return event;
  });
}

std::string routeKey(const std::string& worldId) {
  return "R:" + worldId;
}

const std::vector<std::string>* stagesOf(const Worlds& worlds, const std::string& id) {
  const auto found = worlds.list.stages.find(id);
  return found == worlds.list.stages.end() ? nullptr : &found->second;
}

// False when there is none.
bool requestMadeCard(Worlds& worlds, const pv::WorldEntry& world, PictureSize size, Urgency urgency) {
  if (!world.virtualWorld) return false;
  const std::string path = madeCardPath(worlds, world.id);
  if (!pv::isFile(path + ".json")) return false;
  if (worlds.askOnce((size == PictureSize::large ? "ML:" : "MS:") + world.id))
    post(worlds, urgency, [id = world.id, path, size] { return localPictureJob(id, path, size); });
  return true;
}

}  // namespace

std::string madeCardPath(const Worlds& worlds, const std::string& worldId) {
  return pv::joinPath(worlds.store->cacheRoot(), "cards-made", worldId + ".jpg");
}

void requestWorldPicture(Worlds& worlds, const pv::WorldEntry& world, PictureSize size, Urgency urgency) {
  if (!worlds.store || requestMadeCard(worlds, world, size, urgency)) return;
  const auto pictures = worlds.list.pictures.find(world.id);
  if (pictures == worlds.list.pictures.end()) return;
  const bool large = size == PictureSize::large;
  const std::string& path = large ? pictures->second.large : pictures->second.small;
  if (path.empty()) return;
  postOnce(worlds, (large ? "L:" : "S:") + world.id, urgency,
           [&store = *worlds.store, id = world.id, path, size] { return pictureJob(store, id, path, size); });
}

void requestWorldRoute(Worlds& worlds, const std::string& worldId, Urgency urgency) {
  const std::string key = routeKey(worldId);
  if (!worlds.store || !pv::isWorldId(worldId) || worlds.asked.contains(key)) return;
  Store& store = *worlds.store;
  const pv::DetailTier tier = worlds.lowTier ? pv::DetailTier::low : pv::DetailTier::high;
  const auto* stages = stagesOf(worlds, worldId);
  if (worlds.profile(worldId))
    urgency = Urgency::whenIdle;                           // the page shows one already
  else if (auto kept = keptRoute(store, worldId, stages))  // the loader may be waiting for something else
    worlds.events.post(std::move(*kept));
  if (stages)
    postOnce(worlds, key, urgency,
             [&store, worldId, list = *stages, tier] { return stageRoutesJob(store, worldId, list, tier); });
  else
    postOnce(worlds, key, urgency, [&store, worldId] { return routeJob(store, worldId); });
}

bool routeUnanswered(const Worlds& worlds, const std::string& worldId) {
  const bool offline = worlds.store && worlds.store->offline && worlds.profile(worldId);
  return offline || worlds.unanswered.contains(routeKey(worldId));
}

void askForRouteAnew(Worlds& worlds, const std::string& worldId) {
  worlds.asked.erase(routeKey(worldId));
}

void forgetWorldRoute(Worlds& worlds, const std::string& worldId) {
  worlds.asked.erase(routeKey(worldId));
  worlds.unanswered.erase(routeKey(worldId));
  worlds.profiles.erase(worldId);
}

void requestWorldManifest(Worlds& worlds, const std::string& worldId) {
  if (!worlds.store) return;
  const auto* stages = stagesOf(worlds, worldId);
  post(worlds, Urgency::whenIdle,
       [&store = *worlds.store, worldId, list = stages ? std::optional(*stages) : std::nullopt] {
         return cachedJob(store, worldId, list ? &*list : nullptr);
       });
}

double listPatience(const Worlds& worlds) {
  constexpr double slowestLine = 30;
  return worlds.askedAgainAt > 0 ? slowestLine : Store::patience;
}

void noteIfUnanswered(Worlds& worlds, const std::string& key) {
  const bool later = std::exchange(worlds.store->mayComeLater, false);
  if (!worlds.store->offline && (later || networkBackoffActive()))
    worlds.events.post({.kind = WorldEvent::Kind::noAnswer, .worldId = key});
}

void askAgain(Worlds& worlds) {
  constexpr double pause = 60;  // or a server that fails is asked all the time
  const double now = platform::nowSeconds();
  if (worlds.unanswered.empty() || networkBackoffActive() || now - worlds.askedAgainAt < pause) return;
  worlds.askedAgainAt = now;
  if (pv::diskRoom(worlds.store->cacheRoot()) == 0) return;
  for (const std::string& key : std::exchange(worlds.unanswered, {})) worlds.asked.erase(key);
  requestHomeData(worlds);
}

void requestHomeData(Worlds& worlds) {
  if (!worlds.store) return;
  postOnce(worlds, "catalog", Urgency::whenIdle, [&store = *worlds.store, seconds = listPatience(worlds)] {
    store.newerWithin = seconds;
    return catalogueJob(store);
  });
  for (const pv::WorldEntry& world : worlds.list.worlds) {
    requestWorldPicture(worlds, world, PictureSize::small);
    requestWorldManifest(worlds, world.id);
  }
}

std::int32_t cardPicture(Worlds& worlds, const std::string& id) {
  const pv::WorldEntry* world = worlds.list.find(id);
  if (!world) return -1;
  if (world->largePicture < 0) requestWorldPicture(worlds, *world, PictureSize::large);
  if (world->smallPicture < 0) requestWorldPicture(worlds, *world, PictureSize::small);
  return world->largePicture >= 0 ? world->largePicture : world->smallPicture;
}

}  // namespace pvw
