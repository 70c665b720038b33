/*
 * Draws the stops of a gradient into one row of a shared picture and returns the row's number.
 * find() recognises a gradient by a hash of its stops and draws a row only for a new one;
 * takeChanged() then tells whether the picture needs uploading. Rows are not freed singly: clear()
 * gives up all of them.
 */
#include "canvas/gradient_rows.h"

#include <cmath>
#include <cstring>
#include <utility>

namespace platform {
namespace {

std::uint64_t hashOf(const Gradient& gradient) {
  std::uint64_t hash = gradient.stops.size();
  for (const Gradient::Stop& stop : gradient.stops) {
    // Compared by their bits, and in order: the same stops in another order get another row.
    const float values[] = {stop.at, stop.colour.r, stop.colour.g, stop.colour.b, stop.colour.a};
    for (const float value : values) {
      std::uint32_t bits = 0;
      std::memcpy(&bits, &value, sizeof bits);
      hash = (hash ^ bits) * 0x9E3779B97F4A7C15u;
      hash ^= hash >> 29;
    }
  }
  return hash;
}

void drawRow(const Gradient& gradient, std::uint8_t* row) {
  const auto& stops = gradient.stops;
  std::size_t next = 0;
  for (int i = 0; i < GradientRows::width; ++i) {
    const float at = static_cast<float>(i) / (GradientRows::width - 1);
    while (next < stops.size() && stops[next].at <= at) ++next;
    // next is the first stop beyond this texel. With stops at 0.2 and 0.8, a texel at 0.1 has the
    // first stop on both sides, so t is 0 and its colour runs on to the edge.
    const Gradient::Stop& before = stops[next > 0 ? next - 1 : 0];
    const Gradient::Stop& after = stops[next < stops.size() ? next : stops.size() - 1];
    const float t = after.at > before.at ? (at - before.at) / (after.at - before.at) : 0;
    const Colour &a = before.colour, &b = after.colour;
    const float alpha = pv::clamp01(pv::mix(a.a, b.a, t));
    const auto texel = [&](float from, float to) {
      return static_cast<std::uint8_t>(std::lround(pv::clamp01(pv::mix(from, to, t)) * alpha * 255));
    };
    *row++ = texel(a.r, b.r);
    *row++ = texel(a.g, b.g);
    *row++ = texel(a.b, b.b);
    *row++ = static_cast<std::uint8_t>(std::lround(alpha * 255));
  }
}

}  // namespace

std::optional<int> GradientRows::find(const Gradient& gradient) {
  if (gradient.stops.empty()) return std::nullopt;
  const std::uint64_t hash = hashOf(gradient);
  if (const auto known = rows_.find(hash); known != rows_.end()) return known->second;
  // Asked after the lookup, so known gradients are still found in a full picture.
  if (full()) return std::nullopt;
  const int row = static_cast<int>(rows_.size());
  rows_.emplace(hash, row);
  drawRow(gradient, pixels_.data() + std::size_t{4} * width * static_cast<std::size_t>(row));
  changed_ = true;
  return row;
}

bool GradientRows::takeChanged() {
  return std::exchange(changed_, false);
}

void GradientRows::clear() {
  rows_.clear();
}

}  // namespace platform
