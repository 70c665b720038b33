#pragma once
#include <array>
#include <memory>
#include <optional>
#include <vector>

#include "picture/gpu_world.h"
#include "picture/textures.h"
#include "pv/stage/stage_link.h"

// The graphics card's side of a joint of two stages. What is made here may be made on any thread, beside
// frames.
namespace pvw {

// A stage that lies on the card beside the ridden one: the next one, later the one that was left.
struct StageGpu {
  RenderLog log;
  TextureStore textures{log};
  GpuWorld world;
};

// What lies between the two; both see it.
struct JointGpu {
  platform::gpu::Texture mask;
  pv::float4 placement;                         // as pv::stage::StageLink::zone
  std::optional<Mesh> wedge;                    // of road
  std::array<std::optional<Mesh>, 2> curtains;  // of land
};
// Null, and the log says why, without the mask. A wedge or curtain that fails is left out.
std::shared_ptr<const JointGpu> makeJointGpu(RenderLog& log, const pv::stage::StageLink& link);

// New buffers for what the joint has changed in a stage that is drawn already.
struct StageRefresh {
  struct Entry {
    std::int32_t item = 0;
    platform::gpu::Buffer buffer;
  };
  std::vector<Entry> ribbon, roads, shoulders, gates, cards, models;
  Sward sward;  // cut out of the lifted ground; empty where none grows
};
StageRefresh makeRefresh(RenderLog& log, const pv::SceneData& stage, const pv::stage::ChangedLists& changed);
// Render thread. stage: the changed one, which the world is of from now on.
void applyRefresh(GpuWorld& world, const StageRefresh& refresh, std::shared_ptr<const pv::SceneData> stage);

// The stage beside the one that a renderer draws.
struct Neighbour {
  GpuWorld* world = nullptr;  // borrowed: unlink before it goes
  std::shared_ptr<const JointGpu> gpu;
  std::shared_ptr<const pv::stage::StageLink> link;
  bool ahead = true;    // the later one of the two; else the one that was left
  float blendM = 1500;  // over so much road the light turns into that of a stage ahead

  // As the shaders count: 1 the earlier stage, 2 the later one.
  float role() const { return ahead ? 2.0f : 1.0f; }
  float riddenRole() const { return ahead ? 1.0f : 2.0f; }
  const pv::stage::KeepSets& kept() const { return ahead ? link->keepLater : link->keepEarlier; }
  // Whether a 200 m segment of this stage lies within segments of the ridden one.
  bool inWindow(const pv::SceneData& ridden, int segment, int first, int last) const;
};

// The light of one stage on the way to another's: t from 0 to 1. All else in the frame stays.
void blendLook(pv::FrameUniforms& frame, const pv::FrameUniforms& from, const pv::FrameUniforms& to, float t);

}  // namespace pvw
