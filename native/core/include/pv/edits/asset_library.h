#pragma once
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "pv/base/json.h"

// The objects that builders choose from: models, and cards like those of a forest.
namespace pv::edits {

struct CreatorAsset {
  std::string id, set, kind, name;
  std::string url;    // of the model's or the picture's file
  bool card = false;  // else a model
  bool flat = false;  // a card that is lit evenly
  std::int32_t triangles = 0;
  float height = 1, radius = 0.5f;        // metres
  float frameWidth = 1, frameHeight = 1;  // of a card
  float footU = 0.5f;                     // where it stands, across its picture
};

// Sorted by id. Empty when the library can't be used.
std::vector<CreatorAsset> readAssetLibrary(const Json& document);
const CreatorAsset* findAsset(const std::vector<CreatorAsset>& library, std::string_view id);
// Each once, in the publisher's order.
std::vector<CreatorAsset> assetPalette(const std::vector<CreatorAsset>& library, const Json& document);

// --- finding one ---

struct AssetCategory {
  std::string name;
  std::vector<std::string> kinds;
};
const std::vector<AssetCategory>& assetCategories();
std::string assetCategory(std::string_view kind);  // "Other" for a kind of none
// category: "" for all.
bool assetMatches(const std::string& name, const std::string& kind, std::string_view category,
                  std::string_view search);
std::string assetThumbPath(std::string_view id);

// A line for the builder when a world gets too heavy, or "".
std::string weightWarning(std::int64_t triangles);

}  // namespace pv::edits
