#pragma once
#include <atomic>
#include <functional>
#include <memory>
#include <string>

#include "pv/stage/creator_batches.h"
#include "pv/stage/stage_link.h"
#include "ride/ride_gates.h"
#include "ride/ride_road.h"
#include "worlds/prepare_world.h"

namespace pvw {

class Store;
struct StageCopy;

// The stage that comes next while a worker loads it, builds it and joins it to the ridden one. Shared between
// the two threads: everything but the atomics is the worker's until the state has left loading or preparing.
struct NextStage {
  enum class State { loading, loaded, preparing, ready, failed };
  std::string worldId, title;
  std::function<pv::CreatorBatches(const pv::SceneData& stage)>
      place;  // what riders built there; may be empty
  std::atomic<State> state = State::loading;
  std::atomic<bool> readsRidden = false;  // the ridden stage must not change meanwhile

  std::shared_ptr<pv::SceneData> stage;
  std::string error;    // why there is none
  bool noRoom = false;  // on the disk: that is why
  double loadMs = 0;

  RideRoad road;
  std::string refusal;  // why the two are not joined

  // When they are:
  std::shared_ptr<pv::stage::StageLink> link;
  std::shared_ptr<pv::SceneData> ridden;  // the ridden stage with its end lifted, its road too
  double linkMs = 0;

  std::shared_ptr<StageCopy> copy;           // for the picture; null where none is drawn
  pv::Json copyReport = pv::Json::object();  // on it, for the session's log

  bool told = false;  // the session's log knows whether they are joined. Main thread.
};

// What the worker needs of the ride, copied.
struct StagePreparation {
  std::shared_ptr<const pv::SceneData> ridden;  // null: not to be joined, the refusal says why
  Finish finish;
  // Follows when road and land are there. False: the error says why. Empty where no picture is drawn.
  std::function<bool(NextStage& next, Store& store)> copy;
};

// The two steps of the worker. Each sets the state last. The second waits until the rider is near.
void loadNextStage(NextStage& next, const PrepareInput& input, Store& store);
void prepareNextStage(NextStage& next, const StagePreparation& with, Store& store);

}  // namespace pvw
