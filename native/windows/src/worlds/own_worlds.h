#pragma once
#include <functional>
#include <string>
#include <vector>

namespace pvw {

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

// Puts them behind the catalogue's worlds, when ids, titles or owners are others than before. For every frame
// of the home page. An id that is already listed is skipped. True when the list changed.
bool refreshOwnWorlds(Worlds& worlds, const std::vector<OwnWorldSource>& sources);

// The name of a package for the rider: of its world, or as a part of the one that holds it.
std::string packageTitle(const Worlds& worlds, const std::string& packageId, const std::string& fallback);

}  // namespace pvw
