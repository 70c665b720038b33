// One history for shape, road and trees.
#include "studio/land_editor.h"
#include "toolbox/client_log.h"

namespace pvw {
namespace {

// The list must not be empty, as back and pop_back have no meaning on an empty vector. Callers
// test that first.
template <typename T>
T takeLast(std::vector<T>& list) {
  T last = std::move(list.back());
  list.pop_back();
  return last;
}

}  // namespace

// Only the kind of change goes on undoParts_. The state to return to lies in the part's own list,
// so callers push their road or tree snapshot first, while the terrain keeps its own steps.
// Whatever had been undone can't follow a new change, so all four redo lists are emptied together;
// one left over would no longer match redoParts_.
void LandEditor::recordStep(Part part) {
  undoParts_.push_back(part);
  redoParts_.clear();
  roadRedo_.clear();
  treeRedo_.clear();
  terrain_->forgetRedo();
  updateUndoFlags();
}

void LandEditor::updateUndoFlags() {
  if (!isOpen()) return;
  state_.canUndo = !undoParts_.empty();
  state_.canRedo = !redoParts_.empty();
  const pv::tile::HeightRange range = terrain_->heightRange();
  state_.lowest = range.lowest;
  state_.highest = range.highest;
}

void LandEditor::undo() {
  step(Way::back);
}
void LandEditor::redo() {
  step(Way::forward);
}

// Takes the newest entry of one list and, once its part has moved, puts it on the other. An entry
// whose state is gone is dropped from both, and the loop tries the one before it, so a single undo
// still does something visible if it can.
void LandEditor::step(Way way) {
  if (!isOpen()) return;
  finishPress();
  const bool back = way == Way::back;
  auto& from = back ? undoParts_ : redoParts_;
  while (!from.empty()) {
    const Part part = takeLast(from);
    if (!stepPart(part, way)) continue;  // the land forgets its oldest shapes
    (back ? redoParts_ : undoParts_).push_back(part);
    const char* name = part == Part::shape ? "shape" : part == Part::road ? "road" : "trees";
    constexpr double noticeSeconds = 1.6;
    state_.notice = std::string(back ? "Undone: " : "Redone: ") + name;
    noticeUntil_ = now_ + noticeSeconds;
    log_.event(back ? "tile-undo" : "tile-redo", pv::Json::object().set("part", name));
    break;
  }
  updateUndoFlags();
}

// False when the part has no such state any more.
bool LandEditor::stepPart(Part part, Way way) {
  const bool back = way == Way::back;
  if (part == Part::shape) {
    if ((back ? terrain_->undoSteps() : terrain_->redoSteps()) == 0) return false;
    back ? terrain_->undoEdit() : terrain_->redoEdit();
    afterShapeChange();
  } else if (part == Part::road) {
    auto &from = back ? roadUndo_ : roadRedo_, &to = back ? roadRedo_ : roadUndo_;
    if (from.empty()) return false;
    // The present road goes to the other list before it is overwritten, so that the opposite step
    // finds it. commitRoad records no step of its own, which keeps an undo from becoming a new
    // change.
    to.push_back({roadPoints_, state_.loop});
    RoadSnapshot road = takeLast(from);
    roadPoints_ = std::move(road.points);
    state_.loop = road.loop;
    commitRoad();
  } else {
    auto &from = back ? treeUndo_ : treeRedo_, &to = back ? treeRedo_ : treeUndo_;
    if (from.empty()) return false;
    to.push_back({doc.trees.strokes, state_.autoTrees});
    TreeSnapshot trees = takeLast(from);
    doc.trees.strokes = std::move(trees.strokes);
    state_.autoTrees = trees.automatic;
    afterTreesChange();
  }
  return true;
}

// The overlays come before the forest: refreshOverlays lays the road out anew, and startForest
// copies the samples of that layout.
void LandEditor::afterShapeChange() {
  heightsDirty = true;
  clampCamera();
  refreshOverlays();  // the road follows the new ground
  saveSoon();
  startForest();
}

// startForest builds from state_.autoTrees and the document's strokes, so both must be set before
// this is called.
void LandEditor::afterTreesChange() {
  doc.trees.automatic = state_.autoTrees;
  saveSoon();
  startForest();
}

}  // namespace pvw
