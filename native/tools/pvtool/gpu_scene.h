#pragma once
#include <cstdint>
#include <string>

#include "platform/gpu.h"

// A small scene that uses everything the graphics layer offers: shadows, cut-out cards, joints, texture
// arrays, instances, buffers read by the vertex stage, and blending.
class GpuScene {
 public:
  // On failure error holds the reason.
  [[nodiscard]] bool make(const platform::gpu::Device& device, std::string& error);
  // A target of another size than before makes new targets for the scene.
  [[nodiscard]] bool draw(platform::gpu::Commands& commands, const platform::gpu::Texture& target,
                          double seconds);

 private:
  bool makePipelines(std::string& error);
  bool makeTextures();
  bool makeBuffers();
  bool resize(std::uint32_t width, std::uint32_t height);
  void drawShadows(platform::gpu::Commands& commands);
  void drawWorld(platform::gpu::Commands& commands);

  platform::gpu::Device device_;
  platform::gpu::Pipeline sky_, star_, box_, boxShadow_, cardDepth_, card_, strip_, pane_;
  platform::gpu::Sampler repeat_, clamp_, compare_;
  platform::gpu::Texture leaf_, walls_, shadowMap_;
  platform::gpu::Texture colour_, depth_, resolved_;
  platform::gpu::Buffer sceneConstants_, drawConstants_;
  platform::gpu::Buffer boxVertices_, boxIndices_, boxes_, cards_, stripVertices_, joints_, stars_;
  std::uint32_t stripCount_ = 0;
};
