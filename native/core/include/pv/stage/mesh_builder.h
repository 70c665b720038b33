#pragma once
#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "pv/math/vector.h"

namespace pv {

struct CullRecord;
struct TileMesh;

struct VertexColour {
  std::uint8_t red = 0, green = 0, blue = 0, alpha = 255;
};
// Channels from 0 to 1; what lies outside is held at the ends.
VertexColour vertexColour(float3 colour);

// A mesh with colours of its own in the making, and the one way by which made meshes enter a stage.
struct MeshBuilder {
  std::vector<float3> positions;  // these three are equally long
  std::vector<float3> normals;
  std::vector<VertexColour> colours;
  std::vector<VertexColour> splat;                // as TileMesh has it; shorter or none: grass
  std::vector<std::array<std::uint16_t, 2>> uvs;  // as TileMesh has it; shorter or none: 0
  std::vector<std::uint32_t> indices;  // three a triangle, counter-clockwise from the side that is seen

  std::uint32_t vertexCount() const { return static_cast<std::uint32_t>(positions.size()); }
  std::uint32_t add(float3 position, float3 normal, VertexColour colour);  // the vertex's index
  void triangle(std::uint32_t a, std::uint32_t b, std::uint32_t c);

  // The mesh with offset added to every position; the builder is empty afterwards. None without triangles.
  std::optional<TileMesh> finish(std::string name, float3 offset, const CullRecord& cull);
  std::optional<TileMesh> finish(std::string name, float3 offset = {});  // never culled
};

}  // namespace pv
