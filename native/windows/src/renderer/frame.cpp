#include "renderer/frame.h"

#include <algorithm>

#include "renderer/stage_joint.h"

namespace pvw {

using Stage = platform::ShaderStage;

void FrameContext::beginPass(const char* name) {
  countFor(name);
  if (timer) timer->mark(name);
}

void FrameContext::uploadFrame(const pv::FrameUniforms& block) {
  commands.write(fixed.frameConstants, platform::gpu::bytesOf(block));
}

void FrameContext::uploadDraw(const pv::DrawUniforms& block) {
  commands.write(fixed.drawConstants, platform::gpu::bytesOf(block));
}

void FrameContext::count(std::int64_t triangles, std::int64_t instances) {
  if (!pass_) return;
  for (PassStats* counter : {pass_, beside ? &stats["neighbour"] : nullptr}) {
    if (!counter) continue;
    counter->draws++;
    counter->triangles += triangles;
    counter->instances += instances;
  }
}

void FrameContext::setTexture(std::uint32_t slot, const platform::gpu::Texture& texture) {
  commands.setTexture(Stage::pixel, slot, texture ? texture : fixed.blank);
}

void FrameContext::drawMesh(const Mesh& mesh) {
  if (!inFrustum(mesh.bounds)) return;
  for (std::uint32_t i = 0; i < mesh.streamCount; i++) commands.setStream(i, mesh.streams[i]);
  commands.setIndices(mesh.indices);
  commands.drawIndexed(mesh.indexCount);
  count(mesh.indexCount / 3, 0);
}

void FrameContext::drawInstances(std::uint32_t vertices, std::uint32_t instances,
                                 std::uint32_t firstInstance) {
  const std::uint32_t times = std::max(instances, 1u);
  commands.draw(vertices, times, 0, firstInstance);
  count(std::int64_t{vertices / 3} * times, instances);
}

bool FrameContext::showsGate(const LandMesh& gate, const pv::SceneData& stage) const {
  if (gate.sourceIndex == stage.startGateIndex) return startGateShown;
  return gate.sourceIndex != stage.finishGateIndex || roadPosition >= stage.finishRevealDistance;
}

bool FrameContext::besideNear(const InstanceRow& row, int segmentsAhead) const {
  const int here = lookAhead->segment();
  return neighbour->inWindow(*ridden->stage, row.segment, here - 1, here + segmentsAhead);
}

bool FrameContext::keeps(std::vector<bool> pv::stage::KeepSets::*set, const Mesh& mesh) const {
  if (!beside) return true;
  const std::vector<bool>& kept = neighbour->kept().*set;
  const auto index = static_cast<std::size_t>(mesh.sourceIndex);
  return index < kept.size() && kept[index];
}

bool FrameContext::castsCards(const CardRow& row) const {
  if (!row.castsShadows) return false;
  return beside ? row.segmented && besideNear(row, 2) : pinned || lookAhead->castsCards(row.segment);
}

bool FrameContext::castsModels(const ModelRow& row) const {
  if (!row.castsShadows) return false;
  return beside ? besideNear(row, 1) : pinned || lookAhead->castsModels(row.segment);
}

bool FrameContext::showsCards(const CardRow& row) const {
  if (beside) return (!row.segmented || besideNear(row, lookAhead->kept())) && inFrustum(row.bounds);
  return (!row.segmented || pinned || lookAhead->showsCards(row.segment)) && inFrustum(row.bounds);
}

bool FrameContext::showsModels(const ModelRow& row) const {
  if (beside) return besideNear(row, lookAhead->ahead()) && inFrustum(row.bounds);
  return (pinned || lookAhead->showsModels(row.segment)) && inFrustum(row.bounds);
}

pv::float3 FrameContext::sunDirection() const {
  return pv::normalize(pv::float3{constants.sunDir.x, constants.sunDir.y, constants.sunDir.z});
}

void FrameContext::drawCards(const InstanceRow& row) {
  commands.setStream(0, row.instances);
  commands.draw(6, row.count);
  count(2 * std::int64_t{row.count}, row.count);
}

void FrameContext::drawPrimitive(const GpuPrimitive& primitive, std::uint32_t instances,
                                 std::uint32_t firstInstance) {
  commands.setStream(0, primitive.vertices);
  commands.setIndices(primitive.indices);
  commands.drawIndexed(primitive.indexCount, instances, 0, firstInstance);
  count(std::int64_t{primitive.indexCount / 3} * instances, instances);
}

}  // namespace pvw
