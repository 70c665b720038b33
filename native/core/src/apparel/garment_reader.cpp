#include <algorithm>
#include <utility>

#include "pv/apparel/garment_manifest.h"

namespace pv::apparel {
namespace {

// The members of one object of the document. A member of another type counts as missing.
class Members {
 public:
  explicit Members(const JsonValue* value) : members_(value ? value->as<JsonValue::Object>() : nullptr) {}

  const JsonValue* find(const std::string& key) const {
    if (!members_) return nullptr;
    const auto found = members_->find(key);
    return found == members_->end() ? nullptr : &found->second;
  }
  template <typename T>
  const T* as(const std::string& key) const {
    const JsonValue* const value = find(key);
    return value ? value->as<T>() : nullptr;
  }
  template <typename T>
  void take(const std::string& key, T& to) const {
    if (const auto* value = as<T>(key)) to = *value;
  }
  void take(const std::string& key, std::optional<std::string>& to) const {
    if (const auto* value = as<std::string>(key)) to = *value;
  }
  void take(const std::string& key, double& to) const {
    if (const JsonValue* value = find(key)) to = numberOf(*value).value_or(to);
  }
  template <typename T, typename Read>
  void each(const std::string& key, std::vector<T>& to, const Read& read) const {
    if (const auto* items = as<JsonValue::Array>(key))
      for (const JsonValue& item : *items) read(Members(&item), to);
  }
  std::vector<double> numbers(const std::string& key) const {
    std::vector<double> out;
    if (const auto* items = as<JsonValue::Array>(key))
      for (const JsonValue& item : *items)
        if (const auto number = numberOf(item)) out.push_back(*number);
    return out;
  }
  void take(const std::string& key, std::array<double, 2>& to) const {
    if (const std::vector<double> pair = numbers(key); pair.size() == 2) to = {pair[0], pair[1]};
  }
  void take(const std::string& key, float3& to) const {
    const std::vector<double> v = numbers(key);
    if (v.size() == 3) to = {static_cast<float>(v[0]), static_cast<float>(v[1]), static_cast<float>(v[2])};
  }
  const JsonValue::Object& all() const {
    static const JsonValue::Object none;
    return members_ ? *members_ : none;
  }

 private:
  static std::optional<double> numberOf(const JsonValue& value) {
    if (const auto* whole = value.as<std::int64_t>()) return static_cast<double>(*whole);
    if (const auto* real = value.as<double>()) return *real;
    return std::nullopt;
  }

