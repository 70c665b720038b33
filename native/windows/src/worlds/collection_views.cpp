#include <algorithm>

#include "pv/collections/summary.h"
#include "worlds/collections_service.h"

namespace pvw {
namespace {

using pv::collections::Collection;
using pv::collections::Stage;

// Null: not there, or made by riders.
const pv::WorldEntry* publishedWorld(const pv::WorldList& worlds, const std::string& id) {
  const pv::WorldEntry* world = worlds.find(id);
  return world && !world->virtualWorld ? world : nullptr;
}

std::int32_t stageIndex(const Collection& collection, const std::string& id) {
  const Stage* stage = findStage(collection, id);
  return stage ? static_cast<std::int32_t>(stage - collection.stages.data()) : -1;
}

StageView describe(const Stage& stage, const pv::collections::StageRow& row) {
  StageView view;
  view.id = stage.id;
  view.title = stage.title;
  view.bestTimeS = row.bestTimeS;
  view.from = stage.start.name;
  view.to = stage.end.name;
  view.state = stage.state;
  view.distanceM = stage.distanceM;
  view.ascentM = stage.ascentM;
  view.done = row.done;
  view.completions = row.completions;
  view.riddenM = row.riddenM;
  view.fraction = row.fraction;
  return view;
}

// Where to go on with what is here: behind a stage that isn't, another one may still be open.
std::optional<pv::collections::ResumeTarget> resumeHere(Collection collection,
                                                        const pv::collections::Progress* progress,
                                                        const pv::WorldList& worlds) {
  for (Stage& stage : collection.stages)
    if (!publishedWorld(worlds, stage.world)) stage.world.clear();
  return resumeTarget(collection, progress);
}

void joinToPrevious(StageView& view, const Collection& collection, const Stage& stage,
                    const std::optional<pv::collections::ResumeTarget>& resume) {
  const auto before = stageBefore(collection, stage);
  if (!before) return;
  view.previous = stageIndex(collection, before->stage->id);
  view.gapM = before->joined ? 0 : before->gapM;
  if (resume && resume->stage == before->stage->id) view.finishPreviousAtM = resume->distanceM;
}

// The road whose catalogue line names this journey, else the one that the journey names.
const pv::WorldEntry* courseOf(const Collection& collection, const pv::WorldList& worlds) {
  for (const auto& [id, stages] : worlds.stages) {
    const auto hint = worlds.collections.find(id);
    if (hint != worlds.collections.end() && hint->second.collectionId == collection.id)
      return publishedWorld(worlds, id);
  }
  return worlds.stages.contains(collection.course) ? publishedWorld(worlds, collection.course) : nullptr;
}

}  // namespace

const char* collectionKindLabel(const CollectionView& collection) {
  return collection.kind == "loop" ? "LOOP" : collection.kind == "expedition" ? "EXPEDITION" : "STAGES";
}

std::vector<pv::HomeSeries> homeSeries(const CollectionsView& view) {
  std::vector<pv::HomeSeries> list;
  for (const CollectionView& collection : view.list) {
    pv::HomeSeries& series = list.emplace_back();
    series.name = collection.title;
    series.stagesRidden = collection.completedCount;
    series.stageCount = static_cast<std::int32_t>(collection.stages.size());
    if (!collection.isToGoOn()) continue;
    const StageView& next = collection.stages[static_cast<std::size_t>(collection.resumeStage)];
    series.nextStage = collection.resumeStage;
    series.nextStageName = next.title;
    series.nextWorld = next.worldId;
  }
  return list;
}

CollectionView CollectionsService::makeView(const Collection& collection, pv::WorldList& worlds) {
  CollectionView made;
  made.id = collection.id;
  made.title = collection.title;
  made.location = collection.location;
  made.blurb = collection.blurb;
  made.kind = collection.kind;
  made.distanceM = collection.distanceM;
  made.ascentM = collection.ascentM;
  const pv::collections::Progress* progress = progressFor(collection);
  const pv::collections::CollectionSummary summary = summarizeCollection(collection, progress);
  made.completedCount = summary.completedCount;
  made.ridableCount = summary.ridableCount;
  made.riddenM = summary.riddenM;
  made.ridableM = summary.ridableM;
  made.allDone = summary.allDone;

  const std::vector<double> offsets = stageOffsets(collection);
  const auto resume = resumeHere(collection, progress, worlds);
  for (std::size_t i = 0; i < collection.stages.size(); ++i) {
    const Stage& stage = collection.stages[i];
    StageView& row = made.stages.emplace_back(describe(stage, summary.rows[i]));
    row.offsetM = offsets[i];
    const pv::WorldEntry* world = isRidable(stage) ? publishedWorld(worlds, stage.world) : nullptr;
    row.ridable = world;
    joinToPrevious(row, collection, stage, resume);
    if (!world) continue;
    row.worldId = world->id;
    if (made.picture < 0) made.picture = world->largePicture >= 0 ? world->largePicture : world->smallPicture;
  }
  if (resume) {
    made.resumeStage = stageIndex(collection, resume->stage);
    made.resumeM = resume->distanceM;
  }
  if (const pv::WorldEntry* course = courseOf(collection, worlds)) made.course = course->id;
  return made;
}

void CollectionsService::rebuildViews(pv::WorldList& worlds) {
  view.list.clear();
  for (pv::WorldEntry& world : worlds.worlds) world.collection = -1;
  for (const Collection& collection : collections_) {
    CollectionView made = makeView(collection, worlds);
    if (!std::ranges::any_of(made.stages, &StageView::ridable)) continue;
    const auto number = static_cast<std::int32_t>(view.list.size());
    for (pv::WorldEntry& world : worlds.worlds)
      if (world.id == made.course || std::ranges::count(made.stages, world.id, &StageView::worldId) > 0)
        world.collection = number;
    view.list.push_back(std::move(made));
  }
}

}  // namespace pvw
