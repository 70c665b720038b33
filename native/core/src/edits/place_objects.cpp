#include "pv/edits/place_objects.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <map>
#include <set>
#include <utility>

#include "pv/edits/ground_index.h"

namespace pv::edits {
namespace {

constexpr double segmentM = 200;

class Placer {
 public:
  Placer(const SceneData& stage, const Json& library, Files& files, CreatorObjectsReport& report)
      : stage_(stage), library_(readAssetLibrary(library)), files_(files), report_(report) {}

  bool ready() {
    if (!stage_.refLat || !stage_.refLon) {
      report_.notes.push_back("the world has no geographic datum: placed objects cannot be resolved");
    } else if (library_.empty()) {
      report_.notes.push_back("the asset library could not be read");
    }
    return report_.notes.empty();
  }

  void place(const PlacedObject& object) {
    const CreatorAsset* asset = findAsset(library_, object.asset);
    if (!asset) {
      ++report_.unknownAssets;
      if (unknown_.insert(object.asset).second)
        report_.notes.push_back("not in the library: " + object.asset);
      return;
    }
    const std::shared_ptr<const ModelVariant> model = asset->card ? nullptr : modelOf(*asset);
    if (!asset->card && !model) {
      ++report_.failedAssets;
      return;
    }
    const GroundPoint point = latLonToLocal({*stage_.refLat, *stage_.refLon}, {object.lat, object.lon});
    const auto x = static_cast<float>(point.x), z = static_cast<float>(point.z);
    const double distance = routeDistanceNear(stage_, x, z);
    const float ground = object.onGround() ? groundAt(x, z, distance) : 0;
    sorter_.add(*asset, model, distance,
                placedInstance(*asset, object, {x, ground + static_cast<float>(object.dy), z}));
    ++report_.drawn;
    report_.triangles += model ? model->triangleCount : 2;
  }

  CreatorBatches take() {
    CreatorBatches batches = sorter_.take();
    report_.models = static_cast<std::int32_t>(batches.models.size());
    report_.cards = static_cast<std::int32_t>(batches.cards.size());
    batches.objectCount = report_.objects;
    return batches;
  }

 private:
  // Each is tried once.
  std::shared_ptr<const ModelVariant> modelOf(const CreatorAsset& asset) {
    const auto [entry, isNew] = models_.emplace(asset.id, nullptr);
    if (!isNew) return entry->second;
    if (const auto path = files_.fetch(asset.url, false))
      entry->second = makeModelVariant(asset.id, GLB::load(*path));
    if (!entry->second) report_.notes.push_back("could not load " + asset.url);
    return entry->second;
  }

  float groundAt(float x, float z, double distance) {
    if (!ground_) ground_.emplace(stage_);
    if (const auto height = ground_->heightAt(x, z)) return *height;
    ++report_.offGround;
    return stage_.roadLine.pointAt(static_cast<float>(distance)).y + stage_.origin.y;
  }

