#include "pv/world/package_tiers.h"

#include "pv/world/world_documents.h"

namespace pv {

int packageTier(const PackageEntry& package, DetailTier wanted) {
  if (package.name == "world.bin") return 0;
  if (package.name == "world-low.bin") return wanted == DetailTier::low ? 1 : -1;
  return package.layer.empty() ? -1 : 2;
}

const std::set<std::string>& supportedFeatures() {
  static const std::set<std::string> features = {"art-direction", "environment", "physical-roads",
                                                 "road-surfaces", "venue"};
  return features;
}

std::vector<std::string> unmetRequirements(const Json& required, const std::set<std::string>& supported) {
  std::vector<std::string> unmet;
  for (const Json& item : required.items()) {
    if (const auto name = item.asString(); name && !supported.contains(*name)) unmet.push_back(*name);
  }
  return unmet;
}

}  // namespace pv
