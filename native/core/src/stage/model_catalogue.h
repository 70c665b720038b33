#pragma once
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "pv/stage/scene.h"

namespace pv {

class Files;

// The models of each kind of plant or rock, sorted by id. No list is empty.
using ModelCatalogue = std::map<std::string, std::vector<std::shared_ptr<const ModelVariant>>, std::less<>>;

struct ModelFilter {
  std::optional<std::vector<std::string>> kinds;  // none: all
  std::vector<std::string> exclude;               // ids, or names of the sources that models were made from
};

// Models that cannot be had are left out.
ModelCatalogue loadModelCatalogue(Files& files, const std::vector<std::string>& folders,
                                  const ModelFilter& filter);

}  // namespace pv
