#pragma once
#include <memory>
#include <string>

#include "pv/stage/scene.h"
#include "ride/next_stage.h"

namespace support {

// A level road and nothing else: enough for a ride without a picture.
inline std::shared_ptr<pv::SceneData> straightStage(int metres, int fromM = 0) {
  auto stage = std::make_shared<pv::SceneData>();
  for (int x = fromM; x <= fromM + metres; x += 10)
    stage->roadLine.positions.push_back({static_cast<float>(x), 0, 0});
  stage->refLat = 46, stage->refLon = 10;
  stage->roadLine.measure();
  return stage;
}

// One that follows the ridden one behind a gap.
inline std::shared_ptr<pvw::NextStage> nextStage(const std::string& world, int metres,
                                                 pvw::NextStage::State state) {
  auto next = std::make_shared<pvw::NextStage>();
  next->worldId = next->title = world;
  next->stage = straightStage(metres);
  next->road = pvw::makeRideRoad(world, world, {}, next->stage->roadLine);
  next->refusal = "a gap in the road";
  next->state = state;
  return next;
}

}  // namespace support
