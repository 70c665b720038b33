#pragma once
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "pv/edits/place_objects.h"
#include "studio/editor_view.h"
#include "studio/orbit_camera.h"

// The placed objects as the world editor draws and picks them. Points are relative to the stage's origin.
namespace pvw {

// An asset that is here to be drawn.
struct EditorModel {
  pv::edits::CreatorAsset asset;
  std::shared_ptr<const pv::ModelVariant> variant;  // null for a card
  std::int32_t triangles = 2;
  float height = 1, radius = 0.5f;  // metres, at scale 1
};
// Null when it cannot be had.
std::shared_ptr<const EditorModel> loadEditorModel(const pv::edits::CreatorAsset& asset, pv::Files& files);

std::vector<PaletteEntry> makePalette(const std::vector<pv::edits::CreatorAsset>& assets);
std::string labelIn(const std::vector<PaletteEntry>& palette,
                    const std::string& asset);  // else the asset's id

struct EditorInstance {
  std::string id;
  std::shared_ptr<const EditorModel> model;
  pv::edits::PlacedObject object;
  pv::float3 place;
  bool selected = false;

  float height() const;  // metres as placed
  float radius() const;
};
pv::float3 placeOf(const pv::edits::PlacedObject& object, const pv::SceneData& stage,
                   const StageGround& ground);

// The one that the ray meets first.
const EditorInstance* pickInstance(const std::vector<EditorInstance>& instances, pv::float3 from,
                                   pv::float3 direction);

// The selected object is lighter than the others.
pv::CreatorBatches buildCreatorBatches(const pv::SceneData& stage,
                                       const std::vector<EditorInstance>& instances);

// None when one of the handles is out of sight.
std::optional<Gizmo> gizmoOf(const EditorInstance& instance, const pv::CameraView& view,
                             pv::Viewport viewport);

}  // namespace pvw
