#pragma once
#include <functional>
#include <string>

#include "picture/gpu_world.h"
#include "picture/pipelines.h"
#include "picture/textures.h"
#include "pv/world/files.h"

namespace pvw {

class PipelineKinds;

// What the upload writes into and reports to.
struct UploadTarget {
  RenderLog& log;
  TextureStore& textures;
  GpuWorld& world;
  const Pipelines& pipelines;  // a layer without one is left out
  PipelineKinds* kinds;        // null: the same serve every world
  int shadowMapSize = 2048;
  const std::function<void(const std::string&)>& progress;

  void report(const std::string& text) const {
    if (progress) progress(text);
  }
};

// Gates and birds, which each ride puts up anew.
void uploadGates(const UploadTarget& target);

// Roads and shoulders, one mesh for each that can be made.
void uploadStrips(const UploadTarget& target, const std::vector<pv::RoadMesh>& strips,
                  std::vector<Mesh>& list, const char* name);

bool isGround(const pv::TileMesh& tile);  // else something that stands on it

// As they are uploaded: what stands close together is side by side. Heights don't count.
std::vector<pv::CardInstance> sortedByPlace(std::vector<pv::CardInstance> instances);

// Puts a stage on the GPU, in the order in which a world becomes visible. False when something is missing
// without which nobody can ride there; optional things leave a warning.
bool uploadStage(const UploadTarget& target, std::shared_ptr<const pv::SceneData> stage, pv::Files& files);

}  // namespace pvw
