#pragma once
#include <string>
#include <vector>

#include "pv/base/json.h"
#include "worldgen/preset.h"

namespace worldgen {

// The documents beside a world's packages, and those that list several worlds.

pv::Json routeDocument(const Preset& preset);
pv::Json lookDocument(const Preset& preset, bool art, const pv::Json& traversals);

struct PackageFile {
  std::string name, sha256;
  std::int64_t bytes = 0;
};
pv::Json manifestDocument(const Preset& preset, const std::vector<PackageFile>& packages,
                          const std::vector<std::string>& needs);

// One world of the catalogue; route is its route document.
pv::Json catalogueEntry(const Preset& preset, const pv::Json& route);
pv::Json catalogueDocument(const std::vector<pv::Json>& worlds);

// A journey through several worlds that join, and the index that lists it.
pv::Json collectionDocument(const std::vector<Preset>& stages, const std::vector<pv::Json>& routes);
pv::Json collectionsIndex(const pv::Json& collection);

}  // namespace worldgen
