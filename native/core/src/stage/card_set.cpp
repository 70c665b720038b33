/*
 * Collects picture cards from folders, each with a cards.json index, into one map by id. The main
 * folder must have an index, while extra folders without one are passed over. Later folders
 * replace cards of the same id, so the order of "extraCards" decides which wins.
 */
#include "card_set.h"

#include <algorithm>
#include <stdexcept>

#include "look_values.h"
#include "pv/base/file.h"
#include "pv/base/number.h"
#include "pv/world/files.h"

namespace pv {

CardSet::CardSet(Files& files, const Json& assets, std::string_view defaultFolder) {
  const std::string folder = withTrailingSlash(jsonStringOr(assets["cards"], defaultFolder));
  if (!add(files, folder)) throw std::runtime_error("card set missing: " + folder + "cards.json");
  for (const Json& extra : assets["extraCards"].items()) {
    if (const auto path = extra.asString()) add(files, withTrailingSlash(*path));
  }
}

bool CardSet::add(Files& files, const std::string& folder) {
  const Json index = readJsonFile(files, folder + "cards.json", true);
  for (const Json& item : index["cards"].items()) {
    const auto id = item["id"].asString(), file = item["file"].asString();
    // An entry without an id or a file is left out and does not spoil the rest of its folder.
    if (!id || !file) continue;
    const auto light = item["light"].asString();
    cards_[*id] = {folder + *file,
                   light ? folder + *light : "",
                   item["frameW"].numberOr(1),
                   item["frameH"].numberOr(1),
                   item["footU"].numberOr(0.5f),
                   jsonStringOr(item["kind"], ""),
                   isOn(item["flat"]),
                   std::max(toInt32(item["columns"].numberOr(1)), 1)};
  }
  // Tells whether there was an index, not whether it held any cards.
  return static_cast<bool>(index);
}

const Card* CardSet::find(const std::string& name, bool lit) const {
  // The first match wins. For "oak", a lit world tries "oak-flat", "oak" and "oak-full"; an unlit
  // one starts at "oak".
  for (const char* ending : {"-flat", "", "-full"}) {
    if (!lit && std::string_view(ending) == "-flat") continue;
    const auto at = cards_.find(name + ending);
    if (at != cards_.end()) return &at->second;
  }
  return nullptr;
}

}  // namespace pv
