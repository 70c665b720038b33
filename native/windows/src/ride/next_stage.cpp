#include "ride/next_stage.h"

#include <exception>

#include "platform/clock.h"
#include "pv/stage/birds.h"
#include "pv/world/world_documents.h"
#include "worlds/store/store.h"

namespace pvw {
namespace {

using State = NextStage::State;

class Reason : public PrepareSink {
 public:
  explicit Reason(std::string& text) : text_(text) {}
  void fail(const std::string& text) override { text_ = text; }

 private:
  std::string& text_;
};

double msSince(double seconds) {
  return (platform::nowSeconds() - seconds) * 1000;
}

void link(NextStage& next, const StagePreparation& with) {
  const double begun = platform::nowSeconds();
  // The ride goes on reading its stage: the joint changes a copy, which shares what is large.
  next.ridden = std::make_shared<pv::SceneData>(*with.ridden);
  next.readsRidden = false;
  auto made = pv::stage::linkStages(*next.ridden, *next.stage, &next.refusal, platform::nowSeconds);
  next.linkMs = msSince(begun);
  if (!made) return;
  next.ridden->roadLine = made->road;
  next.link = std::make_shared<pv::stage::StageLink>(std::move(*made));
}

}  // namespace

void loadNextStage(NextStage& next, const PrepareInput& input, Store& store) {
  const double begun = platform::nowSeconds();
  try {
    Reason reason(next.error);
    next.stage = prepareWorld(store, input, reason).stage;
  } catch (const std::exception& error) {
    next.error = error.what();
  }
  next.noRoom = !next.stage && store.noRoom;
  next.loadMs = msSince(begun);
  next.state = next.stage ? State::loaded : State::failed;
}

void prepareNextStage(NextStage& next, const StagePreparation& with, Store& store) {
  bool prepared = false;
  try {
    const pv::Json document = pv::readJsonFile(store, pv::worldPath(next.worldId, "route.json"), false);
    next.road = makeRideRoad(next.worldId, next.title, document, next.stage->roadLine);
    const pv::GateOptions gates = gatesOnTheWay(next.road, with.finish);
    pv::buildGates(*next.stage, gates);
    pv::buildBirds(*next.stage, gates.climbs);
    if (with.ridden) link(next, with);
    prepared = !with.copy || with.copy(next, store);
  } catch (const std::exception& error) {
    prepared = false;
    next.error = error.what();
  }
  next.readsRidden = false;
  next.state = prepared ? State::ready : State::failed;
}

}  // namespace pvw
