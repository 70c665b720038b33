#pragma once
#include <string>
#include <vector>

#include "picture/pass_timer.h"
#include "pv/base/json.h"

namespace pvw {

struct App;

// How fast pictures come and what the card does with its time.

// For the interface, under its own line of figures.
std::string performanceLine(const App& app);

// For reports of captures, bench runs and diagnostics. passes: those of one frame, or averages.
pv::Json renderStatsJson(const App& app, const std::vector<PassTime>& passes);
pv::Json gpuPassesJson(const std::vector<PassTime>& passes);
// Asks the display again and adds the members that a running ride reports.
void refreshDisplayStats(App& app, pv::Json& report);

}  // namespace pvw
