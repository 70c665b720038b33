#include <algorithm>
#include <array>
#include <cmath>
#include <initializer_list>

#include "canvas/batches.h"
#include "canvas/canvas_pipelines.h"
#include "canvas/gradient_rows.h"
#include "canvas/mask_store.h"
#include "platform/canvas.h"
#include "platform/error.h"
#include "platform/text.h"
#include "text/glyph_atlas.h"
#include "text/glyphs.h"

namespace platform {
namespace {

using pv::float4;

constexpr float far = 1.0e6f;
constexpr std::uint64_t glyphMark = std::uint64_t{1} << 63;  // in MaskStore::Key::what

bool allFinite(std::initializer_list<float> values) {
  return std::all_of(values.begin(), values.end(), [](float value) { return std::abs(value) < far; });
}

float4 premultiplied(const Colour& colour) {
  return {colour.r * colour.a, colour.g * colour.a, colour.b * colour.a, colour.a};
}

// Whole pixels.
struct Area {
  int left = 0, top = 0, right = 0, bottom = 0;
  bool empty() const { return left >= right || top >= bottom; }
  float4 quad() const {
    return {static_cast<float>(left), static_cast<float>(top), static_cast<float>(right),
            static_cast<float>(bottom)};
  }
  Rect rect() const {
    return {static_cast<float>(left), static_cast<float>(top), static_cast<float>(right - left),
            static_cast<float>(bottom - top)};
  }
};

Area common(const Area& a, const Area& b) {
  return {std::max(a.left, b.left), std::max(a.top, b.top), std::min(a.right, b.right),
          std::min(a.bottom, b.bottom)};
}

int wholePixel(float value) {
  return static_cast<int>(std::clamp(value, -far, far));
}

// Every pixel that the rectangle touches.
Area touched(const Rect& rect) {
  return {wholePixel(std::floor(rect.x)), wholePixel(std::floor(rect.y)),
          wholePixel(std::ceil(rect.x + rect.w)), wholePixel(std::ceil(rect.y + rect.h))};
}

// The pixels whose centre lies inside.
Area centresInside(const Rect& rect) {
  const auto edge = [](float value) { return wholePixel(std::ceil(value - 0.5f)); };
  return {edge(rect.x), edge(rect.y), edge(rect.x + rect.w), edge(rect.y + rect.h)};
}

struct Clip {
  Area area;
  Rect round;  // the innermost rounded one
  float radius = 0;

  bool touchesCorner(const Area& drawn) const {
    if (radius <= 0) return false;
    const Rect rect = drawn.rect();
    return (rect.x < round.x + radius || rect.x + rect.w > round.x + round.w - radius) &&
           (rect.y < round.y + radius || rect.y + rect.h > round.y + round.h - radius);
  }
};

class GpuCanvas final : public Canvas {
 public:
  std::string start(const gpu::Device& device, gpu::Commands& commands) override {
    device_ = device;
    commands_ = &commands;
    pictures_.clear();
    target_ = nullptr;
    glyphs_.clear();
    gradients_.clear();
    masks_.open(device);
    pipelines_ = {};
    const std::string error = makeCanvasPipelines(device, pipelines_);
    ready_ = error.empty();
    return ready_ ? error : "canvas device: " + error;
  }

  std::string bind(const gpu::Texture& target, int width, int height) override {
    target_ = nullptr;
    if (!target) return {};
    const bool fits = width > 0 && height > 0 && static_cast<std::uint32_t>(width) <= target->width &&
                      static_cast<std::uint32_t>(height) <= target->height;
    if (!ready_ || !fits || target->format != gpu::Format::bgra8) {
      return "canvas target: " + errorText(ready_ ? errorInvalidArgument : errorNullPointer);
    }
    target_ = target;
    width_ = width;
    height_ = height;
    return {};
  }

  void begin(std::optional<Colour> clear) override {
    clear_ = clear;
    batches_.clear();
    masks_.nextFrame();
    if (glyphs_.full()) glyphs_.clear();
    if (gradients_.full()) gradients_.clear();
    clips_.assign(1, {{0, 0, width_, height_}, {}, 0});
  }

  std::string end() override;

  void fill(const Rect& rect, float radius, const Paint& paint) override {
    if (rect.w > 0 && rect.h > 0) shape(rect, {1, 0}, radius, 0, touched(rect), paint);
  }

