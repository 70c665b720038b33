#pragma once
#include "live/live_view.h"
#include "ride/ride_hud.h"
#include "ui/ui_impl.h"

// The blocks of the ride screen that come and go with what happens. Each draws nothing while it has nothing to say.
namespace pvw {

// The middle of the screen, from the top down. Every block has its own height on the screen and moves down only
// when another one is there.
struct MiddleColumn {
  float width = 0;       // of the screen, pixels
  float side = 0;        // what the block at the left takes,
  float sideBottom = 0;  // down to here
  float bottom = 0;      // of what was drawn last

  // A block in the middle: at its wanted top and as wide as it likes while there is room.
  UiRect place(float wantedTop, float wantedWidth, float height, float gap);
};

void lapBanner(Ui::Impl& impl, const RideHud& hud, MiddleColumn& middle);
void livePill(Ui::Impl& impl, const LiveView* live, MiddleColumn& middle);
void startPen(Ui::Impl& impl, const RideHud& hud, MiddleColumn& middle);
void checkpointNotice(Ui::Impl& impl, const RideHud& hud, MiddleColumn& middle);
void summitBanner(Ui::Impl& impl, const RideHud& hud, MiddleColumn& middle);
void stageEndPanel(Ui::Impl& impl, const RideHud& hud, MiddleColumn& middle);

// At the left; a click makes it one line, or whole again. Answers its place, empty without a race.
UiRect raceBlock(Ui::Impl& impl, const RideHud& hud, float top);
// Stands on its bottom.
void commentaryLine(Ui::Impl& impl, const RideHud& hud, float bottom);
// At the right; answers its bottom, or the top when nobody rides along.
float roomPanel(Ui::Impl& impl, const RideHud& hud, float right, float top, bool imperial);

}  // namespace pvw
