#pragma once
#include <atomic>
#include <memory>
#include <optional>
#include <string>

#include "pv/stage/stage_link.h"
#include "renderer/pipelines.h"
#include "renderer/stage_joint.h"
#include "ride/ride_gates.h"
#include "ride/ride_road.h"
#include "worlds/prepare_world.h"

namespace pvw {

class PipelineKinds;
class Renderer;
class Store;

// The stage that comes next while a worker loads it, builds it, puts it on the graphics card and joins it to
// the ridden one. Shared between the two threads: everything but the atomics is the worker's until the state
// has left loading or preparing.
struct NextStage {
  enum class State { loading, loaded, preparing, ready, failed };
  std::string worldId, title;
  std::atomic<State> state = State::loading;
  std::atomic<bool> readsRidden = false;  // the ridden stage must not change meanwhile

  std::shared_ptr<pv::SceneData> stage;
  std::string error;  // why there is none
  double loadMs = 0;

  std::unique_ptr<StageGpu> gpu;
  RideRoad road;
  std::string refusal;  // why the two are not joined

  // When they are:
  std::shared_ptr<pv::stage::StageLink> link;
  std::shared_ptr<const JointGpu> joint;
  std::shared_ptr<pv::SceneData> ridden;  // the ridden stage with its end lifted, its road too
  StageRefresh refresh;                   // for the card's copy of that
  double linkMs = 0;

  bool told = false;  // the session's log knows whether they are joined. Main thread.
};

// What the worker needs of the ride, copied.
struct StagePreparation {
  // The card, the pipelines and how textures are kept are those of the ride's renderer.
  explicit StagePreparation(const Renderer& renderer);

  platform::gpu::Device gpu;
  Pipelines pipelines;
  std::shared_ptr<PipelineKinds> kinds;
  std::optional<std::string> compressedTextureDir;
  int shadowMapSize = 0;

  std::shared_ptr<const pv::SceneData> ridden;  // null: not to be joined, the refusal says why
  Finish finish = Finish::here;
};

// The two steps of the worker. Each sets the state last. The second waits until the rider is near.
void loadNextStage(NextStage& next, const PrepareInput& input, Store& store);
void prepareNextStage(NextStage& next, const StagePreparation& with, Store& store);

}  // namespace pvw
