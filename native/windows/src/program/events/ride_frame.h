#pragma once
#include <vector>

#include "ui/outcomes.h"

namespace pvw {

struct App;
struct KeptRide;

// Connects the ride's session with the program: what the frame loop calls.

// The world was loaded: its road is read, for what stands along it and for the ride.
void prepareRoad(App& app);
void followKnownRoad(App& app);  // before each frame of a ride: more may be known of its course by now
void readRideSensors(App& app);  // before the ride's step
void recordRide(App& app, double step);  // after it, seconds
void refreshRideView(App& app);          // once a frame in a ride, for the screens

// Once a frame, on any page: tells the rider about rides that were just saved, and sends them.
void announceSavedRides(App& app);

// At the start: what the last run left behind is saved, and the rider hears of it once his units are known.
std::vector<KeptRide> takeRidesLeftBehind(App& app);
void tellAboutRidesLeftBehind(App& app, std::vector<KeptRide> rides);

// The rider asks for the ride to be kept. False: it goes on waiting, and the notice says why.
[[nodiscard]] bool saveThisRide(App& app, RequestNumber request);

}  // namespace pvw
