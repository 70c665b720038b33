/*
 * Renders a land tile into a texture that the caller hands in. The view first gets its pipelines
 * and constant buffers, and a missing device afterwards means that nothing is drawn. Each draw
 * takes over the camera, fits its own depth and multisample textures to the target, writes the
 * constants once, and then goes through land, trees, shades, marks and floor in an order that
 * depth testing and blending rely on. The mesh and tree buffers it reads are members that the
 * setters of the same class fill between draws.
 */
#include "studio/tile_view.h"

#include "picture/pipelines.h"
#include "pv/stage/uniforms.h"

namespace pvw {
namespace {

namespace gpu = platform::gpu;
using gpu::Format;

constexpr std::array<float, 4> floorColour = {0.65f, 0.72f, 0.77f, 1};
constexpr float shadeLight = 0.28f;
constexpr float treesReach = 600;  // metres, as pv::tile::treesAround places them

// Three separate streams with strides of 12, 12 and 4 bytes, in the order in which drawMesh binds
// positions, normals and colours.
const gpu::InputLayout landLayout = {{{"POSITION", Format::rgb32Float, 0, 0},
                                      {"NORMAL", Format::rgb32Float, 1, 0},
                                      {"COLOR", Format::rgba8, 2, 0}},
                                     {{12}, {12}, {4}}};
// One stream that steps once per tree: 16 + 16 + 8 bytes make the stride of 40. CardInstance must
// keep the same order and size.
const gpu::InputLayout treeLayout = {{{"IPOS", Format::rgba32Float, 0, 0},
                                      {"ICARD", Format::rgba32Float, 0, 16},
                                      {"IRISE", Format::rg32Float, 0, 32}},
                                     {{40, true}}};

}  // namespace

bool TileView::init(const gpu::Device& device, const std::string& shaderCacheFolder) {
  RenderLog log;
  log.gpu = device;
  ShaderLibrary library(log);
  library.builtFolder = platform::builtShaderFolder();
  library.cacheFolder = shaderCacheFolder;
  device_ = device;

  using namespace states;
  const auto make = [&](const PipelineSpec& spec, gpu::Pipeline& out) {
    return makePipeline(library, log, spec, out);
  };
  const auto strip = gpu::Topology::triangleStrip;
  // The chain stops at the first failure, so the last entry in log.errors is the one that ended
  // it.
  const bool ready =
      make({"tile.hlsl", "land_v", "land_f", &landLayout}, land_) &&
      make({"tile.hlsl", "mark_v", "mark_f", &landLayout}, marks_) &&
      make({"tile.hlsl", "floor_v", "floor_f", &layouts::none, rasterNone, depthRead, blendOpaque, strip},
           floor_) &&
      log.check(device_.makeBuffer({"tile frame", gpu::BufferUse::constants, {}, true}, frameConstants_),
                "tile constants") &&
      log.check(device_.makeBuffer({"tile draw", gpu::BufferUse::constants, {}, true}, drawConstants_),
                "tile constants") &&
      log.check(device_.makeSampler({.name = "tile pictures", .filter = gpu::Filter::linearLevels}, sampler_),
                "tile sampler");
  // Giving the device back makes draw return early and makeBuffer answer null, so a failed view
  // can still be given meshes and trees.
  if (!ready) {
    error = log.errors.empty() ? "" : log.errors.back();
    device_ = {};
    return false;
  }

  // These three are optional. If one fails, trees_ is emptied even when it was made itself:
  // addPictures then keeps no picture, makeCards finds no kinds, and makeCones takes over.
  if (!make({"tile.hlsl", "tree_v", "tree_f", &treeLayout, rasterNone, depthWrite, blendOpaque, strip},
            trees_) ||
      !make({"tile.hlsl", "shade_v", "shade_f", &treeLayout, rasterNone, depthRead, blendAlpha, strip},
            shades_) ||
      !make({"tile.hlsl", "crown_v", "crown_f", &treeLayout, rasterNone, depthWrite, blendOpaque, strip},
            crowns_)) {
    notice = "tree cards unavailable (" + log.errors.back() + "): cones";
    trees_ = nullptr;
  }
  return true;
}

void TileView::look(const LandCamera& camera, std::uint32_t width, std::uint32_t height) {
  // At least one pixel each way, so that a window of no height does not lead to a division by zero
  // in the aspect.
  viewport_ = {static_cast<float>(std::max(width, 1u)), static_cast<float>(std::max(height, 1u))};
  constexpr float degrees = 57.2957795f;
  // The camera's angle is in radians and is passed on in degrees: the default 0.8726646 becomes
  // 50.
  camera_ = pv::lookLower(
      pv::viewAlong(camera.eye, camera.target - camera.eye, camera.fov * degrees, viewport_), camera.lifted);
}

ViewRay TileView::pickRay(float u, float v) const {
  const pv::CameraView& c = camera_;
  // The middle, u = v = 0.5, gives plain forward. u = 1 adds tanHalfFov * aspect to the right, and
  // v = 0 adds tanHalfFov upwards, because v runs down the picture.
  const pv::float3 direction =
      c.forward + c.right * ((2 * u - 1) * c.tanHalfFov * c.aspect) + c.up * ((1 - 2 * v) * c.tanHalfFov);
  return {c.eye, pv::normalize(direction)};
}

// Reads: meshes, tree pictures. Draws into target, over all of it, with reversed depth of its own.
void TileView::draw(gpu::Commands& commands, const gpu::Texture& target, const LandCamera& camera) {
  // Comes before the device check, so pickRay follows the camera even when nothing can be drawn.
  look(camera, target->width, target->height);
  if (!device_ || !prepareTargets(target)) return;

  pv::FrameUniforms frame = {};
  pv::setView(frame, camera_, viewport_, 0);
  constexpr pv::float3 sun = pv::tile::landSun;
  // A software device leaves out the finer work, unless a single still picture is wanted and time
  // matters less.
  const bool rich = still || !device_.info().software;
  pv::DrawUniforms draw = {};
  draw.a = {floor, relief, gridPlane, contours ? 1.0f : 0.0f};
  draw.b.w = rich ? 3.0f : 0.0f;
  draw.c = {sun.x, sun.y, sun.z, shadeLight};
  // From far away single trees would be a pixel each and shimmer.
  const float away = pv::length(camera.eye - camera.target);
  // Full 600 m up to a distance of 1400, 300 m at 1900, and nothing from 2400 on.
  const float reach = placed_.empty() ? 0 : treesReach * std::clamp((2400 - away) / 1000, 0.0f, 1.0f);
  // The last value is 1 up to a distance of 1500, 0.5 at 2750 and 0 from 4000. Below 1 the crowns
  // are drawn and above 0 the tree cards, so both are drawn in between.
  draw.e = {camera.target.x, camera.target.z, reach, std::clamp((4000 - away) / 2500, 0.0f, 1.0f)};
  // The shader gets this number through draw.tint and the draw call uses it too, so both must come
  // from the same variable.
  const std::uint32_t corners = away > 9000 ? 6 : 12;  // of a crown: from far it is some pixels wide
  draw.tint = {modelTreeCount_ > 0 ? 1.0f : 0.0f, static_cast<float>(corners), 0, 0};
  commands.write(frameConstants_, gpu::bytesOf(frame));
  commands.write(drawConstants_, gpu::bytesOf(draw));

  commands.setTargets(several_ ? several_ : target, depth_);
  commands.clearColour(floorColour);
  // With reversed depth 0 is the farthest value.
  commands.clearDepth(0);
  commands.setConstants(1, frameConstants_);
  commands.setConstants(2, drawConstants_);

  commands.setPipeline(land_);
  commands.setSampler(1, sampler_);
  for (const auto stage : {platform::ShaderStage::vertex, platform::ShaderStage::pixel})
    commands.setTexture(stage, 1, light_);
  if (draw.e.w < 1 && modelTreeCount_ > 0 && crowns_) {
    commands.setPipeline(crowns_);
    commands.setStream(0, modelTrees_);
    commands.draw(corners, modelTreeCount_);
    // drawMesh sets no pipeline of its own, so the land's must be back before the chunks.
    commands.setPipeline(land_);
  }
  if (draw.e.w > 0) drawTrees(commands);  // first: what they hide of the land is not drawn
  for (const Mesh& chunk : chunks_) drawMesh(commands, chunk);
  drawMesh(commands, cones_);
  // After the land, since shades are blended over it and only read depth.
  if (rich && draw.e.w > 0) drawShades(commands);
  commands.setPipeline(marks_);
  for (const Mesh& overlay : overlays_) drawMesh(commands, overlay);
  commands.setPipeline(floor_);
  commands.draw(4, 2);  // first what lies beyond it
  // Takes the multisampled texture off as a target before resolve reads from it.
  commands.setTargets(target, nullptr);
  if (several_) commands.resolve(several_, target);
}

bool TileView::prepareTargets(const gpu::Texture& target) {
  if (depth_ && depth_->width == target->width && depth_->height == target->height) return true;
  // Both go together, because colour and depth must agree in size and sample count.
  depth_ = several_ = nullptr;
  gpu::TextureDesc desc = {.name = "tile depth",
                           .width = target->width,
                           .height = target->height,
                           .format = Format::depth32,
                           .target = true};
  const bool smooth = still || !device_.info().software;
  // Four samples need both formats to support them. Otherwise several_ stays null and draw writes
  // straight into the target.
  if (smooth && device_.canDraw(target->format, 4) && device_.canDraw(Format::depth32, 4)) desc.samples = 4;
  if (device_.makeTexture(desc, depth_) != 0) return false;
  if (desc.samples == 1) return true;
  // The description is used again for the colour texture, which keeps its size and samples equal
  // to those of the depth.
  desc.name = "tile";
  desc.format = target->format;
  return device_.makeTexture(desc, several_) == 0;
}

void TileView::drawMesh(gpu::Commands& commands, const Mesh& mesh) {
  // Cleared chunks, failed uploads and absent cones all arrive here with a count of 0.
  if (mesh.indexCount == 0) return;
  commands.setStream(0, mesh.positions);
  commands.setStream(1, mesh.normals);
  commands.setStream(2, mesh.colours);
  commands.setIndices(mesh.indices);
  commands.drawIndexed(mesh.indexCount);
}

void TileView::drawTrees(gpu::Commands& commands) {
  if (batches_.empty()) return;
  commands.setPipeline(trees_);
  commands.setStream(0, instances_);
  // All batches share one instance buffer. Each has its own picture and a run of count trees from
  // first on.
  for (const Batch& batch : batches_) {
    commands.setTexture(platform::ShaderStage::pixel, 0, pictures_[batch.picture].texture);
    commands.draw(4, batch.count, 0, batch.first);
  }
  // Leaves the picture slot empty and the land pipeline set, as the chunks are drawn right after
  // this.
  commands.setTexture(platform::ShaderStage::pixel, 0, nullptr);
  commands.setPipeline(land_);
}

// On the land at the foot of each tree.
void TileView::drawShades(gpu::Commands& commands) {
  if (batches_.empty()) return;
  commands.setPipeline(shades_);
  commands.setStream(0, instances_);
  for (const Batch& batch : batches_) {
    // Pictures of whole rows get no shade.
    if (!pictures_[batch.picture].row) commands.draw(4, batch.count, 0, batch.first);
  }
}

}  // namespace pvw
