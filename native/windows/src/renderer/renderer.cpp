#include "renderer/renderer.h"

#include <algorithm>
#include <cmath>

#include "renderer/passes/passes.h"
#include "renderer/world_upload.h"

namespace pvw {

using Stage = platform::ShaderStage;

namespace {

// Looks along forward; near is 0.3 m, there is no far limit to speak of. Depth is 1 near and 0 far away.
void placeCamera(pv::FrameUniforms& f, const PinnedCamera& camera, pv::float3 fallbackForward, float width,
                 float height, float time) {
  pv::float3 forward = camera.target - camera.eye;
  if (pv::length(forward) < 0.5f) forward = fallbackForward;
  forward = pv::normalize(forward);
  const pv::float3 right = pv::normalize(pv::cross(forward, {0, 1, 0}));
  const pv::float3 up = pv::cross(right, forward);
  const pv::float3 eye = camera.eye;
  const float aspect = width / std::max(1.0f, height);
  const float t = std::tan(camera.fovDeg * 3.14159265f / 180 * 0.5f);
  pv::float4x4 view, projection;
  view.m = {right.x,
            up.x,
            -forward.x,
            0,
            right.y,
            up.y,
            -forward.y,
            0,
            right.z,
            up.z,
            -forward.z,
            0,
            -pv::dot(eye, right),
            -pv::dot(eye, up),
            pv::dot(eye, forward),
            1};
  projection.m = {1 / t / aspect, 0, 0, 0, 0, 1 / t, 0, 0, 0, 0, 5.0000253e-6f, -1, 0, 0, 0.30000150f, 0};
  f.viewProj = pv::multiply(projection, view);
  f.camPos = {eye.x, eye.y, eye.z, time};
  f.camRight = {right.x, right.y, right.z, t};
  f.camUp = {up.x, up.y, up.z, aspect};
  f.camFwd = {forward.x, forward.y, forward.z, 0};
  f.misc.z = width;
  f.misc.w = height;
}

}  // namespace

Renderer::Renderer(Device& device) : device_(device) {
  log.gpu = device.gpu;
}

bool Renderer::createPipelines() {
  library.folder = shaderDir;
  library.cacheFolder = shaderCacheDir;
  const bool shaders = pipelines.create(library, log);
  const bool objects = fixed.create(log, shadowMapSize);
  return shaders && objects && log.errors.empty();
}

bool Renderer::setOutputSize(std::uint32_t width, std::uint32_t height) {
  width = std::max(width, 1u);
  height = std::max(height, 1u);
  if (targets.resolve && width == targets.width && height == targets.height) return true;
  targets.msaaRequested = msaaRequested;
  return targets.create(log, width, height);
}

bool Renderer::uploadWorld(std::shared_ptr<const pv::SceneData> stage, pv::Files& files, const std::string&,
                           const Progress& progress) {
  const UploadTarget target = {log, textures, world, static_cast<int>(shadowMapSize), progress};
  sunMapDrawn_ = false;
  const bool uploaded = uploadStage(target, std::move(stage), files);
  frameConstants = world.look.frame;
  return uploaded;
}

void Renderer::renderFrame(platform::gpu::Commands& commands, pv::Ride& ride, double dt, float time) {
  (void)ride;
  (void)dt;
  if (!world.stage || !targets.resolve) return;
  drawStats.clear();
  frameCounter++;
  FrameContext frame(commands, pipelines, fixed, targets, frameConstants, drawStats);
  frame.timer = passTimer;
  frame.pinned = pinned.has_value();
  const pv::FrameUniforms before = frameConstants;
  if (pinned) {
    placeCamera(frameConstants, *pinned, {1, 0, 0}, static_cast<float>(targets.width),
                static_cast<float>(targets.height), time);
    frameConstants.fog.w *= pinned->fogScale;
    frameConstants.atmColor.w *= pinned->fogScale;
    frame.riderPoint = pinned->target;
  }
  frameConstants.shadow.z = shadowsOn && frameConstants.sunDir.y > 0.03f ? 1.0f : 0.0f;

  commands.setConstants(1, fixed.frameConstants);
  commands.setConstants(2, fixed.drawConstants);
  for (std::uint32_t i = 0; i < fixed.samplers.size(); i++) commands.setSampler(i, fixed.samplers[i]);
  drawShadows(frame);
  drawWorld(frame);
  if (frame.pinned) {
    frameConstants.fog = before.fog;
    frameConstants.atmColor = before.atmColor;
    sunMapDrawn_ = false;  // the next ordinary frame needs its own
  }
}

void Renderer::drawShadows(FrameContext& frame) {
  for (const std::uint32_t slot : {8u, 9u, 10u}) frame.setTexture(slot, nullptr);
  frame.setTexture(15, fixed.noise[0]);
  frame.setTexture(16, fixed.noise[1]);
  frame.beginPass("shadow");
  if (frameConstants.shadow.z > 0 && (frameCounter % 2 == 1 || !sunMapDrawn_ || frame.pinned)) {
    drawSunShadow(frame, world);
    sunMapDrawn_ = true;
  }
  drawRiderShadow(frame, world, !world.rider.empty() && !frame.pinned);
}

void Renderer::drawWorld(FrameContext& frame) {
  platform::gpu::Commands& commands = frame.commands;
  commands.setTargets(targets.colour(), targets.depth);
  commands.clearColour({0.06f, 0.08f, 0.11f, 1});
  commands.clearDepth(0);
  frame.uploadFrame();
  commands.setTexture(Stage::pixel, 8, fixed.sunShadow);
  commands.setTexture(Stage::pixel, 10, fixed.riderShadow);
  frame.setTexture(9, world.canopy);
  for (const Stage stage : {Stage::vertex, Stage::pixel}) commands.setTexture(stage, 12, fixed.noJoint);
  frame.setTexture(13, world.groundMap);
  frame.setTexture(14, world.canopyPhoto);
  frame.cullReady = true;

  if (legacyPasses) {
    drawSky(frame, world);
    drawTerrain(frame, world, false);
    drawRoad(frame, world);
    drawCards(frame, world, CardPass::whole);
    drawPhotoscans(frame, world);
    drawRider(frame, world);
  } else {
    drawSky(frame, world);
    drawRider(frame, world);
    drawRoad(frame, world);
    drawTerrain(frame, world, true);
    drawPhotoscans(frame, world);
    drawCards(frame, world, CardPass::depth);
    drawCards(frame, world, CardPass::afterDepth);
  }
  drawDrapes(frame, world);
  frame.beginPass("resolve");
  if (targets.several) commands.resolve(targets.several, targets.resolve);
}

// Everything that is drawn over a finished picture: the target alone, no depth.
void Renderer::beginScreen(platform::gpu::Commands& commands, const platform::gpu::Texture& target) {
  commands.setTargets(target, nullptr);
  commands.setConstants(1, fixed.frameConstants);
  commands.setConstants(2, fixed.drawConstants);
  for (std::uint32_t i = 0; i < fixed.samplers.size(); i++) commands.setSampler(i, fixed.samplers[i]);
}

void Renderer::upscale(platform::gpu::Commands& commands, const platform::gpu::Texture& target) {
  if (!targets.resolve || !target) return;
  beginScreen(commands, target);
  commands.setPipeline(pipelines.blit);
  commands.setTexture(Stage::pixel, 1, targets.resolve);
  commands.draw(6);
  commands.setTexture(Stage::pixel, 1, nullptr);
}

bool Renderer::readback(platform::gpu::Commands& commands, std::vector<std::uint8_t>& pixels,
                        std::uint32_t& width, std::uint32_t& height) {
  if (!targets.resolve) return false;
  platform::gpu::Readback copy;
  commands.read(targets.resolve, copy);
  if (!log.check(commands.submit(), "readback texture") ||
      !log.check(copy.take(pixels, true), "readback map")) {
    return false;
  }
  width = copy.width();
  height = copy.height();
  return true;
}

}  // namespace pvw
