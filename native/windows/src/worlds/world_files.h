#pragma once
#include <string>

#include "pv/base/json.h"

// The catalogues that lie beside the program, and what the rider's own folder remembers about worlds.
namespace pvw {

struct Worlds;

void loadLocalCatalogues(Worlds& worlds, const std::string& looksFolder);
// Merges a catalogue and lets one world lead the list. False when it changed nothing.
bool applyCatalogue(Worlds& worlds, const pv::Json& document);

// From and to ride-progress.json: the only place that reads and writes it.
void loadRideProgress(Worlds& worlds);
void saveRideProgress(Worlds& worlds, const std::string& worldId, double distanceM, double totalM);

}  // namespace pvw
