/*
 * Carries the editor through a frame and describes it to the page. tick() takes the worker's
 * results, moves the camera, rebuilds the instances if they changed, writes a draft that is due
 * and answers where to look from. The instances join the document's objects with the loaded
 * models, and the gizmo, the camera and the triangle count work from them. fillView() copies the
 * state into the view, and also drops a selection whose object is gone.
 */
#include <algorithm>
#include <cmath>
#include <numbers>
#include <tuple>

#include "platform/clock.h"
#include "studio/world_editor.h"

// What the world editor shows in a frame: objects in the world, and the record that its page reads.
namespace pvw {

// Null also for a selected object whose model isn't loaded. The pointer holds until the next
// rebuild.
const EditorInstance* WorldEditor::selectedInstance() const {
  const auto found = std::ranges::find(instances_, selected_, &EditorInstance::id);
  return found == instances_.end() ? nullptr : &*found;
}

void WorldEditor::rebuildInstances() {
  instancesChanged_ = false;
  instances_.clear();
  for (const pv::edits::EditPlacement& placed : document_->objects()) {
    const auto model = models_.find(placed.object.asset);
    // An object without a model is left out of the picture but stays in the document and in the
    // page's list.
    if (model == models_.end() || !model->second) continue;
    instances_.push_back({.id = placed.id,
                          .model = model->second,
                          .object = placed.object,
                          .place = placeOf(placed.object, *stage_, *ground_),
                          .selected = placed.id == selected_});
  }
  // Called with an empty list too, so that the last object vanishes when it is removed.
  if (host_.showObjects) host_.showObjects(buildCreatorBatches(*stage_, instances_));
}

void WorldEditor::refreshGizmo() {
  const EditorInstance* instance = bikeView_ ? nullptr : selectedInstance();
  gizmo_ = instance ? gizmoOf(*instance, cameraView(), viewport_) : std::nullopt;
}

WorldEditor::Look WorldEditor::tick(double seconds, const OrbitCamera::Flight& flight,
                                    pv::Viewport viewport) {
  constexpr float farM = 12;  // the road is not searched in every frame
  // A viewport of 0 by 0 counts as 1 by 1.
  viewport_ = {std::max(viewport.width, 1.0f), std::max(viewport.height, 1.0f)};
  // Before editing() is asked, as a result may change what it answers.
  takeResults();
  if (!editing()) return {};
  if (!bikeView_ && (flight.forward != 0 || flight.strafe != 0 || flight.rise != 0))
    camera.fly(flight, seconds, ground_.get());
  // Before the gizmo, which looks for the selected object among the instances.
  if (instancesChanged_) rebuildInstances();
  // A negative time means that no draft is due. While button_ is 0 or more the draft waits, and a
  // later frame writes it.
  if (draftDue_ >= 0 && platform::nowSeconds() >= draftDue_ && button_ < 0) writeDraft();
  refreshGizmo();

  if (bikeView_) return {.routeDistance = bikeDistance_, .eye = {}, .target = {}};
  Look look{.routeDistance = {}, .free = true, .eye = camera.eye(ground_.get()), .target = camera.lookAt()};
  const pv::float3 at = camera.target;
  // Measured from the last search, so small steps add up. 8 along x and 8 along z is still near;
  // 13 along either one is not. Height doesn't count.
  if (!probe_ || std::abs(at.x - probe_->x) > farM || std::abs(at.z - probe_->z) > farM) {
    probe_ = at;
    const pv::float3 place = at + stage_->origin;
    // Held to one short of the end: a road of 5000 gives 0 to 4999, one shorter than 1 gives 0.
    routeDistance_ = std::clamp(pv::edits::routeDistanceNear(*stage_, place.x, place.z), 0.0,
                                std::max(stage_->roadLine.length() - 1.0, 0.0));
    // Set just in frames that searched; in the others the look has no distance.
    look.routeDistance = routeDistance_;
  }
  return look;
}

std::string WorldEditor::labelOf(const std::string& asset) const {
  const auto entry = std::ranges::find(palette_, asset, &PaletteEntry::id);
  // An asset that the palette lacks is shown by its id.
  return entry == palette_.end() ? asset : entry->label;
}

// The first that applies wins: a hint hides "Saving…", and that hides the text of the last save.
// Without these the line follows from the document: an untouched practice copy with three objects
// is a draft, one with none has nothing placed.
std::string WorldEditor::statusLine() const {
  if (!hint_.empty()) return hint_;
  if (saving_) return "Saving…";
  if (!status_.empty()) return status_;
  const bool any = document_ && document_->objectCount() > 0;
  if (dirty_ || (world_.practice && any)) return "Draft on this PC";
  return any ? "Saved" : "Nothing placed yet";
}

void WorldEditor::fillView(EditorView& view) {
  view.active = state_ != State::closed;
  view.ready = state_ == State::ready;
  view.error = state_ == State::failed ? error_ : "";
  view.world = world_.id;
  view.practice = world_.practice;
  // The sample is a practice copy too, so it must be asked for first.
  view.banner = world_.sample     ? "Sample · nothing here is published"
                : world_.practice ? "Practice · nothing here is published"
                                  : world_.title;
  view.palette = palette_;
  view.assetsReady = !palette_.empty();
  view.closePrompt = closePrompt_;
  view.saving = saving_;
  view.statusLine = statusLine();
  view.canUndo = document_ && document_->canUndo();
  view.canRedo = document_ && document_->canRedo();
  view.routeDistance = bikeView_ ? bikeDistance_ : routeDistance_;
  view.routeLength = stage_ ? stage_->roadLine.length() : 0;
  view.bikeView = bikeView_;

  view.triangles = 0;
  // Counted for each placed object: a model of 2000 triangles that stands three times adds 6000.
  // Models still on their way add nothing yet.
  for (const EditorInstance& instance : instances_) view.triangles += instance.model->triangles;
  view.weightWarning = pv::edits::weightWarning(view.triangles);
  view.objects.clear();
  if (document_)
    for (const pv::edits::EditPlacement& placed : document_->objects())
      view.objects.push_back({placed.id, labelOf(placed.object.asset)});
  // The id decides between equal labels, so that two objects of one asset don't swap places in the
  // list.
  std::ranges::sort(view.objects, {}, [](const EditorView::Object& o) { return std::tie(o.label, o.id); });

  view.chosenAsset = chosen_;
  view.chosenLabel = labelOf(chosen_);
  const auto chosen = models_.find(chosen_);
  // An entry alone isn't enough, as it may hold no model.
  view.chosenReady = chosen != models_.end() && chosen->second;

  const std::optional<pv::edits::PlacedObject> object = selectedObject();
  if (!object) selected_.clear();  // an undo may have taken it away
  view.selected = selected_;
  view.gizmoVisible = object && gizmo_;
  view.gizmo = gizmo_.value_or(Gizmo{});
  // The fields below are left untouched then, so they mean something only with a selection.
  if (!object) return;
  view.selectedLabel = labelOf(object->asset);
  view.selectedYaw = object->yaw * 180 / std::numbers::pi;
  view.selectedScale = object->scale;
  view.selectedLift = object->dy;
  const auto entry = std::ranges::find(palette_, object->asset, &PaletteEntry::id);
  // An asset that the palette lacks counts as neither card nor heavy.
  view.selectedIsCard = entry != palette_.end() && entry->card;
  view.selectedIsHeavy = entry != palette_.end() && entry->heavy;
}

}  // namespace pvw
