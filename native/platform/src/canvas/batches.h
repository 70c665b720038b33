#pragma once
#include <span>
#include <vector>

#include "platform/canvas.h"
#include "platform/gpu.h"
#include "pv/math/vector.h"

namespace platform {

// Instances as canvas.hlsl reads them.
struct ShapeRecord {
  pv::float4 quad, box, form, colour, across, down, clip, mask;
};
struct MarkRecord {
  pv::float4 quad;
  pv::float2 shift;
  pv::float4 colour;
};

// What draws a batch: each is a pipeline of its own.
enum class Ink { plain, fill, rim, painted, mark };

// Instances that one draw takes.
struct Batch {
  Ink ink = Ink::fill;
  gpu::Texture picture, mask;
  std::vector<ShapeRecord> shapes;
  std::vector<MarkRecord> marks;
  std::vector<Rect> places;  // what its calls cover, and all of them together
  Rect bounds;
};

// A frame's instances, sorted into few draws. A screen draws a panel, its text, the next panel, its text: a
// shape joins an earlier batch of its kind when nothing drawn since lies under it, so that the picture stays
// the same.
class Batches {
 public:
  // The batch for a call that covers this place.
  Batch& add(Ink ink, const gpu::Texture& picture, const gpu::Texture& mask, const Rect& place);
  std::span<Batch> all() { return {batches_.data(), used_}; }
  void clear();  // keeps the memory

 private:
  std::vector<Batch> batches_;
  std::size_t used_ = 0;
};

}  // namespace platform
