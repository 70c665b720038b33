#include "studio/editor_hand.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "platform/keys.h"
#include "platform/window.h"
#include "toolbox/client_log.h"
#include "ui/clicks.h"
#include "ui/registry.h"
#include "ui/ui_numbers.h"

namespace pvw {

using pv::edits::EditDoc;
using pv::edits::PlacedObject;

void EditorHand::begin(double atM) {
  camera = {};
  camera.focusRoute(world_.stage->roadLine, static_cast<float>(atM));
  routeDistance_ = atM;
  probe_.reset();
}

void EditorHand::letGo() {
  selected_.clear();
  chosen_.clear();
  bikeView_ = false;
  button_ = -1;
  gizmo_.reset();
}

// --- what is selected, and what is placed next ---

std::optional<PlacedObject> EditorHand::selectedObject() const {
  return edits_.document() && !selected_.empty() ? edits_.document()->find(selected_) : std::nullopt;
}

const EditorInstance* EditorHand::selectedInstance() const {
  const auto found = std::ranges::find(world_.objects, selected_, &EditorInstance::id);
  return found == world_.objects.end() ? nullptr : &*found;
}

void EditorHand::choose(const std::string& asset) {
  chosen_ = asset;
  select("");
  log_.event("tap", pv::Json::object().set("label", "Editor asset").set("asset", asset));
}

std::string EditorHand::place(const std::string& asset, const pv::edits::LatLon& at, double yaw,
                              double scale) {
  if (!edits_.document()) return "";
  const std::string id =
      edits_.document()->add({.asset = asset, .lat = at.lat, .lon = at.lon, .yaw = yaw, .scale = scale});
  select(id);
  log_.event("editor-place", pv::Json::object().set("asset", asset));
  return id;
}

void EditorHand::removeSelected() {
  const std::string id = selected_;
  select("");
  if (!id.empty()) edits_.document()->remove(id);
}

void EditorHand::duplicateSelected() {
  constexpr double besideM = 2;
  const std::string copy = selected_.empty() ? "" : edits_.document()->duplicate(selected_, besideM);
  if (!copy.empty()) select(copy);
}

void EditorHand::snapSelected() {
  changeSelected([](PlacedObject& object) {
    object.mode = "terrain";
    object.dy = object.tilt = 0;
  });
}

// A slider sends many values and, with index 0, a last one: together one step back.
void EditorHand::dragSlider(const UiAction& action) {
  changeSelected(
      [&](PlacedObject& object) {
        if (action.text == "yaw") object.yaw = action.value * std::numbers::pi / 180;
        if (action.text == "size") object.scale = std::clamp(action.value, 0.2, 4.0);
        if (action.text == "lift") object.dy = std::clamp(action.value, -2.0, 6.0);
      },
      EditDoc::Step::Continued);
  if (action.index != 1) edits_.document()->endStep();
}

void EditorHand::centreOnSelected() {
  const EditorInstance* instance = selectedInstance();
  if (!instance) return;
  camera.target = instance->place;
  camera.distance = std::max(3 * instance->height(), 8.0f);
  camera.clamp();
}

void EditorHand::toggleBikeView() {
  if (bikeView_) return leaveBikeView();
  constexpr double behindM = 25;  // so that what the camera looks at lies ahead
  const pv::float3 at = camera.target + world_.stage->origin;
  bikeDistance_ = std::max(pv::edits::routeDistanceNear(*world_.stage, at.x, at.z) - behindM, 0.0);
  bikeView_ = true;
}

void EditorHand::leaveBikeView() {
  bikeView_ = false;
  probe_.reset();
}

// --- what the interface and the keys ask for ---

std::vector<Click> EditorHand::clicks() {
  using Sent = const UiAction&;
  const auto editing = [this](std::string_view word, auto act) {
    return Click{Action::Editor, word, [this, act](Sent sent) {
                   if (this->editing()) act(sent);
                 }};
  };
  return {editing("undo", [this](Sent) { edits_.document()->undo(); }),
          editing("redo", [this](Sent) { edits_.document()->redo(); }),
          editing("done-placing", [this](Sent) { chooseNone(); }),
          editing("select",
                  [this](Sent sent) {
                    select(sent.text2);
                    centreOnSelected();
                  }),
          editing("deselect", [this](Sent) { select(""); }),
          editing("delete", [this](Sent) { removeSelected(); }),
          editing("duplicate", [this](Sent) { duplicateSelected(); }),
          editing("snap", [this](Sent) { snapSelected(); }),
          editing("centre", [this](Sent) { centreOnSelected(); }),
          editing("bike", [this](Sent) { toggleBikeView(); }),
          editing("route",
                  [this](Sent sent) {
                    camera.focusRoute(world_.stage->roadLine, static_cast<float>(sent.value));
                    leaveBikeView();
                  }),
          editing("yaw", [this](Sent sent) { dragSlider(sent); }),
          editing("size", [this](Sent sent) { dragSlider(sent); }),
          editing("lift", [this](Sent sent) { dragSlider(sent); })};
}

bool EditorHand::keyDown(const KeyPress& press) {
  if (!editing()) return false;
  const bool selected = !selected_.empty();
  const auto done = [](bool wanted, auto act) {
    if (wanted) act();
    return wanted;
  };
  if (press.key == platform::keyDelete) return done(selected, [&] { removeSelected(); });
  if (press.key == platform::keyEscape) {
    return done(bikeView_, [&] { leaveBikeView(); }) || done(!chosen_.empty(), [&] { chooseNone(); }) ||
           done(selected, [&] { select(""); });
  }
  if (press.control) {
    switch (press.key) {
      case 'D':
        return done(selected, [&] { duplicateSelected(); });
      case 'S':
        return done(!press.repeat, [&] { edits_.save(); });
      case 'Y':
        return done(true, [&] { edits_.document()->redo(); });
      case 'Z':
        return done(true, [&] { press.shift ? edits_.document()->redo() : edits_.document()->undo(); });
      default:
        return false;
    }
  }
  switch (press.key) {
    case 'F':
      return done(selected, [&] { centreOnSelected(); });
    case 'B':
      return done(!press.repeat, [&] { toggleBikeView(); });
    case 'A':
    case 'D':
    case 'E':
    case 'Q':
    case 'S':
    case 'W':
      return true;  // held, they fly the camera
    default:
      return false;
  }
}

OrbitCamera::Flight EditorHand::heldFlight(const platform::Window& window) const {
  if (window.keyHeld(platform::keyControl)) return {};
  const auto held = [&](int letter, int arrow) {
    return window.keyHeld(letter) || window.keyHeld(arrow) ? 1.0f : 0.0f;
  };
  const bool free = selected_.empty();  // else D belongs to the object
  const float speed = window.keyHeld(platform::keyShift) ? 4 : 1;
  return {.forward = speed * (held('W', platform::keyUp) - held('S', platform::keyDown)),
          .strafe = speed * (held(free ? int{'D'} : platform::keyRight, platform::keyRight) -
                             held('A', platform::keyLeft)),
          .rise = held('E', 'E') - held('Q', 'Q')};
}

// --- once a frame ---

EditorLook EditorHand::look(double seconds, const OrbitCamera::Flight& flight, pv::Viewport viewport) {
  constexpr float farM = 12;  // the road is not searched in every frame
  viewport_ = {std::max(viewport.width, 1.0f), std::max(viewport.height, 1.0f)};
  const StageGround* ground = world_.ground.get();
  if (!bikeView_ && (flight.forward != 0 || flight.strafe != 0 || flight.rise != 0))
    camera.fly(flight, seconds, ground);
  const EditorInstance* instance = bikeView_ ? nullptr : selectedInstance();
  gizmo_ = instance ? gizmoOf(*instance, cameraView(), viewport_) : std::nullopt;

  if (bikeView_) return {.routeDistance = bikeDistance_, .eye = {}, .target = {}, .objects = {}};
  EditorLook look{
      .routeDistance = {}, .free = true, .eye = camera.eye(ground), .target = camera.lookAt(), .objects = {}};
  const pv::float3 at = camera.target;
  if (!probe_ || std::abs(at.x - probe_->x) > farM || std::abs(at.z - probe_->z) > farM) {
    probe_ = at;
    const pv::float3 place = at + world_.stage->origin;
    routeDistance_ = std::clamp(pv::edits::routeDistanceNear(*world_.stage, place.x, place.z), 0.0,
                                std::max(world_.stage->roadLine.length() - 1.0, 0.0));
    look.routeDistance = routeDistance_;
  }
  return look;
}

void EditorHand::fillView(EditorView& view) {
  view.routeDistance = alongM();
  view.routeLength = world_.stage ? world_.stage->roadLine.length() : 0;
  view.bikeView = bikeView_;
  view.chosenAsset = chosen_;
  view.chosenLabel = labelIn(view.palette, chosen_);
  view.chosenReady = world_.has(chosen_);

  const std::optional<PlacedObject> object = selectedObject();
  if (!object) selected_.clear();  // an undo may have taken it away
  view.selected = selected_;
  view.gizmoVisible = object && gizmo_;
  view.gizmo = gizmo_.value_or(Gizmo{});
  if (!object) return;
  view.selectedLabel = labelIn(view.palette, object->asset);
  view.selectedYaw = object->yaw * 180 / std::numbers::pi;
  view.selectedScale = object->scale;
  view.selectedLift = object->dy;
  const auto entry = std::ranges::find(view.palette, object->asset, &PaletteEntry::id);
  view.selectedIsCard = entry != view.palette.end() && entry->card;
  view.selectedIsHeavy = entry != view.palette.end() && entry->heavy;
}

}  // namespace pvw
