#pragma once
#include <memory>
#include <string>

#include "ride/next_stage.h"
#include "ride/ride_road.h"

namespace pvw {

struct App;
struct RideHud;
struct UiAction;

// Another stage beside the ridden one, joined to it: first the next one, ahead; then the one that was left.
struct StageBeside {
  std::shared_ptr<pv::SceneData> stage;
  std::shared_ptr<const pv::stage::StageLink> link;
  std::shared_ptr<StageCopy> copy;  // for the picture; null where none is drawn
  std::string worldId;
  bool ahead = true;
  bool rowsReleased = false;  // what stands on it is gone already
};

// How a ride goes on in the next stage without a break. While a stage is ridden the next one is chosen, loaded
// built and joined to the road's end, all beside the ride; at the end the two change places. Main thread.
struct StageStream {
  bool chosen = false;  // what follows this stage: next, or nothing
  double gapM = 0;      // of road before it begins
  std::shared_ptr<NextStage> next;
  std::unique_ptr<StageBeside> beside;
  bool waiting = false;     // the rider stands: the next stage isn't ready
  bool behindLine = false;  // the ride is finished, and the road after it has still to come

  enum class AtEnd { rideOn, loop };
  AtEnd atEnd = AtEnd::rideOn;
  bool picked = false;       // by the rider, not by default
  double offeredUntil = -1;  // seconds; -1: the rider was not asked yet
  double retryAt = 0;
};

void updateStageStream(App& app);  // every frame of a ride, before its step
void endStageStream(App& app);     // the ride is over

void chooseStageEnd(App& app, const UiAction& action);
void showStageEnd(const App& app, RideHud& hud);

}  // namespace pvw
