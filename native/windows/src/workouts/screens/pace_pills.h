#pragma once
#include "ui/ui_impl.h"
#include "workouts/pace_plan_state.h"

// What the pages of worlds and roads show of training: how long the road takes, its pace plan, and the workout that
// was chosen for the next ride.
namespace pvw {

// "About 1:02 at 75 % of FTP  ›". Answers its width, 0 when there is nothing to say.
float timeEstimatePill(Ui& ui, Ui::Impl& impl, const UiFrame& frame, const PaceRoad& road, float x, float y);
void paceCoachPill(Ui& ui, Ui::Impl& impl, const UiFrame& frame, const std::string& road, float right,
                   float y);

// Answers the y below it.
float workoutCard(Ui& ui, Ui::Impl& impl, const UiFrame& frame, float x, float y, float width);

}  // namespace pvw
