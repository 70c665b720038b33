#include "worlds/collections_service.h"

#include <algorithm>
#include <utility>

#include "pv/rides/places.h"
#include "toolbox/rider_file.h"

namespace pvw {
namespace {

using pv::collections::Collection;
using pv::collections::Progress;

pv::collections::WorldTest listedIn(const pv::WorldList& worlds) {
  return [&worlds](const std::string& id) {
    const pv::WorldEntry* world = worlds.find(id);
    return world && !world->virtualWorld;
  };
}

pv::CollectionPlace hintFor(const pv::WorldList& worlds, const std::string& world) {
  const auto found = worlds.collections.find(world);
  return found == worlds.collections.end() ? pv::CollectionPlace{} : found->second;
}

}  // namespace

// --- what there is ---

void CollectionsService::fetchCollections(pv::Files& store) {
  std::vector<Collection> list;
  const pv::Json index = pv::readJsonFile(store, "/worlds/collections/index.json", true);
  for (const pv::collections::IndexEntry& entry : pv::collections::readCollectionsIndex(index)) {
    if (!entry.url.starts_with('/')) continue;  // another server's
    auto collection = pv::collections::readCollection(pv::readJsonFile(store, entry.url, true));
    if (collection) list.push_back(std::move(*collection));
  }
  installCollections(std::move(list));
}

void CollectionsService::installCollections(std::vector<Collection> list) {
  const std::lock_guard guard(lock_);
  pending_ = std::move(list);
}

bool CollectionsService::takePending() {
  const std::lock_guard guard(lock_);
  if (!pending_) return false;
  collections_ = *std::exchange(pending_, std::nullopt);
  return true;
}

// --- how far the rider is ---

void CollectionsService::loadProgress(const std::string& rider) {
  rider_ = rider;
  progressFile_ = ownRiderFile("collection-progress.json", rider);
  combined_.clear();
  progress_.clear();
  const pv::Json stored = readRiderFile(progressFile_);
  for (const auto& [id, document] : stored.members()) {
    std::optional<Progress> progress = pv::collections::readProgress(document);
    if (!progress) continue;
    if (progress->collection.empty()) progress->collection = id;
    progress_[id] = std::move(*progress);
  }
}

void CollectionsService::saveProgress() const {
  if (progressFile_.empty()) return;
  pv::Json all = pv::Json::object();
  for (const auto& [id, progress] : progress_) all.set(id, pv::collections::writeProgress(progress));
  keepRiderFile(progressFile_, all.dump());
}

void CollectionsService::recordSpan(const pv::WorldList& worlds, const std::string& world,
                                    pv::collections::RiddenSpan span) {
  const auto [collection, stage] = locateWorld(worlds, world);
  if (!stage) return;
  span.stage = stage->id;
  const auto old = progress_.find(collection->id);
  const bool known = old != progress_.end();
  // What the pages have shown is taken over once: reading years of rides anew would be seen in the picture.
  const auto shown = combined_.extract(collection->id);
  const Progress before = shown && shown.mapped().progress ? *shown.mapped().progress
                          : known                          ? old->second
                                                           : emptyProgress(*collection);
  Progress next = applySpan(*collection, before, span);
  if (known && writeProgress(old->second).dump() == writeProgress(next).dump()) return;
  progress_[collection->id] = std::move(next);
  saveProgress();
}

void CollectionsService::setHistory(const std::vector<pv::Json>* rides, std::uint32_t revision) {
  history_ = rides;
  historyRevision_ = revision;
}

const Progress* CollectionsService::progressFor(const Collection& collection) {
  const auto stored = progress_.find(collection.id);
  Progress* known = stored == progress_.end() ? nullptr : &stored->second;
  if (!history_) return known;
  std::string from;
  for (const std::size_t part :
       {std::size_t{historyRevision_}, static_cast<std::size_t>(collection.revision), history_->size()})
    from += std::to_string(part) + "/";
  Combined& combined = combined_[collection.id];
  if (combined.madeFrom != from) {
    combined.madeFrom = from;
    std::vector<pv::Json> his = *history_;  // while nobody is signed in all riders' are listed
    std::erase_if(his, [&](const pv::Json& ride) { return !pv::isRideFor(rider_, ride); });
    combined.progress = progressWithHistory(collection, known ? std::optional(*known) : std::nullopt, his);
    if (known && !known->timedToTheLine &&
        combined.progress->timedToTheLine) {  // once: a better one may follow
      for (auto& [id, stage] : known->stages) stage.bestTimeS = combined.progress->stages[id].bestTimeS;
      known->timedToTheLine = true;
      saveProgress();
    }
  }
  return combined.progress ? &*combined.progress : nullptr;
}

// --- what follows a world ---

pv::collections::Place CollectionsService::locateWorld(const pv::WorldList& worlds,
                                                       const std::string& world) const {
  return locateStage(collections_, world, hintFor(worlds, world));
}

pv::collections::NextStep CollectionsService::afterStageFor(const pv::WorldList& worlds,
                                                            const std::string& world) const {
  return afterStage(collections_, world, listedIn(worlds), hintFor(worlds, world));
}

std::vector<std::string> CollectionsService::updateCourses(pv::WorldList& worlds) const {
  std::vector<std::string> changed;
  for (auto& [id, stages] : worlds.stages) {
    const std::string journey = hintFor(worlds, id).collectionId;
    const auto collection = std::ranges::find(collections_, journey, &Collection::id);
    if (journey.empty() || collection == collections_.end()) continue;
    std::vector<std::string> chain = worldChain(&*collection, stages, listedIn(worlds));
    if (chain.empty() || chain == stages) continue;
    stages = std::move(chain);
    changed.push_back(id);
  }
  return changed;
}

}  // namespace pvw