  void stroke(const Rect& rect, float radius, float width, const Paint& paint) override {
    if (!(width > 0) || !(rect.w >= 0) || !(rect.h >= 0)) return;
    const Rect outer = grown(rect, width / 2);
    const float corner = radius > 0 ? std::min({radius, rect.w / 2, rect.h / 2}) + width / 2 : 0;
    const Area whole = touched(outer);
    // The hollow inside of a large frame is not drawn at all.
    const Area hollow = centresInside(grown(outer, -(width + corner * 0.3f + 1)));
    if (hollow.right - hollow.left < 32 || hollow.bottom - hollow.top < 32) {
      shape(outer, {1, 0}, corner, width, whole, paint);
      return;
    }
    shape(outer, {1, 0}, corner, width, {whole.left, whole.top, whole.right, hollow.top}, paint);
    shape(outer, {1, 0}, corner, width, {whole.left, hollow.bottom, whole.right, whole.bottom}, paint);
    shape(outer, {1, 0}, corner, width, {whole.left, hollow.top, hollow.left, hollow.bottom}, paint);
    shape(outer, {1, 0}, corner, width, {hollow.right, hollow.top, whole.right, hollow.bottom}, paint);
  }

  void circle(Point centre, float radius, const Paint& paint) override {
    fill(grown({centre.x, centre.y, 0, 0}, radius), radius, paint);
  }

  void line(Point from, Point to, float width, Colour colour) override {
    if (!(width > 0)) return;
    const Point way = to - from;
    const float length = pv::length(way);
    const Point middle = from + way * 0.5f;
    const Rect box = grown({middle.x - length / 2, middle.y, length, 0}, width / 2);
    const Rect bounds{std::min(from.x, to.x), std::min(from.y, to.y), std::abs(way.x), std::abs(way.y)};
    shape(box, length > 0 ? way * (1 / length) : Point{1, 0}, width / 2, 0,
          touched(grown(bounds, width / 2 + 1)), colour);
  }

  void fill(const Path& path, const Transform& transform, const Paint& paint) override {
    drawPath(path, transform, 0, paint);
  }
  void stroke(const Path& path, const Transform& transform, float width, Colour colour) override {
    if (width > 0) drawPath(path, transform, width, colour);
  }

  void text(const TextLayout& layout, float x, float y, Colour colour) override;

  void pushClip(const Rect& rect, float radius) override {
    Clip next = clips_.back();
    next.area = common(next.area, centresInside(rect));
    if (radius > 0) {
      next.round = rect;
      next.radius = std::min({radius, rect.w / 2, rect.h / 2});
    }
    clips_.push_back(next);
  }
  void popClip() override {
    if (clips_.size() > 1) clips_.pop_back();
  }

  int addPicture(const std::uint8_t* rgba, int width, int height) override {
    const gpu::Texture texture = makePicture(rgba, width, height);
    return texture ? keep({texture, false}) : -1;
  }
  int addPicture(const gpu::Texture& texture) override {
    if (!texture) return -1;
    const auto known = std::find_if(pictures_.begin(), pictures_.end(),
                                    [&](const Picture& picture) { return picture.texture == texture; });
    return known != pictures_.end() ? static_cast<int>(known - pictures_.begin()) : keep({texture, true});
  }
  bool replacePicture(int number, const std::uint8_t* rgba, int width, int height) override;
  void dropPicture(int number) override {
    if (number >= 0 && number < static_cast<int>(pictures_.size()))
      pictures_[static_cast<std::size_t>(number)] = {};
  }

 private:
  struct Picture {
    gpu::Texture texture;
    bool opaque = false;  // a renderer's texture
  };

  int keep(Picture picture) {
    const auto free =
        std::find_if(pictures_.begin(), pictures_.end(), [](const Picture& p) { return !p.texture; });
    const int number = static_cast<int>(free - pictures_.begin());
    if (free == pictures_.end()) pictures_.emplace_back();
    pictures_[static_cast<std::size_t>(number)] = std::move(picture);
    return number;
  }
  gpu::Texture makePicture(const std::uint8_t* rgba, int width, int height);

  void shape(const Rect& box, Point direction, float radius, float rim, const Area& drawn,
             const Paint& paint);
  // Completes a record for the general shader; false when its gradient or picture is missing.
  bool paintRecord(const Paint& paint, ShapeRecord& record, gpu::Texture& picture);
  void drawPath(const Path& path, const Transform& transform, float width, const Paint& paint);
  void drawMask(const gpu::Texture& mask, Point shift, const Area& drawn, const Paint& paint, bool rounded);
  void largeGlyph(const TextLayout::Glyph& glyph, int x, int y, int quarter, Colour colour);

