#pragma once
#include <string>

#include "pv/base/json.h"

// The catalogues that lie beside the program, and what the rider's own folder remembers about worlds.
namespace pvw {

struct Worlds;

void loadLocalCatalogues(Worlds& worlds, const std::string& looksFolder);
// Merges a catalogue and lets one world lead the list. False when it changed nothing.
bool applyCatalogue(Worlds& worlds, const pv::Json& document);
// Every frame on the pages: another one leads each day, while the program stays open.
void featureTodaysWorld(Worlds& worlds);

// Where each road can be gone on with: from and to ride-progress.json, of which each rider has his own. Nobody else
// reads or writes it.
void loadRideProgress(Worlds& worlds, const std::string& rider);
void saveRideProgress(Worlds& worlds, const std::string& worldId, double distanceM, double totalM);

}  // namespace pvw
