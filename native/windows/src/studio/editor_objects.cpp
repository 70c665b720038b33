#include "studio/editor_objects.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace pvw {
namespace {

constexpr std::int32_t heavyTriangles = 20000;

void measure(EditorModel& model) {
  model.height = model.radius = 0;
  for (const pv::GLB::Mesh& mesh : model.variant->meshes) {
    for (const pv::GLB::Vertex& vertex : mesh.vertices) {
      model.height = std::max(model.height, vertex.position.y);
      model.radius = std::max({model.radius, std::abs(vertex.position.x), std::abs(vertex.position.z)});
    }
  }
}

struct Span {
  float from = 0, to = std::numeric_limits<float>::max();

  // What of it lies between two planes across one axis. False when nothing does.
  bool cut(float origin, float direction, float least, float most) {
    if (std::abs(direction) < 1e-7f) return origin >= least && origin <= most;
    const float a = (least - origin) / direction, b = (most - origin) / direction;
    from = std::max(from, std::min(a, b));
    to = std::min(to, std::max(a, b));
    return from <= to;
  }
};

}  // namespace

std::shared_ptr<const EditorModel> loadEditorModel(const pv::edits::CreatorAsset& asset, pv::Files& files) {
  const auto path = files.fetch(asset.url, false);
  if (!path) return nullptr;
  auto model = std::make_shared<EditorModel>();
  model->asset = asset;
  if (asset.card) {
    model->height = asset.frameHeight;
    model->radius = asset.frameWidth / 2;
    return model;
  }
  model->variant = pv::edits::makeModelVariant(asset.id, pv::GLB::load(*path));
  if (!model->variant) return nullptr;
  model->triangles = model->variant->triangleCount;
  measure(*model);
  return model;
}

std::vector<PaletteEntry> makePalette(const std::vector<pv::edits::CreatorAsset>& assets) {
  std::vector<PaletteEntry> palette;
  for (const pv::edits::CreatorAsset& asset : assets) {
    palette.push_back({.id = asset.id,
                       .label = asset.name.empty() ? asset.id : asset.name,
                       .kind = asset.kind,
                       .category = pv::edits::assetCategory(asset.kind),
                       .card = asset.card,
                       .heavy = !asset.card && asset.triangles > heavyTriangles,
                       .triangles = asset.triangles});
  }
  return palette;
}

std::string labelIn(const std::vector<PaletteEntry>& palette, const std::string& asset) {
  const auto entry = std::ranges::find(palette, asset, &PaletteEntry::id);
  return entry == palette.end() ? asset : entry->label;
}

float EditorInstance::height() const {
  return model->height * static_cast<float>(object.scale);
}
float EditorInstance::radius() const {
  return model->radius * static_cast<float>(object.scale);
}

pv::float3 placeOf(const pv::edits::PlacedObject& object, const pv::SceneData& stage,
                   const StageGround& ground) {
  pv::edits::GroundPoint point;
  if (stage.refLat && stage.refLon)
    point = pv::edits::latLonToLocal({*stage.refLat, *stage.refLon}, {object.lat, object.lon});
  const auto x = static_cast<float>(point.x), z = static_cast<float>(point.z);
  pv::float3 place = {x - stage.origin.x, -stage.origin.y, z - stage.origin.z};
  if (object.onGround()) {
    const auto height = ground.heightAt(place.x, place.z);
    place.y = height
                  ? *height
                  : stage.roadLine.pointAt(static_cast<float>(pv::edits::routeDistanceNear(stage, x, z))).y;
  }
  place.y += static_cast<float>(object.dy);
  return place;
}

const EditorInstance* pickInstance(const std::vector<EditorInstance>& instances, pv::float3 from,
                                   pv::float3 direction) {
  const EditorInstance* picked = nullptr;
  float nearest = std::numeric_limits<float>::max();
  for (const EditorInstance& instance : instances) {
    const float w = std::max(instance.radius(), 0.35f), h = std::max(instance.height(), 0.5f);
    const pv::float3 at = instance.place;
    Span span;
    if (!span.cut(from.x, direction.x, at.x - w, at.x + w) ||
        !span.cut(from.y, direction.y, at.y, at.y + h) || !span.cut(from.z, direction.z, at.z - w, at.z + w))
      continue;
    // To the middle, where a tree is drawn: what stands before it, under its crown, isn't hidden.
    float away = (at.x - from.x) * direction.x + (at.z - from.z) * direction.z;
    if (away < 0 && span.from == 0) continue;  // behind an eye that is in its crown
    // Seen from above, the middle may lie behind the eye too: such a one comes after all others.
    if (away < 0) away = 1e5f + span.from;
    if (away >= nearest) continue;
    nearest = away;
    picked = &instance;
  }
  return picked;
}

pv::CreatorBatches buildCreatorBatches(const pv::SceneData& stage,
                                       const std::vector<EditorInstance>& instances) {
  pv::edits::CreatorSorter sorter;
  for (const EditorInstance& instance : instances) {
    const pv::float3 place = instance.place + stage.origin;
    pv::CardInstance drawn = pv::edits::placedInstance(instance.model->asset, instance.object, place);
    if (instance.selected) drawn.tint = {1.9f, 1.45f, 1.15f, 1};
    sorter.add(instance.model->asset, instance.model->variant,
               pv::edits::routeDistanceNear(stage, place.x, place.z), drawn);
  }
  return sorter.take();
}

std::optional<Gizmo> gizmoOf(const EditorInstance& instance, const pv::CameraView& view,
                             pv::Viewport viewport) {
  pv::float3 ahead = {view.forward.x, 0, view.forward.z};
  ahead = pv::length(ahead) < 1e-4f ? pv::float3{1, 0, 0} : pv::normalize(ahead);
  const float radius = std::max(instance.radius() * 1.15f, 0.6f);
  const auto seen = [&](pv::float3 offset) {
    return projectToScreen(view, viewport, instance.place + offset);
  };
  const auto centre = seen({}), side = seen(pv::float3{-ahead.z, 0, ahead.x} * radius),
             far = seen(ahead * radius), top = seen({0, std::max(instance.height(), 0.5f), 0});
  if (!centre || !side || !far || !top) return std::nullopt;
  Gizmo gizmo;
  gizmo.centre = *centre;
  gizmo.radii = {std::max(std::abs(side->x - centre->x), 18.0f),
                 std::max(std::abs(far->y - centre->y), 8.0f)};
  gizmo.turnHandle = {centre->x + gizmo.radii.x, centre->y};
  gizmo.liftHandle = {top->x, std::min(centre->y - 30, top->y) - 26};
  return gizmo;
}

}  // namespace pvw
