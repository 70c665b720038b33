#pragma once

namespace pvw {

struct App;

// The stage beside the ridden one: joined as soon as it is ready, and let go of once the rider is away. Every
// frame, before the ride's step.
void keepStageBeside(App& app);

// Joins the next stage when it is ready, so that it is seen beyond the end of this one from now on.
void attachNextStage(App& app);

// --- the rider is at the end of the road ---
enum class NextRide { same, another };  // another: a finish lies between the two roads
void rideOntoNextStage(App& app, NextRide ride);
void turnRound(App& app);  // and rides the same road back

}  // namespace pvw