  gpu::Device device_;
  gpu::Commands* commands_ = nullptr;
  bool ready_ = false;
  CanvasPipelines pipelines_;
  gpu::Texture target_;
  int width_ = 0, height_ = 0;
  std::vector<Picture> pictures_;

  GlyphAtlas glyphs_;
  GradientRows gradients_;
  MaskStore masks_;

  // of the frame
  std::optional<Colour> clear_;
  std::vector<Clip> clips_ = std::vector<Clip>(1);
  Batches batches_;
  std::vector<ShapeRecord> shapes_;
  std::vector<MarkRecord> marks_;
};

bool GpuCanvas::paintRecord(const Paint& paint, ShapeRecord& record, gpu::Texture& picture) {
  const float opacity = pv::clamp01(paint.opacity);
  if (paint.gradient) {
    const std::optional<int> row = gradients_.find(*paint.gradient);
    const Point way = paint.end - paint.start;
    const float square = std::max(pv::dot(way, way), 1.0e-6f);
    if (!row || !allFinite({paint.start.x, paint.start.y, paint.end.x, paint.end.y})) return false;
    // The first and last stop lie on the centres of the outermost texels.
    constexpr float texels = GradientRows::width;
    const float along = (texels - 1) / texels / square;
    record.across = {way.x * along, way.y * along, 0.5f / texels - pv::dot(paint.start, way) * along, 1};
    record.down = {0, 0, (static_cast<float>(*row) + 0.5f) / GradientRows::count, 0};
    picture = pipelines_.gradients;
  } else if (paint.pictureNumber >= 0) {
    if (paint.pictureNumber >= static_cast<int>(pictures_.size())) return false;
    const Picture& from = pictures_[static_cast<std::size_t>(paint.pictureNumber)];
    if (!from.texture || !(paint.pictureScale > 0)) return false;
    const float width = static_cast<float>(from.texture->width) * paint.pictureScale;
    const float height = static_cast<float>(from.texture->height) * paint.pictureScale;
    record.across = {1 / width, 0, -paint.pictureShift.x / width, 1};
    record.down = {0, 1 / height, -paint.pictureShift.y / height, from.opaque ? 1.0f : 0.0f};
    picture = from.texture;
  } else {
    record.colour = premultiplied(paint.colour);
    return true;
  }
  record.colour = {opacity, opacity, opacity, opacity};
  return true;
}

void GpuCanvas::shape(const Rect& box, Point direction, float radius, float rim, const Area& drawn,
                      const Paint& paint) {
  const Clip& clip = clips_.back();
  const Area area = common(drawn, clip.area);
  if (area.empty() || !allFinite({box.x, box.y, box.w, box.h, radius, rim})) return;
  ShapeRecord record;
  record.quad = area.quad();
  record.box = {box.x + box.w / 2, box.y + box.h / 2, box.w / 2, box.h / 2};
  record.form = {direction.x, direction.y, std::clamp(radius, 0.0f, std::min(box.w, box.h) / 2), rim};
  const bool rounded = clip.touchesCorner(area);
  gpu::Texture picture;
  if (!paintRecord(paint, record, picture)) return;
  record.clip = {0, 0, far, far};
  if (rounded) {
    const Rect& round = clip.round;
    record.clip = {round.x + round.w / 2, round.y + round.h / 2, round.w / 2, round.h / 2};
    record.mask.w = clip.radius;
  }
  const Ink ink = picture || rounded ? Ink::painted : rim > 0 ? Ink::rim : Ink::fill;
  batches_.add(ink, picture, nullptr, area.rect()).shapes.push_back(record);
}

void GpuCanvas::drawMask(const gpu::Texture& mask, Point shift, const Area& drawn, const Paint& paint,
                         bool rounded) {
  const Clip& clip = clips_.back();
  const Area area = common(drawn, clip.area);
  if (area.empty()) return;
  rounded = rounded && clip.touchesCorner(area);
  if (!paint.gradient && paint.pictureNumber < 0 && !rounded) {
    batches_.add(Ink::mark, nullptr, mask, area.rect())
        .marks.push_back({area.quad(), shift, premultiplied(paint.colour)});
    return;
  }
  ShapeRecord record;
  gpu::Texture picture;
  if (!paintRecord(paint, record, picture)) return;
  record.quad = area.quad();
  record.box = record.clip = {0, 0, far, far};
  record.form = {1, 0, 0, 0};
  record.mask = {shift.x, shift.y, 1, 0};
  if (rounded) {
    const Rect& round = clip.round;
    record.clip = {round.x + round.w / 2, round.y + round.h / 2, round.w / 2, round.h / 2};
    record.mask.w = clip.radius;
  }
  batches_.add(Ink::painted, picture, mask, area.rect()).shapes.push_back(record);
}

void GpuCanvas::drawPath(const Path& path, const Transform& transform, float width, const Paint& paint) {
  const Clip& clip = clips_.back();
  if (!path || clip.area.empty()) return;
  if (!allFinite(
          {transform.xx, transform.xy, transform.yx, transform.yy, transform.shift.x, transform.shift.y}))
    return;
  const MaskArea area{clip.area.left,   clip.area.top, clip.area.right,
                      clip.area.bottom, clip.round,    clip.radius};
  const MaskStore::Entry& entry = masks_.find(
      {path->number, transform, width, area.left, area.top, area.right, area.bottom, area.round, area.radius},
      [&] {
        return width > 0 ? strokeMask(*path, transform, width, area) : fillMask(*path, transform, area);
      });
  if (!entry.texture) return;
  // The rounded clip is part of the mask already.
  drawMask(entry.texture, {static_cast<float>(-entry.left), static_cast<float>(-entry.top)},
           {entry.left, entry.top, entry.left + entry.width, entry.top + entry.height}, paint, false);
}

void GpuCanvas::text(const TextLayout& layout, float x, float y, Colour colour) {
  if (!allFinite({x, y})) return;
  const int left = wholePixel(std::floor(x + 0.5f)), top = wholePixel(std::floor(y + 0.5f));
  const Clip& clip = clips_.back();
  // Accents and slanted ends may reach out of the text's own box.
  const Area around =
      common(touched(grown({static_cast<float>(left), static_cast<float>(top), layout.width, layout.height},
                           layout.size * 0.4f)),
             clip.area);
  if (around.empty()) return;
  const bool rounded = clip.touchesCorner(around);
  Batch* batch = nullptr;
  for (const TextLayout::Glyph& glyph : layout.glyphs) {
    const int quarters = wholePixel(std::floor(glyph.x * 4 + 0.5f));
    const int penX = left + (quarters >> 2), penY = top + wholePixel(std::floor(glyph.y + 0.5f));
    const GlyphAtlas::Place& place = glyphs_.find(glyph.font, glyph.index, quarters & 3);
    if (place.width == 0) continue;
    const Area whole{penX + place.left, penY + place.top, penX + place.left + place.width,
                     penY + place.top + place.height};
    const Area area = common(whole, clip.area);
    if (area.empty()) continue;
    if (!place.fits) {
      largeGlyph(glyph, penX, penY, quarters & 3, colour);
      batch = nullptr;
      continue;
    }
    const Point shift{static_cast<float>(place.x - whole.left), static_cast<float>(place.y - whole.top)};
    if (rounded) {
      drawMask(pipelines_.glyphs, shift, whole, colour, true);
      continue;
    }
    if (!batch) batch = &batches_.add(Ink::mark, nullptr, pipelines_.glyphs, around.rect());
    batch->marks.push_back({area.quad(), shift, premultiplied(colour)});
  }
}

void GpuCanvas::largeGlyph(const TextLayout::Glyph& glyph, int x, int y, int quarter, Colour colour) {
  MaskStore::Key key;
  key.what = glyphMark | std::uint64_t{glyph.font} << 34 | std::uint64_t{glyph.index} << 2 |
             static_cast<unsigned>(quarter);
  const MaskStore::Entry& entry = masks_.find(key, [&] {
    GlyphPicture picture = drawGlyph(glyph.font, glyph.index, quarter);
    return Mask{picture.left, picture.top, picture.width, picture.height, std::move(picture.coverage)};
  });
  if (!entry.texture) return;
  const int left = x + entry.left, top = y + entry.top;
  drawMask(entry.texture, {static_cast<float>(-left), static_cast<float>(-top)},
           {left, top, left + entry.width, top + entry.height}, colour, true);
}

gpu::Texture GpuCanvas::makePicture(const std::uint8_t* rgba, int width, int height) {
  gpu::Texture texture;
  if (!ready_ || !rgba || width <= 0 || height <= 0) return texture;
  const gpu::Pixels pixels{rgba, 0};
  gpu::TextureDesc desc;
  desc.name = "canvas picture";
  desc.width = static_cast<std::uint32_t>(width);
  desc.height = static_cast<std::uint32_t>(height);
  desc.levels = gpu::Levels::generated;
  desc.pixels = {&pixels, 1};
  if (device_.makeTexture(desc, texture) != 0) return nullptr;
  return texture;
}

bool GpuCanvas::replacePicture(int number, const std::uint8_t* rgba, int width, int height) {
  if (!ready_ || number < 0 || number >= static_cast<int>(pictures_.size()) || !rgba || width <= 0 ||
      height <= 0) {
    return false;
  }
  Picture& picture = pictures_[static_cast<std::size_t>(number)];
  const auto w = static_cast<std::uint32_t>(width), h = static_cast<std::uint32_t>(height);
  if (picture.texture && !picture.opaque && picture.texture->width == w && picture.texture->height == h) {
    commands_->update(picture.texture, {0, 0, w, h, 0}, {rgba, 0});
    commands_->generateLevels(picture.texture);
    return true;
  }
  const gpu::Texture texture = makePicture(rgba, width, height);
  if (texture) picture = {texture, false};
  return texture != nullptr;
}

std::string GpuCanvas::end() {
  if (!ready_ || !target_) return "canvas frame: " + errorText(errorNullPointer);
  if (const gpu::Code lost = device_.lostReason()) return "canvas frame: " + errorText(lost);
  gpu::Commands& commands = *commands_;
  if (const GlyphAtlas::Rows rows = glyphs_.takeChanged(); rows.end > rows.first) {
    const auto first = static_cast<std::uint32_t>(rows.first);
    commands.update(pipelines_.glyphs,
                    {0, first, GlyphAtlas::size, static_cast<std::uint32_t>(rows.end) - first, 0},
                    {glyphs_.pixels() + std::size_t{GlyphAtlas::size} * first, 0});
  }
  if (gradients_.takeChanged()) {
    commands.update(pipelines_.gradients, {0, 0, GradientRows::width, GradientRows::count, 0},
                    {gradients_.pixels(), 0});
  }
  shapes_.clear();
  marks_.clear();
  for (const Batch& batch : batches_.all()) {
    shapes_.insert(shapes_.end(), batch.shapes.begin(), batch.shapes.end());
    marks_.insert(marks_.end(), batch.marks.begin(), batch.marks.end());
  }
  if (!shapes_.empty()) commands.write(pipelines_.shapes, gpu::bytesOf(shapes_));
  if (!marks_.empty()) commands.write(pipelines_.marks, gpu::bytesOf(marks_));
  const float4 toClip{2 / static_cast<float>(width_), -2 / static_cast<float>(height_), 0, 0};
  commands.write(pipelines_.screen, gpu::bytesOf(toClip));

  commands.reset();
  commands.setTargets(target_, nullptr);
  if (clear_) commands.clearColour({clear_->r, clear_->g, clear_->b, 1});
  commands.setViewport(0, 0, static_cast<float>(width_), static_cast<float>(height_));
  commands.setConstants(0, pipelines_.screen);
  commands.setSampler(0, pipelines_.sampler);
  std::uint32_t shape = 0, mark = 0;
  for (const Batch& batch : batches_.all()) {
    const bool marks = batch.ink == Ink::mark;
    const auto count = static_cast<std::uint32_t>(marks ? batch.marks.size() : batch.shapes.size());
    std::uint32_t& first = marks ? mark : shape;
    commands.setPipeline(pipelines_.of(batch.ink));
    commands.setStream(0, marks ? pipelines_.marks : pipelines_.shapes);
    commands.setTexture(ShaderStage::pixel, 0, batch.picture);
    commands.setTexture(ShaderStage::pixel, 1, batch.mask);
    if (count > 0) commands.draw(6, count, 0, first);
    first += count;
  }
  commands.reset();  // the next pass finds nothing of ours
  return {};
}

}  // namespace

std::unique_ptr<Canvas> createGpuCanvas() {
  return std::make_unique<GpuCanvas>();
}

}  // namespace platform
