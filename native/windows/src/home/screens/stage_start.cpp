/*
 * Draws the part of a world's page that places it in a journey: its number, its two ends, and up
 * to two buttons that post a ride. The stage is looked up on each draw, and what is found points
 * into the frame's own collections, so it must not be kept beyond the frame. The height grows with
 * every part drawn and is answered so that the caller can go on below.
 */
#include "home/screens/stage_start.h"

#include <algorithm>

#include "home/screens/route_panel.h"
#include "pv/base/format.h"
#include "pv/base/text.h"
#include "ui/ui_frame.h"
#include "ui/ui_numbers.h"
#include "worlds/collections_view.h"

namespace pvw {
namespace {

// Both pointers are set or both are null, so testing stage is enough.
struct StagePlace {
  const CollectionView* collection = nullptr;
  const StageView* stage = nullptr;
};

StagePlace findIn(const CollectionView& collection, const std::string& world) {
  const auto found = std::ranges::find(collection.stages, world, &StageView::worldId);
  return found == collection.stages.end() ? StagePlace{} : StagePlace{&collection, &*found};
}

// A world can be a stage of several: the journey that the rider has seen last is meant.
StagePlace findStage(const Ui& ui, const UiFrame& frame, const std::string& world) {
  // A stage can have an empty worldId, as the check on the previous one below allows for. An empty
  // world would match such a stage, so it is turned away here.
  if (!frame.collections || world.empty()) return {};
  const std::vector<CollectionView>& list = frame.collections->list;
  if (const auto last = std::ranges::find(list, ui.about(Page::Journey), &CollectionView::id);
      last != list.end())
    if (const StagePlace place = findIn(*last, world); place.stage) return place;
  for (const CollectionView& collection : list)
    if (const StagePlace place = findIn(collection, world); place.stage) return place;
  return {};
}

}  // namespace

float drawStageStart(Ui& ui, Ui::Impl& impl, const UiFrame& frame, const std::string& world, float x, float y,
                     float width) {
  const auto [collection, stage] = findStage(ui, frame, world);
  if (!stage) return 0;
  const float s = impl.scale;
  // The distance from the start of the vector is the index: the third stage gives 2 + 1 = 3. This
  // holds because stage points into this very vector.
  const int number = static_cast<int>(stage - collection->stages.data()) + 1;
  impl.sectionLabel(pv::formatString("STAGE %d OF %zu · %s", number, collection->stages.size(),
                                     pv::truncateBytes(collection->title, 60).c_str()),
                    x, y + 14 * s, faded(ink, 0.62f));
  impl.label(stage->from + " → " + stage->to, x, y + 26 * s, {.size = 17 * s, .maxWidth = width},
             secondaryText);
  float height = 70 * s;
  if (stage->previous < 0) return height;

  // Each button moves the height on by 66 units, 52 for itself and 14 for the gap: 70, then 136,
  // then 202.
  const auto button = [&](const std::string& label) {
    const UiRect rect{x, y + height, width, 52 * s};
    height += 66 * s;
    return impl.button(label, rect, ButtonStyle::Secondary);
  };
  const int before = stage->previous + 1;
  const std::string gap = pv::distanceText(stage->gapM, frame.imperial, 1);
  // The order matters: when a race is next, the button isn't called at all, so it is neither drawn
  // nor given any height.
  if (!isRacedNext(frame, world) &&
      button(stage->gapM > 0 ? pv::formatString("From the start · %s on from stage %d", gap.c_str(), before)
                             : pv::formatString("From where stage %d ended", before)))
    ui.post({.kind = Action::Ride, .id = world});
  const StageView& previous = collection->stages[static_cast<std::size_t>(stage->previous)];
  if (stage->finishPreviousAtM <= 0 || previous.worldId.empty()) return height;
  const std::string at = pv::distanceText(stage->finishPreviousAtM, frame.imperial, 1);
  if (button(pv::formatString("Finish stage %d first · at %s", before, at.c_str()))) {
    // The route page is turned to the previous world too, so that it and the posted ride are about
    // the same one. value is the starting point in metres.
    ui.at(Page::Route).id = previous.worldId;
    ui.post({.kind = Action::Ride, .id = previous.worldId, .value = stage->finishPreviousAtM});
  }
  return height;
}

}  // namespace pvw
