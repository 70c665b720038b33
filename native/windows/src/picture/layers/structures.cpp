#include "picture/layers/structures.h"

#include <cmath>

namespace pvw {

namespace {

constexpr double segmentM = 200;  // of the road: what is near is chosen by these

struct Kind {
  const std::string name;  // for the log
  const std::vector<pv::StructureMesh>& meshes;
  const std::vector<pv::StructureMaterial>& materials;
  std::vector<double> places;  // metres along the road, by group
};

std::vector<pv::GLB::Vertex> verticesOf(const pv::StructureMesh& mesh) {
  const auto vector = [](const std::vector<double>& from, std::size_t i) {
    return pv::float3{static_cast<float>(from[3 * i]), static_cast<float>(from[3 * i + 1]),
                      static_cast<float>(from[3 * i + 2])};
  };
  std::vector<pv::GLB::Vertex> vertices(mesh.positions.size() / 3);
  for (std::size_t i = 0; i < vertices.size(); i++) {
    vertices[i].position = vector(mesh.positions, i);
    vertices[i].normal = vector(mesh.normals, i);
    vertices[i].uv = {static_cast<float>(mesh.uvs[2 * i]), static_cast<float>(mesh.uvs[2 * i + 1])};
  }
  return vertices;
}

void uploadKind(const UploadTarget& target, pv::Files& files, const Kind& kind) {
  using platform::gpu::BufferUse;
  for (const pv::StructureMesh& mesh : kind.meshes) {
    const auto number = static_cast<std::size_t>(mesh.material);
    if (mesh.material < 0 || number >= kind.materials.size() || mesh.indices.empty()) continue;
    const pv::StructureMaterial& material = kind.materials[number];
    const std::vector<pv::GLB::Vertex> vertices = verticesOf(mesh);
    const pv::CardInstance place = {
        .position = {static_cast<float>(mesh.origin.x), static_cast<float>(mesh.origin.y),
                     static_cast<float>(mesh.origin.z), 1},
        .params = {},
        .tint = {1, 1, 1, 1}};
    GpuPrimitive part;
    part.vertices = makeBuffer(target.log, vertices.data(), vertices.size() * sizeof(vertices[0]),
                               BufferUse::vertices, kind.name + " vertices");
    part.indices = makeBuffer(target.log, mesh.indices.data(), mesh.indices.size() * sizeof(mesh.indices[0]),
                              BufferUse::indices32, kind.name + " indices");
    ModelRow row;
    row.instances =
        makeBuffer(target.log, &place, sizeof(place), BufferUse::vertices, kind.name + " instance");
    if (!part.vertices || !part.indices || !row.instances) continue;
    part.indexCount = static_cast<std::uint32_t>(mesh.indices.size());
    part.baseColour = {material.tint.x, material.tint.y, material.tint.z, 1};
    part.cutout = material.cutout;
    if (!material.diff.empty()) {
      part.texture = target.textures.byPath(*target.world.stage, files, material.diff,
                                            TextureStore::Content::colour, TextureStore::Need::optional);
    }
    row.primitives = std::make_shared<const std::vector<GpuPrimitive>>(1, std::move(part));
    row.count = 1;
    constexpr float fromAround = 0.8f;  // pale stone and road throw light into the shade
    row.draw = {.a = {0, 0, 0, fromAround}, .b = {}, .tint = {1, 1, 1, 1}, .c = {}, .e = {}};
    // The arch over the finish has a light of its own: it stands higher than a rider's lamp shines.
    row.draw.b.y = material.id == "banner" ? 1.0f : material.id == "red" ? 0.4f : 0.0f;
    const auto group = static_cast<std::size_t>(mesh.group);
    const double along = mesh.group >= 0 && group < kind.places.size() ? kind.places[group] : 0;
    row.segment = static_cast<std::int32_t>(std::floor(along / segmentM));
    row.segmented = true;
    row.castsShadows = material.casts;
    target.world.models.push_back(std::move(row));
  }
}

}  // namespace

void uploadStructures(const UploadTarget& target, pv::Files& files) {
  const pv::SceneData& stage = *target.world.stage;
  std::vector<double> middles;
  for (const auto& [begin, end] : stage.bridges.spans) middles.push_back((begin + end) / 2);
  uploadKind(target, files, {"bridge", stage.bridges.meshes, stage.bridges.materials, std::move(middles)});
  uploadKind(target, files, {"venue", stage.venue.meshes, stage.venue.materials, stage.venue.groups});
}

}  // namespace pvw
