#include "worlds/world_pictures.h"

#include "app/jobs.h"
#include "pv/base/file.h"
#include "store/store.h"
#include "worlds/worlds.h"

namespace pvw {
namespace {

// A job that answers an event, or none.
template <typename Job>
void post(Worlds& worlds, Urgency urgency, Job job) {
  auto work = [&events = worlds.events, job = std::move(job)] {
    if (std::optional<WorldEvent> event = job()) events.post(std::move(*event));
  };
  if (urgency == Urgency::next)
    worlds.loader->postFirst(std::move(work));
  else
    worlds.loader->post(std::move(work));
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
  if (path.empty() || !worlds.askOnce((large ? "L:" : "S:") + world.id)) return;
  post(worlds, urgency,
       [&store = *worlds.store, id = world.id, path, size] { return pictureJob(store, id, path, size); });
}

void requestWorldRoute(Worlds& worlds, const pv::WorldEntry& world, Urgency urgency) {
  if (!worlds.store || !worlds.askOnce("R:" + world.id)) return;
  Store& store = *worlds.store;
  const pv::DetailTier tier = worlds.lowTier ? pv::DetailTier::low : pv::DetailTier::high;
  if (const auto* stages = stagesOf(worlds, world.id))
    post(worlds, urgency,
         [&store, id = world.id, list = *stages, tier] { return stageRoutesJob(store, id, list, tier); });
  else
    post(worlds, urgency, [&store, id = world.id] { return routeJob(store, id); });
}

void requestWorldManifest(Worlds& worlds, const std::string& worldId) {
  if (!worlds.store) return;
  const auto* stages = stagesOf(worlds, worldId);
  post(worlds, Urgency::whenIdle,
       [&store = *worlds.store, worldId, list = stages ? std::optional(*stages) : std::nullopt] {
         return cachedJob(store, worldId, list ? &*list : nullptr);
       });
}

void requestHomeData(Worlds& worlds) {
  if (!worlds.store) return;
  if (worlds.askOnce("catalog"))
    post(worlds, Urgency::whenIdle, [&store = *worlds.store] { return catalogueJob(store); });
  for (const pv::WorldEntry& world : worlds.list.worlds) {
    requestWorldPicture(worlds, world, PictureSize::small);
    requestWorldManifest(worlds, world.id);
  }
}

std::int32_t cardPicture(Worlds& worlds, std::int32_t index) {
  if (index < 0 || static_cast<std::size_t>(index) >= worlds.list.worlds.size()) return -1;
  const pv::WorldEntry& world = worlds.list.worlds[static_cast<std::size_t>(index)];
  if (world.largePicture < 0) requestWorldPicture(worlds, world, PictureSize::large);
  if (world.smallPicture < 0) requestWorldPicture(worlds, world, PictureSize::small);
  return world.largePicture >= 0 ? world.largePicture : world.smallPicture;
}

}  // namespace pvw
