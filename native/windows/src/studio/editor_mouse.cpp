#include <algorithm>
#include <cmath>
#include <numbers>

#include "studio/editor_hand.h"

// The mouse over the world editor's 3D view.
namespace pvw {

using platform::Point;
using pv::edits::EditDoc;
using pv::edits::PlacedObject;

const EditorInstance* EditorHand::instanceAt(Point point) const {
  const pv::CameraView view = cameraView();
  return pickInstance(world_.objects, view.eye, rayThroughPixel(view, viewport_, point));
}

// None beside the ground, and in a world that doesn't know where on the earth it lies.
std::optional<pv::edits::LatLon> EditorHand::placeAt(Point point) const {
  if (!world_.stage->refLat || !world_.stage->refLon) return std::nullopt;
  const pv::CameraView view = cameraView();
  const auto hit = marchRayToGround(*world_.ground, view.eye, rayThroughPixel(view, viewport_, point));
  if (!hit) return std::nullopt;
  const pv::float3 place = *hit + world_.stage->origin;
  return pv::edits::localToLatLon({*world_.stage->refLat, *world_.stage->refLon}, {place.x, place.z});
}

float EditorHand::angleRoundGizmo(Point point) const {
  return std::atan2(point.y - gizmo_->centre.y, point.x - gizmo_->centre.x);
}

EditorHand::Drag EditorHand::grab(Point point) {
  constexpr float reach = 18;
  const std::optional<PlacedObject> object = selectedObject();
  if (!chosen_.empty() || !object) return Drag::orbit;
  const auto away = [&](Point from) { return std::hypot(point.x - from.x, point.y - from.y); };
  // From afar the handles lie close round the object, which must still be got hold of.
  const auto near = [&](Point handle) { return away(handle) <= std::min(reach, away(gizmo_->centre)); };
  if (gizmo_ && near(gizmo_->turnHandle)) {
    startYaw_ = object->yaw;
    startAngle_ = angleRoundGizmo(point);
    return Drag::turn;
  }
  if (gizmo_ && near(gizmo_->liftHandle)) {
    startLift_ = object->dy;
    return Drag::lift;
  }
  const EditorInstance* hit = instanceAt(point);
  if (!hit || hit->id != selected_) return Drag::orbit;
  pv::float3 foot = hit->place;
  foot.y = world_.ground->heightAt(foot.x, foot.z).value_or(foot.y);
  foot_ = projectToScreen(cameraView(), viewport_, foot).value_or(point);
  return Drag::move;
}

void EditorHand::mouseDown(int button, float x, float y) {
  if (editing()) edits_.document()->endStep();  // a second button ends what the first one moved
  button_ = button;
  press_ = pointer_ = {x, y};
  dragged_ = false;
  drag_ = Drag::none;
  if (editing() && !bikeView_) drag_ = button == 0 ? grab(press_) : Drag::pan;
}

void EditorHand::mouseMove(float x, float y) {
  constexpr float still = 4;  // pixels that a click may move
  if (button_ < 0) return;
  const float dx = x - pointer_.x, dy = y - pointer_.y;
  if (!dragged_ && std::abs(x - press_.x) + std::abs(y - press_.y) <= still) return;
  dragged_ = true;
  pointer_ = {x, y};
  if (editing()) drag(dx, dy);
}

void EditorHand::drag(float dx, float dy) {
  switch (drag_) {
    case Drag::none:
      return;
    case Drag::orbit:
      return camera.orbit(dx, dy);
    case Drag::pan:
      return camera.pan(dx, dy, viewport_, world_.ground.get());
    case Drag::move:
      // By its foot, or a tree that is held by its crown would leap to the ground behind it.
      if (const auto place = placeAt({foot_.x + pointer_.x - press_.x, foot_.y + pointer_.y - press_.y})) {
        changeSelected(
            [&](PlacedObject& object) {
              object.lat = place->lat;
              object.lon = place->lon;
              object.mode = "terrain";
            },
            EditDoc::Step::Continued);
      }
      return;
    case Drag::turn:
      if (!gizmo_) return;
      return changeSelected(
          [&](PlacedObject& object) {
            object.yaw =
                std::remainder(startYaw_ - (angleRoundGizmo(pointer_) - startAngle_), 2 * std::numbers::pi);
          },
          EditDoc::Step::Continued);
    case Drag::lift: {
      const EditorInstance* instance = selectedInstance();
      const pv::CameraView view = cameraView();
      const float away = instance ? pv::length(instance->place - view.eye) : camera.distance;
      const double metresPerPixel = 2 * away * view.tanHalfFov / viewport_.height;
      return changeSelected(
          [&](PlacedObject& object) {
            object.dy = std::clamp(startLift_ + (press_.y - pointer_.y) * metresPerPixel, -2.0, 6.0);
          },
          EditDoc::Step::Continued);
    }
  }
}

void EditorHand::mouseUp(int button) {
  if (button != button_) return;
  button_ = -1;
  drag_ = Drag::none;
  if (!editing()) return;
  if (dragged_) return edits_.document()->endStep();
  if (button == 0) click();
}

void EditorHand::click() {
  if (bikeView_) return leaveBikeView();
  if (chosen_.empty()) {
    const EditorInstance* hit = instanceAt(press_);
    return select(hit ? hit->id : "");
  }
  if (!world_.has(chosen_)) return;  // still on its way
  const auto at = placeAt(press_);
  if (!at) return;
  // The second one of a double click would stand in the first, where nobody sees it.
  constexpr double sameSpot = 2e-6;  // degrees: some 20 cm
  const std::optional<PlacedObject> last = selectedObject();
  if (last && last->asset == chosen_ && std::hypot(last->lat - at->lat, last->lon - at->lon) < sameSpot)
    return;
  place(chosen_, *at);
}

void EditorHand::wheel(float notches) {
  if (editing() && !bikeView_) camera.zoom(notches);
}

}  // namespace pvw
