#pragma once
#include <array>
#include <string>

#include "canvas/batches.h"

namespace platform {

// What the canvas needs on the card, made once with its device.
struct CanvasPipelines {
  std::array<gpu::Pipeline, 5> inks;  // by Ink
  gpu::Sampler sampler;
  gpu::Buffer screen, shapes, marks;
  gpu::Texture glyphs, gradients;

  const gpu::Pipeline& of(Ink ink) const { return inks[static_cast<std::size_t>(ink)]; }
};

[[nodiscard]] std::string makeCanvasPipelines(gpu::Device device, CanvasPipelines& out);  // error text

}  // namespace platform
