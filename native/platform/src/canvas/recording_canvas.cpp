/*
 * Notes down drawing calls instead of drawing them, then answers from the notes which texts can be
 * seen, where they stand and what colour a place has. Each drawing method packs its arguments into
 * a Call, and add stamps it with the clip of that moment. Queries go through the calls in drawing
 * order, or backwards to find the topmost one. begin empties calls, clips and gradients, while
 * pictures stay, so their numbers outlast a frame.
 */
#include "platform/recording_canvas.h"

#include <algorithm>
#include <cmath>

#include "canvas/path.h"
#include "platform/text.h"

namespace platform {
namespace {

// Stands in for the clip when none is pushed. It is finite, so that overlap can add position and
// size without reaching infinity.
constexpr Rect everywhere{-1e6f, -1e6f, 2e6f, 2e6f};

Colour over(const Colour& below, const Colour& above, float opacity) {
  // Colour alpha and paint opacity multiply: 0.5 and 0.5 give a weight of 0.25. What lies below
  // counts as opaque, so the result has alpha 1.
  const float a = above.a * opacity;
  return {pv::mix(below.r, above.r, a), pv::mix(below.g, above.g, a), pv::mix(below.b, above.b, a), 1};
}

bool visible(const RecordingCanvas::Call& call) {
  // Rectangles that merely share an edge overlap with a width or height of 0, which doesn't count
  // as seen.
  const Rect seen = overlap(call.rect, call.clip);
  return seen.w > 0 && seen.h > 0;
}

// Whether a rounded rectangle covers a place.
bool covers(const Rect& rect, float radius, Point place) {
  // A radius beyond half the shorter side is cut to that half, which gives a pill or a circle.
  const float r = std::min({std::max(radius, 0.0f), rect.w / 2, rect.h / 2});
  // How far the place lies beyond the nearer side, negative inside: for a width of 10 from x 0, a
  // place at 9 gives -1.
  const float dx = std::abs(place.x - rect.x - rect.w / 2) - rect.w / 2;
  const float dy = std::abs(place.y - rect.y - rect.h / 2) - rect.h / 2;
  if (dx > 0 || dy > 0) return false;
  // Distance matters just in the corner squares. In a 10 by 10 rectangle with radius 4, the place
  // (9, 9) gives hypot(3, 3), about 4.24, and is outside, while (8, 8) gives 2.83 and is covered.
  return r <= 0 || dx < -r || dy < -r || std::hypot(dx + r, dy + r) <= r;
}

Colour colourOf(const Gradient& row, float at) {
  const auto& stops = row.stops;
  if (stops.empty()) return {0, 0, 0, 0};
  // Expects stops in rising order. Since the comparison is strict, the later of two stops at the
  // same place wins there, and next lies truly above before, so the division below never has a
  // zero divisor.
  const auto next =
      std::find_if(stops.begin(), stops.end(), [&](const Gradient::Stop& stop) { return stop.at > at; });
  if (next == stops.begin()) return next->colour;
  const Gradient::Stop& before = *(next - 1);
  if (next == stops.end()) return before.colour;
  const float t = (at - before.at) / (next->at - before.at);
  const Colour &a = before.colour, &b = next->colour;
  return {pv::mix(a.r, b.r, t), pv::mix(a.g, b.g, t), pv::mix(a.b, b.b, t), pv::mix(a.a, b.a, t)};
}

Colour meanOf(const std::uint8_t* rgba, int width, int height) {
  double sum[4] = {};
  // Widened before multiplying, because the product of a large picture may not fit an int.
  const std::size_t bytes =
      std::size_t{4} * static_cast<std::size_t>(width) * static_cast<std::size_t>(height);
  // Rows must follow each other without padding, or the channels would be summed up wrongly.
  for (std::size_t i = 0; i < bytes; ++i) sum[i % 4] += rgba[i];
  if (sum[3] == 0) return {0, 0, 0, 0};
  // Dividing by the alpha sum weights each pixel by its alpha: one opaque red pixel beside an
  // empty one gives full red with alpha 0.5, not dark red.
  const auto part = [&](int i) { return static_cast<float>(sum[i] / sum[3]); };  // no longer premultiplied
  return {part(0), part(1), part(2), static_cast<float>(sum[3] / (255.0 * static_cast<double>(bytes) / 4))};
}

}  // namespace

void RecordingCanvas::add(Call call) {
  call.clip = clips_.empty() ? everywhere : clips_.back();
  // The call keeps a pointer to a copy, so the caller's gradient may go away after drawing.
  // Earlier calls point into gradients_ too, so its elements must not move when it grows.
  if (call.paint.gradient) call.paint.gradient = &gradients_.emplace_back(*call.paint.gradient);
  calls_.push_back(std::move(call));
}

std::optional<Rect> RecordingCanvas::placeOf(std::string_view text) const {
  // Searches from the back, so the text drawn last wins when the same one appears twice. The
  // rectangle returned is the whole one, even if the clip cuts it.
  const auto at = std::find_if(calls_.rbegin(), calls_.rend(), [&](const Call& call) {
    return call.kind == Kind::text && call.text == text && visible(call);
  });
  return at == calls_.rend() ? std::nullopt : std::optional(at->rect);
}

std::string RecordingCanvas::texts() const {
  std::string all;
  for (const Call& call : calls_) {
    if (call.kind == Kind::text && visible(call)) all += call.text + "\n";
  }
  return all;
}

Colour RecordingCanvas::colourAt(Point place) const {
  Colour colour = background_;
  // Replays the frame from the background up; each call that covers the place is laid over the
  // colour so far.
  for (const Call& call : calls_) {
    if (!covers(call.clip, 0, place)) continue;
    const float half = call.width / 2;
    if (call.kind == Kind::stroke) {
      // A stroke lies half on either side of its edge: with width 2, a rectangle from 0 to 10 is
      // painted between -1 and 11, except from 1 to 9. If the stroke is so wide that no inside
      // remains, it has no hole.
      if (!covers(grown(call.rect, half), call.radius + half, place)) continue;
      const Rect inside = grown(call.rect, -half);
      if (inside.w > 0 && inside.h > 0 && covers(inside, call.radius - half, place)) continue;
    } else if ((call.kind != Kind::fill && call.kind != Kind::circle) ||
               !covers(call.rect, call.radius, place)) {
      // Lines, paths and texts end up here: the notes hold just their bounds, which would claim
      // places they don't paint.
      continue;
    }
    const Paint& paint = call.paint;
    if (paint.gradient) {
      const Point way = paint.end - paint.start;
      // Projects the place onto the way from start to end, giving 0 at the start and 1 at the end:
      // from (0, 0) to (10, 0), the place (5, 3) gives 50 / 100. The lower limit avoids 0 / 0 when
      // both ends are the same.
      const float at = pv::dot(place - paint.start, way) / std::max(pv::dot(way, way), 1e-9f);
      colour = over(colour, colourOf(*paint.gradient, at), paint.opacity);
    } else if (paint.pictureNumber >= 0) {
      const auto number = static_cast<std::size_t>(paint.pictureNumber);
      // The mean colour stands for the whole picture, wherever the place lies in it.
      if (number < pictures_.size()) colour = over(colour, pictures_[number].mean, paint.opacity);
    } else {
      colour = over(colour, paint.colour, 1);
    }
  }
  return colour;
}

std::string RecordingCanvas::start(const gpu::Device&, gpu::Commands&) {
  return {};
}

std::string RecordingCanvas::bind(const gpu::Texture&, int, int) {
  return {};
}

void RecordingCanvas::begin(std::optional<Colour> clear) {
  calls_.clear();
  clips_.clear();
  gradients_.clear();
  background_ = clear.value_or(Colour{});
}

std::string RecordingCanvas::end() {
  return {};
}

void RecordingCanvas::fill(const Rect& rect, float radius, const Paint& paint) {
  add({.kind = Kind::fill, .rect = rect, .radius = radius, .paint = paint});
}

void RecordingCanvas::stroke(const Rect& rect, float radius, float width, const Paint& paint) {
  add({.kind = Kind::stroke, .rect = rect, .radius = radius, .width = width, .paint = paint});
}

void RecordingCanvas::circle(Point centre, float radius, const Paint& paint) {
  // Kept as a square whose radius is half its side, so covers treats it as a circle without a case
  // of its own.
  add({.kind = Kind::circle,
       .rect = grown({centre.x, centre.y, 0, 0}, radius),
       .radius = radius,
       .paint = paint});
}

void RecordingCanvas::line(Point from, Point to, float width, Colour colour) {
  const Rect between{std::min(from.x, to.x), std::min(from.y, to.y), std::abs(to.x - from.x),
                     std::abs(to.y - from.y)};
  // Growing by half the width gives a level line a height; without it the bounds would be empty
  // and never visible.
  add({.kind = Kind::line, .rect = grown(between, width / 2), .width = width, .paint = colour});
}

void RecordingCanvas::fill(const Path& path, const Transform& transform, const Paint& paint) {
  if (path) add({.kind = Kind::pathFill, .rect = boundsOf(*path, transform), .paint = paint});
}

void RecordingCanvas::stroke(const Path& path, const Transform& transform, float width, Colour colour) {
  if (!path) return;
  add({.kind = Kind::pathStroke,
       .rect = grown(boundsOf(*path, transform), width / 2),
       .width = width,
       .paint = colour});
}

void RecordingCanvas::text(const TextLayout& layout, float x, float y, Colour colour) {
  add({.kind = Kind::text,
       .rect = {std::floor(x + 0.5f), std::floor(y + 0.5f), layout.width, layout.height},
       .paint = colour,
       .text = layout.text});
}

void RecordingCanvas::pushClip(const Rect& rect, float) {
  // A nested clip can only shrink the one around it. The corner radius isn't kept, so clips here
  // have square corners.
  clips_.push_back(clips_.empty() ? rect : overlap(rect, clips_.back()));
}

void RecordingCanvas::popClip() {
  if (!clips_.empty()) clips_.pop_back();
}

int RecordingCanvas::addPicture(const std::uint8_t* rgba, int width, int height) {
  if (!rgba || width <= 0 || height <= 0) return -1;
  pictures_.push_back({meanOf(rgba, width, height), nullptr});
  return static_cast<int>(pictures_.size()) - 1;
}

bool RecordingCanvas::replacePicture(int number, const std::uint8_t* rgba, int width, int height) {
  if (number < 0 || number >= static_cast<int>(pictures_.size()) || !rgba || width <= 0 || height <= 0)
    return false;
  pictures_[static_cast<std::size_t>(number)].mean = meanOf(rgba, width, height);
  return true;
}

int RecordingCanvas::addPicture(const gpu::Texture& texture) {
  if (!texture) return -1;
  // The same texture gets its old number back, so drawing it every frame doesn't grow the list.
  const auto known = std::find_if(pictures_.begin(), pictures_.end(),
                                  [&](const Picture& picture) { return picture.texture == texture; });
  if (known != pictures_.end()) return static_cast<int>(known - pictures_.begin());
  // The texture's pixels aren't read here; a middle grey stands for them.
  pictures_.push_back({Colour{0.5f, 0.5f, 0.5f, 1}, texture});
  return static_cast<int>(pictures_.size()) - 1;
}

void RecordingCanvas::dropPicture(int number) {
  if (number >= 0 && number < static_cast<int>(pictures_.size())) {
    // The slot stays, because removing it would shift the numbers of later pictures. Its clear
    // colour leaves what is below as it was.
    pictures_[static_cast<std::size_t>(number)] = {Colour{0, 0, 0, 0}, nullptr};
  }
}

}  // namespace platform