  const JsonValue::Object* members_;
};

void readGroup(const Members& from, std::vector<GarmentGroup>& to) {
  const auto* const id = from.as<std::string>("id");
  if (!id) return;
  GarmentGroup group = {*id, *id};
  from.take("title", group.title);
  to.push_back(std::move(group));
}

void readRegion(const Members& from, std::vector<GarmentRegion>& to) {
  const auto* const id = from.as<std::string>("id");
  if (!id) return;
  GarmentRegion region;
  region.id = region.title = *id;
  from.take("title", region.title);
  from.take("group", region.group);
  from.take("via", region.via);
  from.take("inherit", region.inherit);
  from.take("tone", region.tone);
  from.take("trim", region.trim);
  if (const auto* colour = from.as<std::string>("default")) region.defaultColour = parseHexColour(*colour);
  from.take("fabric", region.fabric);
  from.take("rough", region.rough);
  from.take("sheen", region.sheen);
  from.take("part", region.part);
  for (const auto& [variant, value] : Members(from.find("skinUnless")).all())
    if (const auto* text = value.as<std::string>()) region.skinUnless[variant] = *text;
  to.push_back(std::move(region));
}

void readSlot(const Members& from, std::vector<GarmentSlot>& to) {
  const auto* const id = from.as<std::string>("id");
  if (!id) return;
  GarmentSlot slot;
  slot.id = slot.title = *id;
  from.take("title", slot.title);
  if (from.as<JsonValue::Array>("kinds")) slot.kinds = stringList(from.find("kinds"));
  slot.regions = stringList(from.find("regions"));
  from.take("origin", slot.origin);
  from.take("across", slot.across);
  from.take("up", slot.up);
  from.take("out", slot.out);
  from.take("room", slot.room);
  from.take("capMax", slot.capMax);
  from.take("offered", slot.offered);
  to.push_back(std::move(slot));
}

void readTorso(const Members& from, TorsoSpace& torso) {
  from.take("H", torso.height);
  from.take("D", torso.depth);
  from.take("halfWidth", torso.halfWidth);
  from.take("front", torso.front);
  torso.chestHeight = torso.height[0] + 0.6 * torso.span();
  from.take("chestH", torso.chestHeight);
  from.take("armX", torso.armX);
  from.take("armRadius", torso.armRadius);
}

std::string titleCase(std::string text) {
  const auto isLetter = [](char c) { return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z'); };
  bool begins = true;
  for (char& c : text) {
    if (isLetter(c)) c = static_cast<char>(begins ? c & ~0x20 : c | 0x20);
    begins = std::string_view(" -._").find(c) != std::string_view::npos;
  }
  return text;
}

void deriveGroups(GarmentManifest& manifest) {
  for (const GarmentRegion& region : manifest.regions) {
    const auto same = [&](const GarmentGroup& group) { return group.id == region.group; };
    if (std::none_of(manifest.groups.begin(), manifest.groups.end(), same))
      manifest.groups.push_back({region.group, titleCase(region.group)});
  }
}

GarmentManifest makeLegacyManifest() {
  GarmentManifest manifest;
  manifest.mapVersion = "legacy";
  constexpr const char* rows[][3] = {{"jersey.body", "Jersey", "jersey"},
                                     {"bibs.body", "Bibs", "bibs"},
                                     {"helmet", "Helmet", "helmet"},
                                     {"shoes", "Shoes", "shoes"},
                                     {"bike", "Bike", "bike"}};
  for (const auto& [id, title, group] : rows) {
    GarmentRegion region;
    region.id = id;
    region.title = title;
    region.group = group;
    region.part = group;
    region.via = "repaint";
    manifest.groups.push_back({group, title});
    manifest.regions.push_back(std::move(region));
  }
  manifest.patterns["solid"];
  return manifest;
}

}  // namespace

std::optional<GarmentManifest> readGarmentManifest(const JsonValue& document) {
  const Members from(&document);
  const auto *const format = from.as<std::string>("format"), *const version =
                                                                 from.as<std::string>("mapVersion");
  if (!format || *format != "pelvantir-garment-map/1" || !version || version->empty() ||
      !from.as<JsonValue::Array>("regions")) {
    return std::nullopt;
  }
  GarmentManifest manifest;
  manifest.mapVersion = *version;
  from.each("groups", manifest.groups, readGroup);
  from.each("regions", manifest.regions, readRegion);
  if (manifest.groups.empty()) deriveGroups(manifest);
  manifest.fields = stringList(from.find("fields"));
  for (const auto& [kind, value] : Members(from.find("patterns")).all())
    manifest.patterns[kind] = stringList(findMember(value, "needs"));
  from.each("slots", manifest.slots, readSlot);
  for (const auto& [id, value] : Members(from.find("variants")).all()) {
    GarmentVariant variant = {id, stringList(findMember(value, "values")), {}};
    if (variant.values.empty()) continue;
    variant.defaultValue = variant.values[0];
    Members(&value).take("default", variant.defaultValue);
    manifest.variants.push_back(std::move(variant));
  }
  from.each("panels", manifest.panels, [](const Members& panel, std::vector<std::string>& to) {
    panel.take("region", to.emplace_back());
  });
  if (const JsonValue* torso = Members(from.find("space")).find("torso");
      torso && torso->as<JsonValue::Object>())
    readTorso(Members(torso), manifest.torso);
  return manifest;
}

std::optional<GarmentManifest> parseGarmentManifest(std::string_view text) {
  const std::optional<JsonValue> document = parseJson(text);
  return document ? readGarmentManifest(*document) : std::nullopt;
}

const GarmentManifest& legacyGarmentManifest() {
  static const GarmentManifest manifest = makeLegacyManifest();
  return manifest;
}

}  // namespace pv::apparel
