#pragma once
#include <cstdint>
#include <string>
#include <vector>

#include "pv/base/file.h"
#include "pv/math/matrix.h"
#include "pv/math/vector.h"

// Writes glTF-binary models: props, animals and the rider. The records below are the file's own parts in the
// file's axes; indexes count within their list and −1 means none.
namespace tools {

struct GlbNode {
  std::string name;
  int parent = -1;  // earlier in the list
  pv::float3 translation;
  int mesh = -1;
  int skin = -1;
};

struct GlbMaterial {
  std::string name;
  pv::float4 colour = {1, 1, 1, 1};
  int image = -1;
  bool cutOut = false;  // the picture's alpha cuts holes
  bool doubleSided = false;
};

struct GlbPrimitive {
  std::vector<pv::float3> positions;
  std::vector<pv::float3> normals;
  std::vector<pv::float2> uvs;       // empty: left out
  std::vector<std::uint8_t> joints;  // four a vertex, or empty
  std::vector<pv::float4> weights;   // with joints
  std::vector<std::uint32_t> indices;
  int material = -1;
};

struct GlbMesh {
  std::string name;
  std::vector<GlbPrimitive> primitives;
};

struct GlbSkin {
  std::vector<int> joints;  // nodes
  std::vector<pv::float4x4> inverseBinds;
};

struct GlbChannel {
  int node = 0;
  std::vector<pv::float4> rotations;  // one for each of the animation's times
};

struct GlbAnimation {
  std::string name;
  std::vector<float> times;
  std::vector<GlbChannel> channels;
};

struct GlbModel {
  std::vector<GlbNode> nodes;
  std::vector<GlbMesh> meshes;
  std::vector<GlbMaterial> materials;
  std::vector<pv::Bytes> images;  // whole PNG or JPEG files
  std::vector<GlbSkin> skins;
  std::vector<GlbAnimation> animations;
};

pv::Bytes glbBytes(const GlbModel& model);
void writeGlb(const std::string& path,
              const GlbModel& model);  // makes missing folders; throws when it cannot

}  // namespace tools
