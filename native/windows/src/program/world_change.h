#pragma once
#include <string>

#include "studio/ride_edits.h"

namespace pvw {

struct App;
struct Options;
struct RideStart;

// Between the start page and a ride. Main thread.

// The road that the command line asks for, or the one that a run without the start page takes.
RideStart givenRoad(const Options& options);
// A GPX file of the command line becomes that road without being kept: for pictures and measured runs. True also when
// there is none.
[[nodiscard]] bool loadGpxDirect(App& app);

// What riders built in a world, for a stage that is about to be made.
PlaceObjects whatWasBuilt(App& app, const std::string& worldId);

// The world in which such a ride begins.
std::string firstWorldOf(const App& app, const RideStart& start);

// A course has no road of its own: its ride begins with the stage that lies where it shall start.
void chooseRoad(App& app, const RideStart& start);

// The one way onto a road. Nothing happens while a world is already being loaded.
void startRide(App& app, const RideStart& start);

// Its world is loaded as soon as it is known which one: where on a long road a start lies is told by the lengths of its
// parts.
void loadFirstWorld(App& app);

// For runs without a window, in one call: the world of the options is prepared, lies on the graphics card and
// the rider stands on its road. False: the errors say why.
[[nodiscard]] bool loadWorldNow(App& app);

// The loading thread has ended. A race over a course waits for the heights of all of it: its simulated riders ride by
// them, here as on everybody's PC. Without them the load fails.
[[nodiscard]] bool mayTakeWorld(App& app);
// Its stage goes to the graphics card and the ride begins.
void takeLoadedWorld(App& app);
// It has ended without one: the loading page says why.
void showLoadFailure(App& app);

// Back to the start page, from a ride or from the loading page. A ride that counts is recorded.
enum class RideCounts { no, yes };
void endRide(App& app, RideCounts counts);

}  // namespace pvw
