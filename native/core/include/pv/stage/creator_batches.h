#pragma once
#include "pv/stage/scene.h"

namespace pv {

struct CreatorCardBatch {
  std::string texture;
  std::vector<CardInstance> instances;
  DrawUniforms draw;
  std::int32_t segment = 0;  // 200 m of road
  bool segmented = false;    // false: seen from everywhere
  bool castsShadows = false;
};

struct CreatorModelBatch {
  std::shared_ptr<const ModelVariant> model;  // batches of one model share the object
  std::vector<CardInstance> instances;
  std::int32_t segment = 0;
  DrawUniforms draw;
  bool castsShadows = false;
};

// What a world's creators placed in it, as the renderer takes it.
struct CreatorBatches {
  std::vector<CreatorModelBatch> models;
  std::vector<CreatorCardBatch> cards;
  std::int32_t objectCount = 0, drawnCount = 0;  // for the diagnostics
};

}  // namespace pv
