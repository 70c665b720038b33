/*
 * Turns clicks and key presses into changes of the document, the selection, the camera and the
 * closing flags. clicks() and keyDown() lead to the same small methods; keyDown() and the clicks
 * that edit ask editing() first, as those methods use the document or the stage. A new selection
 * just marks the instances as changed, and tick() rebuilds them later. Closing, too, is a flag
 * that is raised here or once a save has ended.
 */
#include <algorithm>
#include <cmath>
#include <numbers>

#include "platform/keys.h"
#include "studio/world_editor.h"
#include "ui/clicks.h"
#include "ui/registry.h"

// What the interface and the keys ask of the world editor.
namespace pvw {

using pv::edits::EditDoc;
using pv::edits::PlacedObject;

// Looked up anew by id in each call, so an object that an undo took away gives none.
std::optional<PlacedObject> WorldEditor::selectedObject() const {
  return document_ && !selected_.empty() ? document_->find(selected_) : std::nullopt;
}

void WorldEditor::select(const std::string& id) {
  if (id == selected_) return;
  selected_ = id;
  // Each instance carries its own selected flag, so a new selection needs a rebuild.
  instancesChanged_ = true;
}

void WorldEditor::choose(const std::string& asset) {
  chosen_ = asset;
  hint_.clear();
  select("");
  // Asked for before anything is placed, so that the model can be there when the rider places it.
  requestModel(asset);
  log("tap", pv::Json::object().set("label", "Editor asset").set("asset", asset));
}

// Returns the new object's id, or "" without a document. The yaw is in radians. Until its model
// has arrived the object is in the document but not in the picture, as rebuildInstances() leaves
// it out.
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
  // A copy, since select("") empties selected_ before the object is removed.
  const std::string id = selected_;
  select("");
  if (!id.empty()) document_->remove(id);
}

void WorldEditor::duplicateSelected() {
  constexpr double besideM = 2;
  const std::string copy = selected_.empty() ? "" : document_->duplicate(selected_, besideM);
  // The copy becomes the selection, so a second call duplicates the copy and not the first object.
  // If none was made, the selection stays.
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
        // The slider speaks degrees and the document radians: 90 becomes 1.571. fillView() turns
        // it back.
        if (action.text == "yaw") object.yaw = action.value * std::numbers::pi / 180;
        // Values beyond the ends are held there: a size of 5 becomes 4, a lift of -3 becomes -2.
        if (action.text == "size") object.scale = std::clamp(action.value, 0.2, 4.0);
        if (action.text == "lift") object.dy = std::clamp(action.value, -2.0, 6.0);
      },
      EditDoc::Step::Continued);
  // Index 1 means that more values follow. Any other ends the step, so that the next drag is
  // undone by itself.
  if (action.index != 1) document_->endStep();
}

// Needs an instance, not just a selection: while the model is on its way the camera stays where it
// is.
void WorldEditor::centreOnSelected() {
  const EditorInstance* instance = selectedInstance();
  if (!instance) return;
  camera.target = instance->place;
  // Three heights away, but at least 8: a height of 2 gives 8, a height of 5 gives 15.
  camera.distance = std::max(3 * instance->height(), 8.0f);
  camera.clamp();
}

void WorldEditor::toggleBikeView() {
  if (bikeView_) return leaveBikeView();
  constexpr double behindM = 25;  // so that what the camera looks at lies ahead
  const pv::float3 at = camera.target + stage_->origin;
  // The target is relative to the stage's origin, hence the sum above. A nearest point at 100
  // starts the view at 75, one at 10 starts it at 0.
  bikeDistance_ = std::max(pv::edits::routeDistanceNear(*stage_, at.x, at.z) - behindM, 0.0);
  bikeView_ = true;
}

void WorldEditor::leaveBikeView() {
  bikeView_ = false;
  // Without a probe the next tick() searches the road again and reports the distance, even if the
  // camera has not moved.
  probe_.reset();
}

void WorldEditor::requestClose() {
  // A practice copy is closed without a question, as save() would not publish it anyway.
  const bool asks = document_ && dirty_ && !world_.practice;
  (asks ? closePrompt_ : closeRequested_) = true;
}

std::vector<Click> WorldEditor::clicks() {
  using Sent = const UiAction&;
  // These work in any state, so that a world that failed to open can still be closed.
  const auto always = [](std::string_view word, auto act) { return Click{Action::Editor, word, act}; };
  const auto editing = [this](std::string_view word, auto act) {
    // editing() is asked when the click arrives, not when the list is made. The list holds this
    // editor's pointer and must not outlive it.
    return Click{Action::Editor, word, [this, act](Sent sent) {
                   if (this->editing()) act(sent);
                 }};
  };
  return {always("browser", [](Sent) {}),  // "Add an object" was left: the interface has done it
          always("close", [this](Sent) { requestClose(); }),
          always("close-save",
                 [this](Sent) {
                   closePrompt_ = false;
                   // Set before save(), which for a practice copy reads it at once. A failed save
                   // clears it, and the editor stays open.
                   closeAfterSave_ = true;
                   save();
                 }),
          always("close-draft",
                 [this](Sent) {
                   closePrompt_ = false;
                   closeRequested_ = true;  // closing writes the draft
                 }),
          always("close-cancel", [this](Sent) { closePrompt_ = false; }),

          editing("save", [this](Sent) { save(); }),
          editing("undo", [this](Sent) { document_->undo(); }),
          editing("redo", [this](Sent) { document_->redo(); }),
          editing("choose", [this](Sent sent) { choose(sent.text2); }),
          editing("done-placing", [this](Sent) { chosen_.clear(); }),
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
                    camera.focusRoute(stage_->roadLine, static_cast<float>(sent.value));
                    leaveBikeView();
                  }),
          editing("yaw", [this](Sent sent) { dragSlider(sent); }),
          editing("size", [this](Sent sent) { dragSlider(sent); }),
          editing("lift", [this](Sent sent) { dragSlider(sent); })};
}

// Answers whether the key was used; one that had nothing to act on is left to the caller.
bool WorldEditor::keyDown(const KeyPress& press) {
  if (!editing()) return false;
  const bool selected = !selected_.empty();
  const auto done = [](bool wanted, auto act) {
    if (wanted) act();
    return wanted;
  };
  if (press.key == platform::keyDelete) return done(selected, [&] { removeSelected(); });
  if (press.key == platform::keyEscape) {
    // One layer for each press, as || stops at the first that applies: with the bike view open and
    // an object selected, the first Escape leaves the view and the second deselects.
    return done(bikeView_, [&] { leaveBikeView(); }) || done(!chosen_.empty(), [&] { chosen_.clear(); }) ||
           done(selected, [&] { select(""); });
  }
  // Before the plain keys, since D and S mean something else there.
  if (press.control) {
    switch (press.key) {
      case 'D':
        return done(selected, [&] { duplicateSelected(); });
      case 'S':
        // A held key saves once; its repeats are not taken.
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
