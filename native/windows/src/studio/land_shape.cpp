// The brush that shapes the land.
#include <algorithm>
#include <cmath>

#include "studio/land_editor.h"
#include "studio/mark_colours.h"
#include "toolbox/client_log.h"

namespace pvw {

// Opens a stroke that endBrush or cancelBrush must close. The first dab counts as a sixtieth of a
// second, so that a short click shapes the land too.
void LandEditor::brushDown(float x, float y) {
  const auto at = pickLand(x, y);
  if (!at) return;
  terrain_->beginStroke(at->x, -at->z);
  terrain_->interactive = true;
  brushTime_ = clock();
  brushPoint_ = *at;
  brushDown_ = true;
  holdBrush(1.0 / 60);
}

void LandEditor::dab(pv::float3 at, double seconds) {
  terrain_->applyStroke({static_cast<pv::tile::Brush>(std::clamp(state_.brush, 0, 3)), at.x, -at.z,
                         state_.size, state_.strength, seconds});
}

void LandEditor::holdBrush(double seconds) {
  dab(brushPoint_, seconds);
  showRing(brushPoint_, state_.size, marks::brush);
}

void LandEditor::dragBrush(float x, float y) {
  const auto to = pickLand(x, y);
  if (!to) return;
  const pv::float3 way = *to - brushPoint_;
  // One dab for each quarter of the brush's size, so that a quick move leaves no separate dents.
  // With a size of 100, a move of 110 m gives 4 dabs, 27.5 m apart.
  const int dabs = std::max(static_cast<int>(std::hypot(way.x, way.z) / (0.25 * state_.size)), 1);
  // The dabs share the time that has passed, or a quick move would shape more than a slow one. The
  // limit keeps a pause from turning into one strong dab: 4 dabs get at most 1/120 s each.
  const double seconds = std::min(clock() - brushTime_, 1.0 / 30) / dabs;
  brushTime_ = clock();
  for (int i = 1; i <= dabs; ++i) {
    dab(brushPoint_ + way * (static_cast<float>(i) / static_cast<float>(dabs)), seconds);
  }
  brushPoint_ = *to;
  showRing(brushPoint_, state_.size, marks::brush);
}

void LandEditor::endBrush() {
  brushDown_ = false;
  ring_.reset();
  terrain_->interactive = false;
  // Without a result there is no step to record. The overlays are still shown again, which takes
  // the ring away.
  if (!terrain_->endStroke()) return refreshOverlays();
  heightsDirty = true;
  recordStep(Part::shape);
  refreshOverlays();
  saveSoon();
  static constexpr const char* names[] = {"raise", "lower", "smooth", "flatten"};
  log_.event("tile-stroke", pv::Json::object()
                                .set("brush", names[std::clamp(state_.brush, 0, 3)])
                                .set("size", std::round(state_.size)));
}

// Ends the stroke without recording a step or saving. Does nothing when no stroke is open.
void LandEditor::cancelBrush() {
  if (!brushDown_) return;
  brushDown_ = false;
  ring_.reset();
  terrain_->interactive = false;
  terrain_->cancelStroke();
  updateUndoFlags();
  refreshOverlays();
}

// Lies on the land around the brush.
void LandEditor::showRing(pv::float3 centre, double radius, pv::float3 colour) {
  constexpr int points = 96;
  const auto r = static_cast<float>(radius);
  // Lifted a little more for a wide ring, whose straight pieces between the points are longer and
  // would sink into uneven ground.
  const float lift = std::max(2.0f, 0.01f * r);
  std::vector<pv::float3> circle;
  for (int i = 0; i < points; ++i) {
    const float angle = 6.2831853f * static_cast<float>(i) / points;
    const float x = centre.x + std::cos(angle) * r, z = centre.z + std::sin(angle) * r;
    circle.push_back({x, terrain_->viewHeight(x, z) + lift, z});
  }
  // Kept apart from overlays_, so that a moving brush needs only showOverlays and the road isn't
  // laid out again each time.
  ring_ = pv::tile::roadRibbon(circle, std::max(8.0f, 0.04f * r), {colour}, true);
  showOverlays();
}

}  // namespace pvw
