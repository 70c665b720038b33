#include "pv/edits/asset_library.h"

#include <algorithm>

#include "pv/base/number.h"
#include "pv/base/text.h"

namespace pv::edits {
namespace {

std::string text(const Json& object, const char* key) {
  return object[key].asString().value_or("");
}

}  // namespace

std::vector<CreatorAsset> readAssetLibrary(const Json& document) {
  std::vector<CreatorAsset> library;
  const Json assets = document["assets"];
  for (const Json& item : assets.items()) {
    const auto id = item["id"].asString(), url = item["url"].asString();
    if (!id || !url) continue;
    library.push_back({.id = *id,
                       .set = text(item, "set"),
                       .kind = text(item, "kind"),
                       .name = item["name"].asString().value_or(*id),
                       .url = *url,
                       .card = text(item, "type") == "card",
                       .flat = item["flat"].asBool().value_or(false),
                       .triangles = toInt32(item["tris"].asNumber().value_or(0)),
                       .height = item["height"].numberOr(1),
                       .radius = item["radius"].numberOr(0.5f),
                       .frameWidth = item["frameW"].numberOr(1),
                       .frameHeight = item["frameH"].numberOr(1),
                       .footU = item["footU"].numberOr(0.5f)});
  }
  std::stable_sort(library.begin(), library.end(), [](const auto& a, const auto& b) { return a.id < b.id; });
  return library;
}

const CreatorAsset* findAsset(const std::vector<CreatorAsset>& library, std::string_view id) {
  const auto found = std::lower_bound(library.begin(), library.end(), id,
                                      [](const CreatorAsset& a, std::string_view b) { return a.id < b; });
  return found != library.end() && found->id == id ? &*found : nullptr;
}

std::vector<CreatorAsset> assetPalette(const std::vector<CreatorAsset>& library, const Json& document) {
  std::vector<CreatorAsset> palette;
  std::vector<const CreatorAsset*> taken;
  const Json assets = document["assets"];
  for (const Json& item : assets.items()) {
    const CreatorAsset* asset = findAsset(library, text(item, "id"));
    if (!asset || std::find(taken.begin(), taken.end(), asset) != taken.end()) continue;
    taken.push_back(asset);
    palette.push_back(*asset);
  }
  return palette;
}

const std::vector<AssetCategory>& assetCategories() {
  static const std::vector<AssetCategory> categories = {
      {"Trees", {"tree", "sapling", "young", "stump", "roots"}},
      {"Plants", {"flower", "grass", "herb", "fern", "shrub", "moss", "litter"}},
      {"Rocks", {"rock", "boulder", "stone", "rockface"}},
      {"Fences and walls", {"fence", "gate", "stone-wall", "barrier"}},
      {"Roadside", {"pole", "lamp", "hydrant", "bin", "log"}},
      {"Buildings and props", {"building", "crate", "barrel", "bucket", "ladder", "planter"}}};
  return categories;
}

std::string assetCategory(std::string_view kind) {
  for (const AssetCategory& category : assetCategories()) {
    if (std::find(category.kinds.begin(), category.kinds.end(), kind) != category.kinds.end())
      return category.name;
  }
  return "Other";
}

bool assetMatches(const std::string& name, const std::string& kind, std::string_view category,
                  std::string_view search) {
  const std::string own = assetCategory(kind);
  if (!category.empty() && category != own) return false;
  const std::string wanted = toLower(trimText(search));
  const auto holds = [&](const std::string& text) { return text.find(wanted) != text.npos; };
  return holds(toLower(name)) || holds(kind) || holds(toLower(own));
}

std::string assetThumbPath(std::string_view id) {
  std::string name(id);
  if (name.starts_with("card:")) name[4] = '-';
  return "/assets/thumbs/" + replaceAll(std::move(name), "/", "--") + ".jpg";
}

std::string weightWarning(std::int64_t triangles) {
  if (triangles > 1'500'000) return "This many objects will slow phones. Remove some or use lighter ones.";
  return triangles > 300'000 ? "Getting heavy for phones: consider fewer or lighter objects." : "";
}

}  // namespace pv::edits
