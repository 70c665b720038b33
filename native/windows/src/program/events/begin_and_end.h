#pragma once
#include <functional>

#include "program/events/stage_change.h"

namespace pvw {

struct App;
struct NextStage;

// Who is told, and in which order, when a ride begins, goes on into the next stage and is over: whoever has
// to do with one of these moments has a line there. What lies behind the end of a road is road_end.h's.

// The rider stands on a road that was loaded. beginRoad is the part without company, which pictures begin
// with.
void beginRide(App& app);
void beginRoad(App& app);
void beginRace(App& app);  // against whom, if anybody; a tour's leader wears the jersey

// The next stage follows this one. changeRoads puts it under the rider.
void goOnRiding(App& app, NextStage& next, NextRide ride, const std::function<void()>& changeRoads);

void leaveRide(App& app);

}  // namespace pvw
