#pragma once
#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "pv/base/json.h"
#include "pv/math/matrix.h"

namespace pv {

// A glTF-binary file in memory, immutable and shared between threads. Whatever is damaged or missing in the
// file comes out empty or as zeros; no query fails otherwise.
class GLB {
 public:
  struct Material {
    float4 baseColor = {1, 1, 1, 1};
    std::int32_t image = -1;  // the base colour picture; -1: none that can be read
    bool blend = false;       // the picture's alpha counts
    bool doubleSided = false;
    std::string name;
  };

  // In the space of the scene's root. As the GPU reads it, so with gaps.
  struct Vertex {
    float3 position;
    float gap1 = 0;
    float3 normal;
    float gap2 = 0;
    float2 uv;
    float2 gap3;
  };
  static_assert(sizeof(Vertex) == 48);

  // A flattened primitive; every index lies below the vertex count.
  struct Mesh {
    std::vector<Vertex> vertices;
    std::vector<std::uint32_t> indices;
    Material material;
  };

  // Null when the file cannot be read or is no such model.
  static std::shared_ptr<const GLB> load(const std::string& path);
  static std::shared_ptr<const GLB> fromBytes(std::vector<std::uint8_t> bytes);

  // All meshes of one file together. A few hundred bytes can name the same million vertices again and again.
  static constexpr std::int64_t mostVertices = 2'000'000;
  // What a primitive asks for, in vertices.
  std::int64_t verticesOf(const Json& primitive) const;

  const Json& json() const { return json_; }

  std::vector<float> floats(std::int32_t accessor) const;
  std::vector<std::uint32_t> indices(std::int32_t accessor) const;
  // Valid as long as the model is held.
  std::span<const std::uint8_t> imageBytes(std::int32_t image) const;

  static float4x4 localMatrix(const Json& node);
  std::vector<float4x4> worldMatrices() const;  // one for each node
  Material material(std::int32_t index) const;
  // The meshes of all nodes of this name, or of every node, as far as mostVertices reaches.
  std::vector<Mesh> meshes(std::string_view nodeName = {}) const;

  GLB(const GLB&) = delete;
  GLB& operator=(const GLB&) = delete;

 private:
  GLB() = default;
  std::int64_t countOf(const Json& accessor) const;  // 0 for one that asks for more than can be

  Json json_;
  std::vector<std::uint8_t> bytes_;
  std::span<const std::uint8_t> bin_;
};

// One value for each element of an array; empty for anything else.
std::vector<float> jsonFloats(const Json& value);

}  // namespace pv
