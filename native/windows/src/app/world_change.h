#pragma once
#include <string>

namespace pvw {

struct App;

// Between the start page and a ride. Main thread; nothing happens while a world is already being loaded.
void startWorldLoad(App& app, const std::string& worldId);

// The loading thread has ended, in one way or the other.
void takeLoadedWorld(App& app);
void showLoadFailure(App& app);

// Back to the start page from the loading page or a ride. save: the ride counts.
enum class RideCounts { no, yes };
void endRide(App& app, RideCounts counts);

}  // namespace pvw
