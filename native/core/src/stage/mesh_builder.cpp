/*
 * Collects vertices and triangles one by one and packs them into a TileMesh. Callers pass the
 * numbers that add returns on to triangle, and finish then moves the arrays into the mesh.
 */
#include "pv/stage/mesh_builder.h"

#include "pv/stage/scene.h"

namespace pv {

VertexColour vertexColour(float3 colour) {
  // The fraction is cut off, not rounded: 0.5 gives 127.
  const auto channel = [](float value) { return static_cast<std::uint8_t>(clamp01(value) * 255); };
  return {channel(colour.x), channel(colour.y), channel(colour.z), 255};
}

std::uint32_t MeshBuilder::add(float3 position, float3 normal, VertexColour colour) {
  positions.push_back(position);
  normals.push_back(normal);
  colours.push_back(colour);
  return vertexCount() - 1;
}

void MeshBuilder::triangle(std::uint32_t a, std::uint32_t b, std::uint32_t c) {
  indices.insert(indices.end(), {a, b, c});
}

std::optional<TileMesh> MeshBuilder::finish(std::string name, float3 offset, const CullRecord& cull) {
  MeshBuilder made;
  // Taking everything out first leaves the builder empty for the next mesh, even when this one
  // yields none.
  std::swap(made, *this);
  if (made.positions.empty() || made.indices.empty()) return std::nullopt;

  const std::size_t count = made.positions.size();
  for (float3& position : made.positions) position += offset;
  TileMesh mesh;
  mesh.name = std::move(name);
  mesh.vertexCount = count;
  mesh.positions = ownBytes(std::move(made.positions));
  mesh.normals = ownBytes(std::move(made.normals));
  mesh.colours = ownBytes(std::move(made.colours));
  // Vertices without uvs get zeros, and below those without splat get all their weight in the
  // first channel.
  made.uvs.resize(count);
  mesh.uvs = ownBytes(std::move(made.uvs));
  made.splat.resize(count, {255, 0, 0, 0});
  mesh.splat = ownBytes(std::move(made.splat));
  mesh.indices.count = static_cast<std::int64_t>(made.indices.size());
  // 65535 vertices have 65534 as their largest index and stay at 16 bits; 65536 go wide. Indices
  // must lie below count, or narrowing would cut them.
  mesh.indices.wide = count > 65535;
  mesh.indices.bytes = mesh.indices.wide
                           ? ownBytes(std::move(made.indices))
                           : ownBytes(std::vector<std::uint16_t>(made.indices.begin(), made.indices.end()));
  mesh.cull = cull;
  return mesh;
}

std::optional<TileMesh> MeshBuilder::finish(std::string name, float3 offset) {
  return finish(std::move(name), offset, CullRecord());
}

}  // namespace pv
