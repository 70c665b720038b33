#pragma once
#include <string>

#include "toolbox/updater.h"

namespace pvw {

struct App;
struct CatalogView;
struct Options;

// Updates while the program runs: what the rider is told, and when it starts anew. Main thread.
struct Updates {
  Updater updater;
  double askedAt = -1;     // when the updater was last asked; seconds, as the next two
  double restartAt = -1;   // the rider wants the update now
  bool startAnew = false;  // once this process has left
};

std::string updateFeed(const Options& options);  // "": there is none
void startUpdates(App& app);             // looks for a newer release, and notices that this one is new
void pumpUpdates(App& app, double now);  // once a frame
void restartAndUpdate(App& app);         // not during a ride
void finishUpdate(App& app);             // the last thing before the program ends

void showUpdate(CatalogView& view, const UpdateStatus& status, bool restarting);

}  // namespace pvw
