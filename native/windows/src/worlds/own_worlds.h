#pragma once
#include <functional>
#include <string>
#include <vector>

namespace pv {
struct WorldEntry;
}

namespace pvw {

struct RouteProfile;
struct Worlds;

// A world that riders made, as its source tells it: lands with a world, creations, worlds that were shared.
struct OwnWorldEntry {
  std::string id = {}, title = {}, subtitle = {};
  double distanceM = 0, ascentM = 0;       // 0: not known
  std::string owner = {};                  // "you", a name, or "" for a land's world
  std::vector<std::string> packages = {};  // of a creation that has several
  bool part = false;                       // one of those packages
};
using OwnWorldSource = std::function<std::vector<OwnWorldEntry>()>;

// Puts them behind the catalogue's worlds, when ids, titles, owners or parts are others than before. For every frame.
// An id that is already listed is skipped. True when the list changed.
bool refreshOwnWorlds(Worlds& worlds, const std::vector<OwnWorldSource>& sources);

// What nobody has named: the catalogue's own figures stand.
void takeMissingFigures(pv::WorldEntry& world, const RouteProfile& road);

}  // namespace pvw
