/*
 * Reads a set of kit designs from JSON, writes it back, and finds, adds and removes designs in it.
 * Reading sets aside entries it cannot decode and members it does not know, and writing puts them
 * back beside the decoded designs. The worn design is held as an id, which names a stored design
 * or, behind the prefix, a built-in preset. An id that leads nowhere is allowed: wornDesign then
 * answers the first preset, so the preset list must not be empty.
 */
#include "pv/apparel/kit_designs.h"

#include <algorithm>
#include <array>
#include <utility>

namespace pv::apparel {
namespace {

constexpr std::string_view presetPrefix = "preset:";

std::string firstPresetId() {
  return std::string(presetPrefix) + kitPresets().front().id;
}

// Each byte picks one character, so 37 gives 'b', as 37 % 36 is 1. The alphabet has no colon,
// which keeps a made id from being taken for a preset's.
std::string makeDesignId(RandomSource random) {
  constexpr std::string_view letters = "abcdefghijklmnopqrstuvwxyz0123456789";
  std::array<unsigned char, 8> bytes = {};
  random(bytes.data(), bytes.size());
  std::string id;
  for (const unsigned char byte : bytes) id += letters[byte % letters.size()];
  return id;
}

auto positionOf(const KitDesigns& store, std::string_view id) {
  return std::find_if(store.designs.begin(), store.designs.end(),
                      [&](const StoredDesign& stored) { return stored.id == id; });
}

std::optional<StoredDesign> readEntry(const JsonValue& entry) {
  const JsonValue *const id = findMember(entry, "id"), *const text = findMember(entry, "d");
  if (!id || !id->as<std::string>() || !text) return std::nullopt;
  std::optional<KitDesign> design = decodeKitDesign(*text);
  if (!design) return std::nullopt;
  return StoredDesign{*id->as<std::string>(), std::move(*design)};
}

}  // namespace

std::optional<KitDesigns> readKitDesigns(std::string_view text) {
  const std::optional<JsonValue> value = parseJson(text);
  const auto* const members = value ? value->as<JsonValue::Object>() : nullptr;
  if (!members) return std::nullopt;
  KitDesigns store;
  store.extra = *members;
  for (const char* const known : {"v", "worn", "designs"}) store.extra.erase(known);
  const JsonValue* const designs = findMember(*value, "designs");
  if (const auto* entries = designs ? designs->as<JsonValue::Array>() : nullptr) {
    for (const JsonValue& entry : *entries) {
      if (std::optional<StoredDesign> stored = readEntry(entry)) {
        store.designs.push_back(std::move(*stored));
      } else {
        // Kept raw. Writing puts these behind the decoded designs, so A, unreadable, B comes back
        // as A, B, unreadable.
        store.keptEntries.push_back(entry);
      }
    }
  }
  // The id is taken without a check that a design has it. When it is missing or no string, the
  // first stored design is worn, or the first preset if none is stored.
  const JsonValue* const worn = findMember(*value, "worn");
  if (worn && worn->as<std::string>()) {
    store.worn = *worn->as<std::string>();
  } else {
    store.worn = store.designs.empty() ? firstPresetId() : store.designs.front().id;
  }
  return store;
}

std::string writeKitDesigns(const KitDesigns& store) {
  JsonValue::Array entries;
  for (const StoredDesign& stored : store.designs) {
    entries.push_back(
        JsonValue::Object{{"id", stored.id}, {"d", encodeKitDesign(stored.design, WithName::yes)}});
  }
  entries.insert(entries.end(), store.keptEntries.begin(), store.keptEntries.end());
  JsonValue::Object out = store.extra;
  out["designs"] = std::move(entries);
  out["v"] = 1;
  out["worn"] = store.worn;
  return writeJson(out);
}

// A pointer into the store must not be used after designs are added or removed, since either can
// move them.
const KitDesign* findDesign(const KitDesigns& store, std::string_view id) {
  if (id.starts_with(presetPrefix)) {
    const std::string_view name = id.substr(presetPrefix.size());
    const auto found = std::find_if(kitPresets().begin(), kitPresets().end(),
                                    [&](const KitPreset& preset) { return preset.id == name; });
    return found == kitPresets().end() ? nullptr : &found->design;
  }
  const auto found = positionOf(store, id);
  return found == store.designs.end() ? nullptr : &found->design;
}

const KitDesign& wornDesign(const KitDesigns& store) {
  const KitDesign* const worn = findDesign(store, store.worn);
  return worn ? *worn : kitPresets().front().design;
}

std::string addDesign(KitDesigns& store, KitDesign design, RandomSource random) {
  // Draws again while the id is taken, so the source must give varying bytes for the loop to end.
  std::string id = makeDesignId(random);
  while (findDesign(store, id)) id = makeDesignId(random);
  store.designs.push_back({id, std::move(design)});
  return id;
}

bool removeDesign(KitDesigns& store, std::string_view id) {
  const auto found = positionOf(store, id);
  if (found == store.designs.end()) return false;
  // Compared before the erase, because id may be a view of the very string that goes with the
  // entry.
  const bool worn = store.worn == id;
  store.designs.erase(found);
  if (worn) store.worn = store.designs.empty() ? firstPresetId() : store.designs.front().id;
  return true;
}

// With "Home" and "Home 2" stored, "Home" becomes "Home 3"; a free name comes back unchanged.
std::string uniqueDesignName(const KitDesigns& store, const std::string& name) {
  std::string candidate = name;
  // Holds candidate by reference, so each round tests the newest try.
  const auto taken = [&](const StoredDesign& stored) { return stored.design.name == candidate; };
  for (int number = 2; std::any_of(store.designs.begin(), store.designs.end(), taken); ++number)
    candidate = name + " " + std::to_string(number);
  return candidate;
}

KitDesigns myKitDesigns(std::span<const std::int32_t> colours, RandomSource random) {
  KitDesigns store;
  store.worn = addDesign(store, designFromLegacyColours(colours, "My kit"), random);
  return store;
}

}  // namespace pv::apparel
