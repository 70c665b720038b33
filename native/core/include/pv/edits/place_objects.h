#pragma once
#include <map>
#include <string>
#include <utility>
#include <vector>

#include "pv/base/json.h"
#include "pv/edits/asset_library.h"
#include "pv/edits/placed_object.h"
#include "pv/stage/creator_batches.h"
#include "pv/world/files.h"

// What builders have placed, made into what the renderer draws.
namespace pv::edits {

struct CreatorObjectsReport {
  std::int32_t objects = 0, drawn = 0;
  std::int32_t models = 0, cards = 0;  // batches
  std::int64_t triangles = 0;
  std::int32_t unknownAssets = 0, failedAssets = 0;
  std::int32_t offGround = 0;  // stood at the road's height
  std::vector<std::string> notes;
};

// Models are loaded through files. What can't be placed is left out and told.
CreatorBatches placeCreatorObjects(const SceneData& stage, const Json& document, const Json& library,
                                   Files& files, CreatorObjectsReport& report);

// Stands on its lowest point, in the middle. Null without a triangle.
std::shared_ptr<const ModelVariant> makeModelVariant(const std::string& name, std::shared_ptr<const GLB> glb);

// Sorts placed objects into batches: those of one asset along 200 m of road are drawn together.
class CreatorSorter {
 public:
  // model: null for a card.
  void add(const CreatorAsset& asset, const std::shared_ptr<const ModelVariant>& model, double routeDistance,
           const CardInstance& instance);
  CreatorBatches take();

 private:
  struct Group {
    CreatorAsset asset;
    std::shared_ptr<const ModelVariant> model;
    std::vector<CardInstance> instances;
  };
  std::map<std::pair<std::string, int>, Group> groups_;  // by asset and segment of the road
  std::int32_t count_ = 0;
};

CardInstance placedInstance(const CreatorAsset& asset, const PlacedObject& object, float3 place);
DrawUniforms drawOf(const CreatorAsset& asset);

// Along the road, of the road's point nearest to a place in package coordinates.
double routeDistanceNear(const SceneData& stage, float x, float z);

// A few objects beside the road, to show that placed ones are drawn.
Json makeSampleEdits(const SceneData& stage, double distance);

}  // namespace pv::edits
