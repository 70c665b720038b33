#include "canvas/batches.h"

#include <algorithm>

namespace platform {
namespace {

constexpr std::size_t longestSearch = 12;  // batches that a shape may pass on its way back

bool meet(const Rect& a, const Rect& b) {
  return a.x < b.x + b.w && b.x < a.x + a.w && a.y < b.y + b.h && b.y < a.y + a.h;
}

bool covers(const Batch& batch, const Rect& place) {
  return meet(batch.bounds, place) && std::any_of(batch.places.begin(), batch.places.end(),
                                                  [&](const Rect& other) { return meet(other, place); });
}

Rect around(const Rect& a, const Rect& b) {
  const float x = std::min(a.x, b.x), y = std::min(a.y, b.y);
  return {x, y, std::max(a.x + a.w, b.x + b.w) - x, std::max(a.y + a.h, b.y + b.h) - y};
}

}  // namespace

Batch& Batches::add(Ink ink, const gpu::Texture& picture, const gpu::Texture& mask, const Rect& place) {
  const std::size_t last = used_ > longestSearch ? used_ - longestSearch : 0;
  for (std::size_t i = used_; i-- > last;) {
    Batch& batch = batches_[i];
    if (batch.ink == ink && batch.picture == picture && batch.mask == mask) {
      batch.bounds = around(batch.bounds, place);
      batch.places.push_back(place);
      return batch;
    }
    if (covers(batch, place)) break;
  }
  if (used_ == batches_.size()) batches_.emplace_back();
  Batch& batch = batches_[used_++];
  batch.ink = ink;
  batch.picture = picture;
  batch.mask = mask;
  batch.places.push_back(place);
  batch.bounds = place;
  return batch;
}

void Batches::clear() {
  for (Batch& batch : all()) {
    batch.picture = batch.mask = nullptr;
    batch.shapes.clear();
    batch.marks.clear();
    batch.places.clear();
  }
  used_ = 0;
}

}  // namespace platform
