#pragma once
#include "picture/gpu_world.h"
#include "picture/textures.h"
#include "pv/base/glb.h"

namespace pvw {

// Names a picture by its bytes, so that models which carry the same one share a texture.

std::string glbTextureKey(std::span<const std::uint8_t> image);

// What a primitive is made of; the vertices as the GPU reads them.
struct PrimitiveData {
  std::span<const std::byte> vertices;
  std::span<const std::uint32_t> indices;
  const pv::GLB::Material& material;
  std::string name;  // for the log
};
// A primitive of a model with its picture. Null buffers when the GPU refused one; the log names it.
GpuPrimitive uploadPrimitive(RenderLog& log, TextureStore& textures, const pv::GLB& model,
                             const PrimitiveData& data);

// All that could be uploaded; may be empty. name is for the log.
PrimitiveList uploadModel(RenderLog& log, TextureStore& textures, const pv::GLB& model,
                          std::span<const pv::GLB::Mesh> meshes, const std::string& name = "model");

// The farthest vertex from the model's foot, at scale 1.
float modelRadius(std::span<const pv::GLB::Mesh> meshes);

}  // namespace pvw
