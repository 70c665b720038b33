// The road that is drawn, bent and erased on the land.
#include <algorithm>
#include <cmath>

#include "studio/land_editor.h"
#include "toolbox/client_log.h"

namespace pvw {

namespace tile = pv::tile;

namespace {

// Strokes are thinned to this, so that a drawn road has few enough points to take hold of and
// move.
constexpr double controlSpacing = 50;  // metres between the points of a drawn line
constexpr double closingReach = 30, shortestLoop = 600;

double distance(pv::double2 a, pv::double2 b) {
  return std::hypot(a.x - b.x, a.y - b.y);
}

// Map y runs against the scene's z. Road points and tree strokes are kept in map coordinates,
// picked places in those of the scene.
pv::double2 onMap(pv::float3 at) {
  return {at.x, -at.z};
}

tile::Path joined(tile::Path base, const tile::Path& more) {
  base.insert(base.end(), more.begin(), more.end());
  return base;
}

}  // namespace

// In metres. It grows with the camera's distance so that a point stays about as easy to hit: 25 up
// to a distance of 500, then 5 %, which is 100 at 2000.
float LandEditor::pickRadius() const {
  return std::max(25.0f, 0.05f * orbit.distance);
}

// True at most once in the given time, and a true answer starts the wait again. Ask only when the
// preview will then be drawn.
bool LandEditor::previewDue(double seconds) {
  if (now_ <= previewTime_ + seconds) return false;
  previewTime_ = now_;
  return true;
}

// Exact comparison is enough, because points that weren't touched are plain copies of those in the
// snapshot.
bool LandEditor::roadIs(const RoadSnapshot& road) const {
  return road.loop == state_.loop &&
         std::equal(road.points.begin(), road.points.end(), roadPoints_.begin(), roadPoints_.end(),
                    [](pv::double2 a, pv::double2 b) { return a.x == b.x && a.y == b.y; });
}

void LandEditor::roadDown(float x, float y) {
  const auto picked = pickLand(x, y);
  if (!picked) return;
  const pv::double2 at = onMap(*picked);
  const bool draws = state_.roadMode == RoadMode::draw;
  if (draws && state_.loop && roadPoints_.size() >= 2) {
    state_.roadMessage = "The loop is closed. Turn Loop off to add to it, or Clear to start again.";
    return;
  }
  // The state before the press. finishRoadStroke goes back to it after a mere click, and roadUp
  // compares with it, then keeps or removes it. So roadUp must only follow a press that got this
  // far.
  roadUndo_.push_back({roadPoints_, state_.loop});
  roadDrag_ = true;
  if (state_.roadMode == RoadMode::move) {
    const auto nearest =
        std::min_element(roadPoints_.begin(), roadPoints_.end(),
                         [&](pv::double2 a, pv::double2 b) { return distance(a, at) < distance(b, at); });
    const bool near = nearest != roadPoints_.end() && distance(*nearest, at) <= pickRadius();
    movingPoint_ = near ? static_cast<int>(nearest - roadPoints_.begin()) : -1;
  } else if (state_.roadMode == RoadMode::erase) {
    erasing_ = true;
    eraseRoadPoints(at);
  } else {
    roadBase_.clear();
    roadStroke_ = tile::Path{at};
    // With no line to go on from, the stroke is a road of its own and roadBase_ stays empty.
    if (roadPoints_.size() < 2) return;
    // The line goes on from the end that is nearer.
    if (distance(at, roadPoints_.front()) < distance(at, roadPoints_.back())) {
      std::reverse(roadPoints_.begin(), roadPoints_.end());
    }
    // The last point moves from the base to the stroke, so that the new piece is resampled from
    // the road's end without a gap, and joining the two doesn't repeat it.
    roadBase_.assign(roadPoints_.begin(), roadPoints_.end() - 1);
    roadStroke_ = tile::Path{roadPoints_.back(), at};
  }
}

void LandEditor::dragRoad(float x, float y) {
  const auto picked = pickLand(x, y);
  if (!picked) return;
  const pv::double2 at = onMap(*picked);
  if (roadStroke_) return extendRoad(at);
  if (erasing_) return eraseRoadPoints(at);
  // No point was near enough when the press began, or the stroke has already closed itself to a
  // loop.
  if (movingPoint_ < 0) return;
  roadPoints_[static_cast<std::size_t>(movingPoint_)] = at;
  if (previewDue(0.04)) refreshOverlays();
}

void LandEditor::extendRoad(pv::double2 to) {
  constexpr double leastStep = 4;  // metres
  if (distance(roadStroke_->back(), to) < leastStep) return;
  roadStroke_->push_back(to);
  const tile::Path whole = joined(roadBase_, *roadStroke_);
  // The length is tested too, because every line begins close to its own start: after 20 m the
  // pointer is within 30 m of it, yet no loop is meant. When a road is being continued, the start
  // is that of the whole road.
  if (tile::pathDistances(whole).back() > shortestLoop && distance(to, whole.front()) < closingReach) {
    state_.loop = true;
    finishRoadStroke();
  } else if (previewDue(0.06)) {
    roadPoints_ = joined(roadBase_, tile::resamplePolyline(*roadStroke_, false, controlSpacing));
    refreshOverlays();
  }
}

void LandEditor::finishRoadStroke() {
  const tile::Path line = std::move(*roadStroke_);
  roadStroke_.reset();
  // A new stroke starts with one point and a continued one with two, so each needs one more to be
  // a line. The points are restored because roadDown may have reversed them; roadUp then finds the
  // road unchanged and drops the snapshot.
  if (line.size() < (roadBase_.empty() ? 2 : 3)) {  // a click, without a line
    roadPoints_ = roadUndo_.back().points;
    return refreshOverlays();
  }
  roadPoints_ = joined(roadBase_, tile::resamplePolyline(line, false, controlSpacing));
  const bool closes = state_.loop && roadPoints_.size() >= 3 &&
                      distance(roadPoints_.front(), roadPoints_.back()) < closingReach;
  if (closes) roadPoints_.pop_back();  // or the loop would have a knot there
  if (roadPoints_.size() < 2) roadPoints_.clear();
  commitRoad();
  log_.event("tile-road", pv::Json::object()
                              .set("points", roadPoints_.size())
                              .set("loop", state_.loop)
                              .set("m", std::round(state_.roadLength)));
}

// Ends each kind of press. A drawn line is committed by finishRoadStroke, while moving and erasing
// have only changed the points and the overlays so far and are committed here. The stroke has to
// be finished before the snapshot is removed, since it may still read it.
void LandEditor::roadUp() {
  roadDrag_ = false;
  if (roadStroke_) finishRoadStroke();
  const bool same = roadIs(roadUndo_.back());
  if ((movingPoint_ >= 0 || erasing_) && !same) commitRoad();
  movingPoint_ = -1;
  erasing_ = false;
  if (same) {
    roadUndo_.pop_back();
    updateUndoFlags();
  } else {
    recordStep(Part::road);
  }
}

void LandEditor::eraseRoadPoints(pv::double2 at) {
  const double reach = pickRadius();
  if (std::erase_if(roadPoints_, [&](pv::double2 point) { return distance(point, at) <= reach; }) == 0)
    return;
  // One point is no road, and two can't make a loop. Erasing two points of a loop of four thus
  // leaves an open line, and erasing three leaves nothing.
  if (roadPoints_.size() < 2) roadPoints_.clear();
  if (roadPoints_.size() < 3) state_.loop = false;
  refreshOverlays();
}

// The tile's document follows the points.
void LandEditor::commitRoad() {
  if (!state_.loop) state_.roadMessage.clear();  // it was about the loop
  // First, because startForest below copies the samples of the layout that this makes.
  refreshOverlays();
  updateUndoFlags();
  doc.road.points = tile::smoothRoad(roadPoints_, state_.loop, 10);
  doc.road.loop = state_.loop;
  // The document's road holds the smoothed line. The few points it was made from are kept beside
  // it, as they can't be read back from that line.
  doc.extra = tile::withMember(doc.extra, "roadControls", tile::writePoints(roadPoints_));
  saveSoon();
  startForest();
}

// The points come by value, so a caller may pass roadPoints_ itself. The old road is saved before
// either field changes.
void LandEditor::changeRoad(tile::Path points, bool loop) {
  roadUndo_.push_back({roadPoints_, state_.loop});
  roadPoints_ = std::move(points);
  state_.loop = loop;
  recordStep(Part::road);
  commitRoad();
}

void LandEditor::setLoop(bool loop) {
  // A loop takes at least three points, the same limit that eraseRoadPoints keeps.
  if (!isOpen() || loop == state_.loop || (loop && roadPoints_.size() < 3)) return;
  changeRoad(roadPoints_, loop);
}

void LandEditor::clearRoad() {
  if (isOpen() && !roadPoints_.empty()) changeRoad({}, false);
}

void LandEditor::setRoadMode(int mode) {
  if (!isOpen()) return;
  state_.roadMode = static_cast<RoadMode>(std::clamp(mode, 0, 2));
  refreshOverlays();
}

}  // namespace pvw
