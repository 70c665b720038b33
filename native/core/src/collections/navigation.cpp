#include "pv/collections/navigation.h"

#include <algorithm>

namespace pv::collections {
namespace {

bool isReady(const WorldTest& ready, const std::string& world) {
  return ready && ready(world);
}

// The ready worlds of each row of stages that can be ridden one after the other.
std::vector<std::vector<std::string>> readyRuns(const Collection& collection, const WorldTest& ready) {
  std::vector<std::vector<std::string>> runs;
  bool open = false;
  for (const Stage& stage : collection.stages) {
    if (!isRidable(stage)) {
      open = false;
      continue;
    }
    if (!open) runs.emplace_back();
    open = true;
    if (isReady(ready, stage.world)) runs.back().push_back(stage.world);
  }
  return runs;
}

}  // namespace

Place locateStage(const std::vector<Collection>& collections, const std::string& world,
                  const CollectionPlace& hint) {
  for (const Collection& collection : collections) {
    if (hint.collectionId.empty() || collection.id != hint.collectionId) continue;
    const Stage* stage = hint.stage.empty() ? nullptr : findStage(collection, hint.stage);
    if (!stage) stage = firstStageOnWorld(collection, world);
    if (stage) return {&collection, stage};
    break;
  }
  Place place;
  for (const Collection& collection : collections) {
    const Stage* stage = firstStageOnWorld(collection, world);
    if (stage && (!place || collection.id < place.collection->id)) place = {&collection, stage};
  }
  return place;
}

NextStep afterStage(const std::vector<Collection>& collections, const std::string& world,
                    const WorldTest& ready, const CollectionPlace& hint) {
  NextStep step;
  const Place place = locateStage(collections, world, hint);
  if (!place) {
    step.inCollection = !hint.collectionId.empty() && !collections.empty();
    step.source = step.inCollection ? "manifest" : "titles";
    step.kind = step.inCollection ? "end" : "";
    return step;
  }
  const auto& [collection, stage] = place;
  step.inCollection = true;
  step.collectionId = collection->id;
  step.stageId = stage->id;
  step.source = "manifest";
  const Stage* next = nextStage(*collection, stage->id);
  if (!next) {
    step.kind = stage->next.empty() ? "end" : "planned";
    return step;
  }
  step.kind = collection->kind == "loop" && stage->id == collection->stages.back().id ? "loop" : "next";
  if (!isReady(ready, next->world)) return step;
  step.nextWorld = next->world;
  step.gapM = stage->end.gapM;
  return step;
}

std::vector<std::string> worldChain(const Collection* collection, const std::vector<std::string>& planned,
                                    const WorldTest& ready) {
  if (!collection) return planned;
  const std::vector<std::vector<std::string>> runs = readyRuns(*collection, ready);
  if (runs.empty()) return planned;
  const auto matches = [&](const std::vector<std::string>& run) {
    return !run.empty() && !planned.empty() && run[0] == planned[0];
  };
  const auto match = std::find_if(runs.begin(), runs.end(), matches);
  if (match != runs.end()) return *match;
  return *std::max_element(runs.begin(), runs.end(),
                           [](const auto& a, const auto& b) { return a.size() < b.size(); });
}

}  // namespace pv::collections