  const SceneData& stage_;
  const std::vector<CreatorAsset> library_;
  Files& files_;
  CreatorObjectsReport& report_;
  CreatorSorter sorter_;
  std::map<std::string, std::shared_ptr<const ModelVariant>> models_;
  std::set<std::string> unknown_;
  std::optional<GroundIndex> ground_;  // only when something stands on it
};

}  // namespace

CreatorBatches placeCreatorObjects(const SceneData& stage, const Json& document, const Json& library,
                                   Files& files, CreatorObjectsReport& report) {
  const std::vector<EditPlacement> placements = readEditPlacements(document);
  report.objects = static_cast<std::int32_t>(placements.size());
  if (placements.empty()) return {};
  Placer placer(stage, library, files, report);
  if (!placer.ready()) return {};
  for (const EditPlacement& placement : placements) placer.place(placement.object);
  return placer.take();
}

void CreatorSorter::add(const CreatorAsset& asset, const std::shared_ptr<const ModelVariant>& model,
                        double routeDistance, const CardInstance& instance) {
  Group& group = groups_[{asset.id, static_cast<int>(std::floor(routeDistance / segmentM))}];
  if (group.instances.empty()) {
    group.asset = asset;
    group.model = model;
  }
  group.instances.push_back(instance);
  ++count_;
}

CreatorBatches CreatorSorter::take() {
  CreatorBatches batches;
  for (auto& [key, group] : groups_) {
    if (group.model) {
      batches.models.push_back({.model = group.model,
                                .instances = std::move(group.instances),
                                .segment = key.second,
                                .draw = drawOf(group.asset),
                                .castsShadows = true});
    } else {
      batches.cards.push_back({.texture = group.asset.url,
                               .instances = std::move(group.instances),
                               .draw = drawOf(group.asset),
                               .segment = key.second,
                               .segmented = true,
                               .castsShadows = group.asset.kind == "tree"});
    }
  }
  batches.objectCount = batches.drawnCount = std::exchange(count_, 0);
  groups_.clear();
  return batches;
}

CardInstance placedInstance(const CreatorAsset& asset, const PlacedObject& object, float3 place) {
  const auto scale = static_cast<float>(object.scale);
  CardInstance instance{.position = {place.x, place.y, place.z, scale}, .params = {scale, 0, 0, 0}};
  if (!asset.card) instance.params = {static_cast<float>(object.yaw), static_cast<float>(object.tilt), 0, 0};
  return instance;
}

DrawUniforms drawOf(const CreatorAsset& asset) {
  DrawUniforms draw;
  draw.tint = {1, 1, 1, 1};
  if (!asset.card) return draw;
  draw.a = {asset.frameWidth, asset.frameHeight, asset.footU, 0.0022f};
  // Dissolves where cards end, as the world's own do.
  draw.b = {0, asset.flat ? 1.0f : 0.62f, 1, 1};
  return draw;
}

std::shared_ptr<const ModelVariant> makeModelVariant(const std::string& name,
                                                     std::shared_ptr<const GLB> glb) {
  if (!glb) return nullptr;
  auto variant = std::make_shared<ModelVariant>();
  variant->id = name;
  variant->meshes = glb->meshes();
  variant->glb = std::move(glb);
  constexpr float far = std::numeric_limits<float>::max();
  float3 least = {far, far, far}, most = {-far, -far, -far};
  for (const GLB::Mesh& mesh : variant->meshes) {
    variant->triangleCount += static_cast<std::int32_t>(mesh.indices.size() / 3);
    for (const GLB::Vertex& vertex : mesh.vertices) {
      least = {std::min(least.x, vertex.position.x), std::min(least.y, vertex.position.y),
               std::min(least.z, vertex.position.z)};
      most = {std::max(most.x, vertex.position.x), std::max(most.y, vertex.position.y),
              std::max(most.z, vertex.position.z)};
    }
  }
  if (variant->triangleCount < 1) return nullptr;
  const float3 foot = {(least.x + most.x) / 2, least.y, (least.z + most.z) / 2};
  for (GLB::Mesh& mesh : variant->meshes) {
    for (GLB::Vertex& vertex : mesh.vertices) vertex.position = vertex.position - foot;
  }
  return variant;
}

double routeDistanceNear(const SceneData& stage, float x, float z) {
  const RouteLine& road = stage.roadLine;
  constexpr std::size_t coarse = 4;
  double least = std::numeric_limits<double>::max();
  std::size_t nearest = 0;
  const auto look = [&](std::size_t i) {
    const double dx = road.positions[i].x + stage.origin.x - x, dz = road.positions[i].z + stage.origin.z - z;
    if (dx * dx + dz * dz >= least) return;
    least = dx * dx + dz * dz;
    nearest = i;
  };
  for (std::size_t i = 0; i < road.positions.size(); i += coarse) look(i);
  const std::size_t begin = nearest < coarse ? 0 : nearest - coarse,
                    end = std::min(road.positions.size(), nearest + coarse + 1);
  for (std::size_t i = begin; i < end; ++i) look(i);
  return nearest < road.distances.size() ? road.distances[nearest] : 0;
}

Json makeSampleEdits(const SceneData& stage, double distance) {
  struct Row {
    const char* asset;
    float ahead, right, yaw, scale;
  };
  constexpr Row rows[] = {{"rural/wine_barrel_01", 14, 4.4f, 0.3f, 1.4f},
                          {"rural/wooden_crate_01", 17, 4.6f, 0.9f, 1.3f},
                          {"rural/concrete_road_barrier", 22, -4.4f, 1.57f, 1.2f},
                          {"rural/concrete_road_barrier", 25, -4.4f, 1.57f, 1.2f},
                          {"rural/fire_hydrant", 30, 4.4f, 0, 1.6f},
                          {"rural/street_lamp_01", 38, -5.6f, 0, 1},
                          {"rural/street_lamp_01", 58, -5.6f, 0, 1},
                          {"rural/wooden_crate_02", 44, 6.2f, 0.4f, 1.5f},
                          {"card:forest/ash", 52, 11, 0, 1},
                          {"card:forest/ash", 66, -12, 0, 0.9f}};
  Json objects = Json::object();
  Json document = Json::object().set("format", format).set("worldId", stage.worldId).set("objects", objects);
  if (!stage.refLat || !stage.refLon) return document;
  int count = 0;
  for (const Row& row : rows) {
    const float at =
        std::min(std::max(static_cast<float>(distance) + row.ahead, 1.0f), stage.roadLine.length() - 2);
    const float3 along = levelDirection(stage.roadLine.pointAt(at - 1), stage.roadLine.pointAt(at + 1));
    const float3 place = stage.roadLine.pointAt(at) + stage.origin;
    const LatLon point = localToLatLon({*stage.refLat, *stage.refLon}, {.x = place.x - row.right * along.z,
                                                                        .z = place.z + row.right * along.x});
    const PlacedObject object{.asset = row.asset,
                              .lat = point.lat,
                              .lon = point.lon,
                              .yaw = std::atan2(along.x, -along.z) + row.yaw,
                              .scale = row.scale};
    const std::string number = std::to_string(count++);
    objects.set("sample-" + std::string(2 - std::min<std::size_t>(2, number.size()), '0') + number,
                writePlacedObject(object, {}));
  }
  return document;
}

}  // namespace pv::edits
