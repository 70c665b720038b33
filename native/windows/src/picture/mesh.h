#pragma once
#include <array>
#include <cstddef>
#include <cstdint>
#include <span>
#include <string_view>

#include "picture/render_log.h"
#include "pv/stage/bytes.h"
#include "pv/stage/uniforms.h"

namespace pvw {

// A box in package coordinates. One that is not valid holds everything.
struct Bounds {
  bool valid = false;
  pv::float3 min, max;

  void add(pv::float3 point, float reach = 0);  // and makes it valid
};

// False when the whole box lies beyond one side of the picture, or behind the camera. Depth does not count.
bool inView(const Bounds& bounds, const pv::float4x4& view, const pv::float4& origin);

// One drawable piece of geometry, never rewritten after its upload.
struct Mesh {
  static constexpr std::size_t maxStreams = 5;

  std::array<platform::gpu::Buffer, maxStreams> streams;
  std::uint32_t streamCount = 0;
  platform::gpu::Buffer indices;
  std::uint32_t indexCount = 0;
  // The same vertices in fewer triangles, for where they are small; may be null.
  platform::gpu::Buffer farIndices;
  std::uint32_t farIndexCount = 0;
  pv::float3 centre;
  Bounds bounds;  // taller than the mesh, so that what stands on it counts
  platform::gpu::Texture texture;
  std::int32_t sourceIndex = -1;  // of the stage item that it came from
};

struct MeshStream {
  const void* data = nullptr;
  std::size_t bytes = 0;
  std::uint32_t stride = 0;
};
struct MeshIndices {
  const void* data = nullptr;
  std::size_t bytes = 0;
  bool wide = false;  // 32-bit
  std::uint32_t count = 0;
};
MeshIndices indicesOf(const pv::IndexView& view);
// Positions come first. False when a buffer is missing; the log names the mesh.
bool createMesh(RenderLog& log, Mesh& mesh, std::span<const MeshStream> streams, const MeshIndices& indices,
                std::string_view name);

// A buffer that never changes; null for no bytes, and after a failure that the log names.
platform::gpu::Buffer makeBuffer(RenderLog& log, const void* data, std::size_t bytes,
                                 platform::gpu::BufferUse use, std::string_view name,
                                 platform::gpu::Format format = platform::gpu::Format::rgba32Float);

}  // namespace pvw
