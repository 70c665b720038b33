#include "picture/stage_joint.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <utility>

#include "picture/world_upload.h"

namespace pvw {

namespace {

using pv::float4;

template <typename T>
MeshStream streamOf(const std::vector<T>& values, std::uint32_t stride) {
  return {values.data(), values.size() * sizeof(T), stride};
}

std::optional<Mesh> uploadPiece(RenderLog& log, const pv::stage::JointMesh& piece,
                                std::span<const MeshStream> streams, const char* name) {
  const MeshIndices indices = {piece.indices.data(), piece.indices.size() * sizeof(std::uint32_t), true,
                               static_cast<std::uint32_t>(piece.indices.size())};
  Mesh mesh;
  const std::size_t before = log.errors.size();
  if (createMesh(log, mesh, streams, indices, name)) return mesh;
  log.makeOptional(before, name);
  return {};
}

template <typename Item, typename Bytes>
std::vector<StageRefresh::Entry> remake(RenderLog& log, const std::vector<Item>& items,
                                        const std::vector<std::int32_t>& changed, Bytes bytesOf) {
  std::vector<StageRefresh::Entry> entries;
  for (const std::int32_t index : changed) {
    if (index < 0 || static_cast<std::size_t>(index) >= items.size()) continue;
    const auto [data, bytes] = bytesOf(items[static_cast<std::size_t>(index)]);
    if (auto buffer = makeBuffer(log, data, bytes, platform::gpu::BufferUse::vertices, "lifted at the joint"))
      entries.push_back({index, std::move(buffer)});
  }
  return entries;
}

template <typename Item, typename Slot>
void replaceBuffers(std::vector<Item>& items, const std::vector<StageRefresh::Entry>& entries, Slot slotOf) {
  for (const StageRefresh::Entry& entry : entries) {
    const auto item = std::ranges::find(items, entry.item, [](const Item& one) { return one.sourceIndex; });
    if (item != items.end()) slotOf(*item) = entry.buffer;
  }
}

}  // namespace

std::shared_ptr<const JointGpu> makeJointGpu(RenderLog& log, const pv::stage::StageLink& link) {
  constexpr std::uint32_t cells = pv::stage::joint::cells;
  if (link.mask.size() != std::size_t{cells} * cells) return nullptr;
  auto gpu = std::make_shared<JointGpu>();
  const platform::gpu::Pixels level[] = {{link.mask.data(), cells}};
  platform::gpu::TextureDesc desc;
  desc.name = "joint mask";
  desc.width = desc.height = cells;
  desc.format = platform::gpu::Format::r8Uint;
  desc.pixels = level;
  if (!log.check(log.gpu.makeTexture(desc, gpu->mask), desc.name)) return nullptr;
  gpu->placement = link.zone;
  if (link.wedge) {
    const MeshStream streams[] = {streamOf(link.wedge->positions, 12), streamOf(link.wedge->uvs, 8),
                                  streamOf(link.wedge->normals, 12)};
    gpu->wedge = uploadPiece(log, *link.wedge, streams, "joint wedge");
  }
  for (std::size_t i = 0; i < link.curtains.size(); i++) {
    if (!link.curtains[i]) continue;
    const pv::stage::JointMesh& curtain = *link.curtains[i];
    const MeshStream streams[] = {streamOf(curtain.positions, 12), streamOf(curtain.landUvs, 4),
                                  streamOf(curtain.normals, 12), streamOf(curtain.colours, 4),
                                  streamOf(curtain.splat, 4)};
    gpu->curtains[i] = uploadPiece(log, curtain, streams, "joint curtains");
  }
  return gpu;
}

StageRefresh makeRefresh(RenderLog& log, const pv::SceneData& stage, const pv::stage::ChangedLists& changed) {
  const auto positions = [](const auto& mesh) {
    return std::pair<const void*, std::size_t>(mesh.positions.data, mesh.positions.bytes);
  };
  std::vector<pv::CardInstance> sorted;
  const auto instances = [&](const auto& row) {
    sorted = sortedByPlace(row.instances);
    return std::pair<const void*, std::size_t>(sorted.data(), sorted.size() * sizeof(pv::CardInstance));
  };
  return {.ribbon = remake(log, stage.ribbonTiles, changed.ribbon, positions),
          .roads = remake(log, stage.roadMeshes, changed.roads, positions),
          .shoulders = remake(log, stage.shoulderMeshes, changed.shoulders, positions),
          .gates = remake(log, stage.gateMeshes, changed.gates, positions),
          .cards = remake(log, stage.cardBatches, changed.cards, instances),
          .models = remake(log, stage.modelBatches, changed.models, instances),
          .sward = {}};
}

void applyRefresh(GpuWorld& world, const StageRefresh& refresh, std::shared_ptr<const pv::SceneData> stage) {
  const auto positions = [](Mesh & mesh) -> auto& {
    return mesh.streams[0];
  };
  const auto instances = [](InstanceRow & row) -> auto& {
    return row.instances;
  };
  replaceBuffers(world.ribbon, refresh.ribbon, positions);
  replaceBuffers(world.roads, refresh.roads, positions);
  replaceBuffers(world.shoulders, refresh.shoulders, positions);
  replaceBuffers(world.gates, refresh.gates, positions);
  replaceBuffers(world.cards, refresh.cards, instances);
  replaceBuffers(world.models, refresh.models, instances);
  if (!refresh.sward.fields.empty()) world.sward.fields = refresh.sward.fields;
  world.stage = std::move(stage);
}

bool Neighbour::inWindow(const pv::SceneData& ridden, int segment, int first, int last) const {
  constexpr float segmentM = 200;
  if (!world->stage) return false;
  const float shift = ahead ? -ridden.roadLine.length() : world->stage->roadLine.length();
  const auto at = [](int number) { return static_cast<float>(number) * segmentM; };
  return at(segment + 1) > at(first) + shift && at(last + 1) + shift > at(segment);
}

void blendLook(pv::FrameUniforms& frame, const pv::FrameUniforms& from, const pv::FrameUniforms& to,
               float t) {
  const pv::float3 sun = pv::normalize(pv::mix(pv::float3{from.sunDir.x, from.sunDir.y, from.sunDir.z},
                                               pv::float3{to.sunDir.x, to.sunDir.y, to.sunDir.z}, t));
  frame.sunDir = {sun.x, sun.y, sun.z, 0};
  for (const auto member :
       {&pv::FrameUniforms::sunColor, &pv::FrameUniforms::hemiSky, &pv::FrameUniforms::hemiGround,
        &pv::FrameUniforms::fog, &pv::FrameUniforms::atmColor, &pv::FrameUniforms::atmSun,
        &pv::FrameUniforms::grade, &pv::FrameUniforms::warm, &pv::FrameUniforms::terrain,
        &pv::FrameUniforms::grassTint, &pv::FrameUniforms::grassMacro, &pv::FrameUniforms::skyZenith})
    frame.*member = pv::mix(from.*member, to.*member, t);
  frame.misc.x = pv::mix(from.misc.x, to.misc.x, t);
  frame.misc.y = pv::mix(from.misc.y, to.misc.y, t);
  frame.shadow.x = pv::mix(from.shadow.x, to.shadow.x, t);
  // The picture of the sky stays the ridden stage's until the joint: it turns the short way round.
  const float turn = std::remainder(to.sky.x - from.sky.x, 2 * std::numbers::pi_v<float>);
  frame.sky = {from.sky.x + turn * t, pv::mix(from.sky.y, to.sky.y, t), from.sky.z, from.sky.w};
}

}  // namespace pvw
