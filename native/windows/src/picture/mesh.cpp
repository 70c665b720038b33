#include "picture/mesh.h"

#include <algorithm>
#include <cstring>

namespace pvw {

void Bounds::add(pv::float3 point, float reach) {
  if (!valid) {
    min = max = point;
    valid = true;
  }
  min = {std::min(min.x, point.x - reach), std::min(min.y, point.y - reach),
         std::min(min.z, point.z - reach)};
  max = {std::max(max.x, point.x + reach), std::max(max.y, point.y + reach),
         std::max(max.z, point.z + reach)};
}

bool inView(const Bounds& bounds, const pv::float4x4& view, const pv::float4& origin) {
  if (!bounds.valid) return true;
  int left = 0, right = 0, below = 0, above = 0, behind = 0;
  for (int i = 0; i < 8; i++) {
    const pv::float4 corner = {(i & 1 ? bounds.max.x : bounds.min.x) - origin.x,
                               (i & 2 ? bounds.max.y : bounds.min.y) - origin.y,
                               (i & 4 ? bounds.max.z : bounds.min.z) - origin.z, 1};
    const pv::float4 clip = pv::transform(view, corner);
    left += clip.x < -clip.w;
    right += clip.x > clip.w;
    below += clip.y < -clip.w;
    above += clip.y > clip.w;
    behind += clip.w <= 0;
  }
  return left < 8 && right < 8 && below < 8 && above < 8 && behind < 8;
}

platform::gpu::Buffer makeBuffer(RenderLog& log, const void* data, std::size_t bytes,
                                 platform::gpu::BufferUse use, std::string_view name,
                                 platform::gpu::Format format) {
  platform::gpu::Buffer buffer;
  if (!data || bytes == 0) return buffer;
  const platform::gpu::BufferDesc desc = {.name = std::string(name),
                                          .use = use,
                                          .contents = {static_cast<const std::byte*>(data), bytes},
                                          .format = format};
  if (!log.check(log.gpu.makeBuffer(desc, buffer), name)) buffer = nullptr;
  return buffer;
}

MeshIndices indicesOf(const pv::IndexView& view) {
  return {view.bytes.data, view.bytes.bytes, view.wide,
          static_cast<std::uint32_t>(std::max<std::int64_t>(view.count, 0))};
}

bool createMesh(RenderLog& log, Mesh& mesh, std::span<const MeshStream> streams, const MeshIndices& indices,
                std::string_view name) {
  mesh = {};
  mesh.streamCount = static_cast<std::uint32_t>(std::min(streams.size(), Mesh::maxStreams));
  const MeshStream& positions = streams[0];
  if (positions.stride == sizeof(pv::float3) && positions.bytes >= sizeof(pv::float3)) {
    for (std::size_t at = 0; at + sizeof(pv::float3) <= positions.bytes; at += sizeof(pv::float3)) {
      pv::float3 point;
      std::memcpy(&point, static_cast<const std::byte*>(positions.data) + at, sizeof(point));
      mesh.bounds.add(point);
    }
    mesh.centre = (mesh.bounds.min + mesh.bounds.max) * 0.5f;
    mesh.bounds.min.y -= 15;
    mesh.bounds.max.y += 15;
  }
  for (std::uint32_t i = 0; i < mesh.streamCount; i++) {
    mesh.streams[i] =
        makeBuffer(log, streams[i].data, streams[i].bytes, platform::gpu::BufferUse::vertices, name);
    if (!mesh.streams[i]) return false;
  }
  const auto use = indices.wide ? platform::gpu::BufferUse::indices32 : platform::gpu::BufferUse::indices16;
  mesh.indices = makeBuffer(log, indices.data, indices.bytes, use, name);
  mesh.indexCount = indices.count;
  return mesh.indices != nullptr;
}

}  // namespace pvw
