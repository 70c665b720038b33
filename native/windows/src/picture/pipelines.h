#pragma once
#include "picture/shader_library.h"
#include "platform/gpu.h"

namespace pvw {

// The fixed states of all world passes, by the names that passes use. The main view has reversed depth (near
// is 1, cleared to 0), shadow maps have ordinary depth (cleared to 1).
namespace states {
using platform::gpu::Blend;
using platform::gpu::BlendState;
using platform::gpu::Compare;
using platform::gpu::Cull;
using platform::gpu::DepthState;
using platform::gpu::RasterState;

inline constexpr RasterState rasterNone = {};
inline constexpr RasterState rasterBack = {.cull = Cull::back};
inline constexpr RasterState rasterTerrain = {.cull = Cull::back, .depthBias = -2, .slopeBias = -2};
inline constexpr RasterState rasterShadow = {.depthBias = 2, .slopeBias = 2.5f, .depthClip = false};
inline constexpr RasterState rasterRiderShadow = {.depthClip = false};
inline constexpr RasterState rasterNeighbourRoad = {.depthBias = -1, .slopeBias = -0.5f};

inline constexpr DepthState depthWrite = {Compare::greaterEqual, true};
inline constexpr DepthState depthRead = {Compare::greaterEqual, false};
inline constexpr DepthState depthNone = {Compare::always, false};
inline constexpr DepthState depthShadow = {Compare::lessEqual, true};
inline constexpr DepthState depthEqual = {Compare::equal, false};

inline constexpr BlendState blendOpaque = {};
inline constexpr BlendState blendCoverage = {.alphaToCoverage = true};
inline constexpr BlendState blendAlpha = {.blend = Blend::alpha};
inline constexpr BlendState blendDepthCoverage = {.alphaToCoverage = true, .writeColour = false};
inline constexpr BlendState blendNoColour = {.writeColour = false};
}  // namespace states

// How vertices and instances lie in their buffers, by the names in the shaders.
namespace layouts {
extern const platform::gpu::InputLayout none, terrain, road, drape, card, model, skin, position, water,
    cobble, plant, masonry;
}

// What a pipeline is made from: a file of the library, its functions, and states.
struct PipelineSpec {
  const char* file = "";
  const char* vertexEntry = "";
  const char* pixelEntry = nullptr;  // none: depth only
  const platform::gpu::InputLayout* layout = &layouts::none;
  platform::gpu::RasterState raster = states::rasterNone;
  platform::gpu::DepthState depth = states::depthWrite;
  platform::gpu::BlendState blend = states::blendOpaque;
  platform::gpu::Topology topology = platform::gpu::Topology::triangles;
};
// False after a line in the log.
bool makePipeline(ShaderLibrary& library, RenderLog& log, const PipelineSpec& spec,
                  platform::gpu::Pipeline& out);

// One pipeline for targets with several samples, where edges come from alpha, and one for those with a single
// one.
struct CoveragePipeline {
  platform::gpu::Pipeline several, single;
  const platform::gpu::Pipeline& operator()(bool multisampled) const {
    return multisampled ? several : single;
  }
};

// The materials of worlds that are painted by rules.
struct EnvironmentPipelines {
  platform::gpu::Pipeline terrain, terrainJoint, road, verge, masonry, plantShadow;
  platform::gpu::Pipeline roadBeside, vergeBeside;  // of the stage beside the ridden one
  CoveragePipeline plants;
  bool complete = false;
};

// Every pipeline of the world. Those of layers are null when their shader failed, and the layer is left out.
struct Pipelines {
  platform::gpu::Pipeline sky;
  platform::gpu::Pipeline terrain, terrainJoint;
  platform::gpu::Pipeline terrainOpen;  // both sides: gates and birds
  platform::gpu::Pipeline road, shoulder, drape;
  platform::gpu::Pipeline roadBeside, shoulderBeside;  // of the stage beside the ridden one
  CoveragePipeline card, cardDepth, cardEqual, model;
  CoveragePipeline sward;                  // grass beside the road
  platform::gpu::Pipeline skin, skinOpen;  // open: hair, from both sides
  platform::gpu::Pipeline shadowPosition, shadowCard, shadowModel, shadowSkin;
  platform::gpu::Pipeline hud, blit;
  platform::gpu::Pipeline water, cobble;  // layers
  platform::gpu::Pipeline cloth;          // of riders in a kit; without it they wear it as a plain picture
  EnvironmentPipelines environment;

  bool create(ShaderLibrary& library, RenderLog& log);

 private:
  void createEnvironmentPipelines(ShaderLibrary& library, RenderLog& log);
};

}  // namespace pvw
