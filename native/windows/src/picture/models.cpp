/*
 * Turns the meshes of a GLB into GPU primitives. uploadModel hands each mesh to uploadPrimitive,
 * which makes the two buffers and asks the texture store for the picture, and gathers the results
 * in one shared list. modelRadius reads the vertices alone and needs no GPU.
 */
#include "picture/models.h"

#include <algorithm>

#include "pv/base/sha256.h"

namespace pvw {

std::string glbTextureKey(std::span<const std::uint8_t> image) {
  const std::string digest = pv::sha256Hex(image.data(), image.size());
  // A picture of 5000 bytes gets "glb|5000|" and the first 20 hex digits of its digest, which are
  // 80 bits.
  return "glb|" + std::to_string(image.size()) + "|" + digest.substr(0, 20);
}

GpuPrimitive uploadPrimitive(RenderLog& log, TextureStore& textures, const pv::GLB& model,
                             const PrimitiveData& data) {
  using platform::gpu::BufferUse;
  GpuPrimitive primitive;
  primitive.vertices = makeBuffer(log, data.vertices.data(), data.vertices.size(), BufferUse::vertices,
                                  data.name + " vertices");
  primitive.indices = makeBuffer(log, data.indices.data(), data.indices.size_bytes(), BufferUse::indices32,
                                 data.name + " indices");
  // makeBuffer also gives null for no bytes, so a mesh without vertices or indices ends here like
  // a refused one.
  if (!primitive.vertices || !primitive.indices) return {};
  primitive.indexCount = static_cast<std::uint32_t>(data.indices.size());
  primitive.baseColour = data.material.baseColor;
  primitive.cutout = data.material.blend;
  const std::span<const std::uint8_t> image = model.imageBytes(data.material.image);
  if (!image.empty())
    primitive.texture = textures.fromImage(glbTextureKey(image), image, TextureStore::Content::colour);
  return primitive;
}

PrimitiveList uploadModel(RenderLog& log, TextureStore& textures, const pv::GLB& model,
                          std::span<const pv::GLB::Mesh> meshes, const std::string& name) {
  auto list = std::make_shared<std::vector<GpuPrimitive>>();
  for (const pv::GLB::Mesh& mesh : meshes) {
    GpuPrimitive primitive = uploadPrimitive(
        log, textures, model, {std::as_bytes(std::span(mesh.vertices)), mesh.indices, mesh.material, name});
    // A failed mesh is left out and the rest go on, so places in the list need not match those in
    // meshes.
    if (primitive.vertices) list->push_back(std::move(primitive));
  }
  return list;
}

float modelRadius(std::span<const pv::GLB::Mesh> meshes) {
  float radius = 0;
  for (const pv::GLB::Mesh& mesh : meshes) {
    for (const pv::GLB::Vertex& vertex : mesh.vertices)
      radius = std::max(radius, pv::length(vertex.position));
  }
  return radius;
}

}  // namespace pvw
