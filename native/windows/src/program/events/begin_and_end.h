#pragma once
#include "ride/stage_stream.h"

namespace pvw {

struct App;

// Who is told, and in which order, when a ride begins, goes on into the next stage and is over: whoever has
// to do with one of these moments has a line there. What lies behind the end of a road is road_end.h's.

// The rider stands on a road that was loaded. beginRoad is the part without company, which pictures begin
// with.
void beginRide(App& app);
void beginRoad(App& app);
void beginRace(App& app);  // against whom, if anybody; a tour's leader wears the jersey

// What lies behind the road's end comes nearer. Every frame of a ride, before its step.
void followStages(App& app);
void goOnRiding(App& app, NextRide ride);  // the next stage follows this one

void leaveRide(App& app);

}  // namespace pvw
