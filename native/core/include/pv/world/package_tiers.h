#pragma once
#include <set>
#include <string>
#include <vector>

#include "pv/base/json.h"

namespace pv {

struct PackageEntry;

enum class DetailTier { high, low };

// The pass in which a package of the manifest is opened: 0 the world itself, 1 its low-detail plans, 2 layers
// on top; -1 when it is not used.
int packageTier(const PackageEntry& package, DetailTier wanted);

// What a world may ask for in its manifest's "requires".
const std::set<std::string>& supportedFeatures();
// The names in required that are not supported, in their order.
std::vector<std::string> unmetRequirements(const Json& required, const std::set<std::string>& supported);

}  // namespace pv
