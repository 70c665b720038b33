#include <algorithm>
#include <cmath>
#include <numbers>

#include "platform/keys.h"
#include "studio/world_editor.h"
#include "ui/registry.h"

// What the interface and the keys ask of the world editor.
namespace pvw {

using pv::edits::EditDoc;
using pv::edits::PlacedObject;

std::optional<PlacedObject> WorldEditor::selectedObject() const {
  return document_ && !selected_.empty() ? document_->find(selected_) : std::nullopt;
}

void WorldEditor::select(const std::string& id) {
  if (id == selected_) return;
  selected_ = id;
  instancesChanged_ = true;
}

void WorldEditor::choose(const std::string& asset) {
  chosen_ = asset;
  hint_.clear();
  select("");
  requestModel(asset);
  log("tap", pv::Json::object().set("label", "Editor asset").set("asset", asset));
}

std::string WorldEditor::place(const std::string& asset, const pv::edits::LatLon& at, double yaw,
                               double scale) {
  if (!document_) return "";
  const std::string id =
      document_->add({.asset = asset, .lat = at.lat, .lon = at.lon, .yaw = yaw, .scale = scale});
  requestModel(asset);
  select(id);
  log("editor-place", pv::Json::object().set("asset", asset));
  return id;
}

void WorldEditor::removeSelected() {
  const std::string id = selected_;
  select("");
  if (!id.empty()) document_->remove(id);
}

void WorldEditor::duplicateSelected() {
  constexpr double besideM = 2;
  const std::string copy = selected_.empty() ? "" : document_->duplicate(selected_, besideM);
  if (!copy.empty()) select(copy);
}

void WorldEditor::snapSelected() {
  changeSelected([](PlacedObject& object) {
    object.mode = "terrain";
    object.dy = object.tilt = 0;
  });
}

// A slider sends many values and, with index 0, a last one: together one step back.
void WorldEditor::dragSlider(const UiAction& action) {
  changeSelected(
      [&](PlacedObject& object) {
        if (action.text == "yaw") object.yaw = action.value * std::numbers::pi / 180;
        if (action.text == "size") object.scale = std::clamp(action.value, 0.2, 4.0);
        if (action.text == "lift") object.dy = std::clamp(action.value, -2.0, 6.0);
      },
      EditDoc::Step::Continued);
  if (action.index != 1) document_->endStep();
}

void WorldEditor::centreOnSelected() {
  const EditorInstance* instance = selectedInstance();
  if (!instance) return;
  camera.target = instance->place;
  camera.distance = std::max(3 * instance->height(), 8.0f);
  camera.clamp();
}

void WorldEditor::toggleBikeView() {
  if (bikeView_) return leaveBikeView();
  constexpr double behindM = 25;  // so that what the camera looks at lies ahead
  const pv::float3 at = camera.target + stage_->origin;
  bikeDistance_ = std::max(pv::edits::routeDistanceNear(*stage_, at.x, at.z) - behindM, 0.0);
  bikeView_ = true;
}

void WorldEditor::leaveBikeView() {
  bikeView_ = false;
  probe_.reset();
}

void WorldEditor::requestClose() {
  const bool asks = document_ && dirty_ && !world_.practice;
  (asks ? closePrompt_ : closeRequested_) = true;
}

bool WorldEditor::handleAction(const UiAction& action) {
  struct Row {
    std::string_view name;
    void (*act)(WorldEditor& editor, const UiAction& action);
  };
  static constexpr Row always[] = {
      {"close", [](WorldEditor& editor, const UiAction&) { editor.requestClose(); }},
      {"close-save",
       [](WorldEditor& editor, const UiAction&) {
         editor.closePrompt_ = false;
         editor.closeAfterSave_ = true;
         editor.save();
       }},
      {"close-draft",
       [](WorldEditor& editor, const UiAction&) {
         editor.closePrompt_ = false;
         editor.closeRequested_ = true;  // closing writes the draft
       }},
      {"close-cancel", [](WorldEditor& editor, const UiAction&) { editor.closePrompt_ = false; }},
  };
  static constexpr Row whileEditing[] = {
      {"save", [](WorldEditor& editor, const UiAction&) { editor.save(); }},
      {"undo", [](WorldEditor& editor, const UiAction&) { editor.document_->undo(); }},
      {"redo", [](WorldEditor& editor, const UiAction&) { editor.document_->redo(); }},
      {"choose", [](WorldEditor& editor, const UiAction& sent) { editor.choose(sent.text2); }},
      {"done-placing", [](WorldEditor& editor, const UiAction&) { editor.chosen_.clear(); }},
      {"select",
       [](WorldEditor& editor, const UiAction& sent) {
         editor.select(sent.text2);
         editor.centreOnSelected();
       }},
      {"deselect", [](WorldEditor& editor, const UiAction&) { editor.select(""); }},
      {"delete", [](WorldEditor& editor, const UiAction&) { editor.removeSelected(); }},
      {"duplicate", [](WorldEditor& editor, const UiAction&) { editor.duplicateSelected(); }},
      {"snap", [](WorldEditor& editor, const UiAction&) { editor.snapSelected(); }},
      {"centre", [](WorldEditor& editor, const UiAction&) { editor.centreOnSelected(); }},
      {"bike", [](WorldEditor& editor, const UiAction&) { editor.toggleBikeView(); }},
      {"route",
       [](WorldEditor& editor, const UiAction& sent) {
         editor.camera.focusRoute(editor.stage_->roadLine, static_cast<float>(sent.value));
         editor.leaveBikeView();
       }},
      {"yaw", [](WorldEditor& editor, const UiAction& sent) { editor.dragSlider(sent); }},
      {"size", [](WorldEditor& editor, const UiAction& sent) { editor.dragSlider(sent); }},
      {"lift", [](WorldEditor& editor, const UiAction& sent) { editor.dragSlider(sent); }},
  };
  for (const Row& row : always)
    if (row.name == action.text) return row.act(*this, action), true;
  for (const Row& row : whileEditing) {
    if (row.name != action.text) continue;
    if (editing()) row.act(*this, action);
    return true;
  }
  return false;
}

bool WorldEditor::keyDown(const KeyPress& press) {
  if (!editing()) return false;
  const bool selected = !selected_.empty();
  const auto done = [](bool wanted, auto act) {
    if (wanted) act();
    return wanted;
  };
  if (press.key == platform::keyDelete) return done(selected, [&] { removeSelected(); });
  if (press.key == platform::keyEscape) {
    return done(bikeView_, [&] { leaveBikeView(); }) || done(!chosen_.empty(), [&] { chosen_.clear(); }) ||
           done(selected, [&] { select(""); });
  }
  if (press.control) {
    switch (press.key) {
      case 'D':
        return done(selected, [&] { duplicateSelected(); });
      case 'S':
        return done(!press.repeat, [&] { save(); });
      case 'Y':
        return done(true, [&] { document_->redo(); });
      case 'Z':
        return done(true, [&] { press.shift ? document_->redo() : document_->undo(); });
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

}  // namespace pvw
