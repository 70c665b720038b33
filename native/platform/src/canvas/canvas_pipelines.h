#pragma once
#include <string>

#include "canvas/batches.h"

namespace platform {

// What the canvas needs on the card, made once with its device.
struct CanvasPipelines {
  gpu::Pipeline fill, rim, painted, mark;
  gpu::Sampler sampler;
  gpu::Buffer screen, shapes, marks;
  gpu::Texture glyphs, gradients;

  const gpu::Pipeline& of(Ink ink) const {
    return ink == Ink::fill ? fill : ink == Ink::rim ? rim : ink == Ink::painted ? painted : mark;
  }
};

[[nodiscard]] std::string makeCanvasPipelines(gpu::Device device, CanvasPipelines& out);  // error text

}  // namespace platform
