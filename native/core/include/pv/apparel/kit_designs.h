#pragma once
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "pv/apparel/kit_design.h"
#include "pv/base/ids.h"

namespace pv::apparel {

struct StoredDesign {
  std::string id;
  KitDesign design;
};

// The rider's own kit designs and the one that is worn: the file kit-designs.json. An id that begins with
// "preset:" is one of kitPresets().
struct KitDesigns {
  std::string worn;
  std::vector<StoredDesign> designs;  // in the order shown
  JsonValue::Array keptEntries;       // of the file, which this version can't read
  JsonValue::Object extra;            // the same for the file's own members
};

std::optional<KitDesigns> readKitDesigns(std::string_view text);
std::string writeKitDesigns(const KitDesigns& store);

const KitDesign* findDesign(const KitDesigns& store, std::string_view id);  // null: none
const KitDesign& wornDesign(const KitDesigns& store);                       // a preset when the id is stale
std::string addDesign(KitDesigns& store, KitDesign design, RandomSource random);  // answers its new id
bool removeDesign(KitDesigns& store, std::string_view id);                        // false: there was none
std::string uniqueDesignName(const KitDesigns& store, const std::string& name);   // "Navy", "Navy 2", …

// For a rider without a store: one design, "My kit", in the colours of legacyColours.
KitDesigns myKitDesigns(std::span<const std::int32_t> colours, RandomSource random);

}  // namespace pv::apparel
