/*
 * Turns drawing calls into instance records and adds them to the frame's batches. Rectangles,
 * circles and lines end in shape(), which cuts them to the current clip and picks the simplest ink
 * that can draw them. Paths and very large glyphs are first made into mask textures by masks_, and
 * drawMask() then places these; other glyphs come straight from the atlas. paintRecord() fills in
 * the colour, gradient or picture for both ways. Something that lies outside the clip, or whose
 * values are not finite, adds no record.
 */
#include <array>
#include <initializer_list>

#include "canvas/gpu_canvas.h"
#include "text/glyphs.h"

namespace platform {
namespace {

// Keeps glyph keys apart from path numbers, which share the same field.
constexpr std::uint64_t glyphMark = std::uint64_t{1} << 63;  // in MaskStore::Key::what

bool allFinite(std::initializer_list<float> values) {
  // A NaN fails the comparison as well, so it counts as not finite.
  return std::all_of(values.begin(), values.end(), [](float value) { return std::abs(value) < farthest; });
}

// On the steps of the target, and a little above them: some of a software device's shortcuts round down,
// others to the nearest, and a panel's inside must match its edges.
pv::float4 premultiplied(const Colour& colour) {
  // 0.5 becomes step 128 and then 128.2 / 255. A full value ends just above 1, which is why alpha
  // is capped below.
  const auto step = [](float value) { return (std::floor(pv::clamp01(value) * 255 + 0.5f) + 0.2f) / 255; };
  return {step(colour.r * colour.a), step(colour.g * colour.a), step(colour.b * colour.a),
          std::min(step(colour.a), 1.0f)};
}

// Whether the inside of a shape is large enough that drawing it apart from its edges pays.
bool worthParting(const Area& inside) {
  return inside.right - inside.left >= 24 && inside.bottom - inside.top >= 24;
}

// The bands above and below take the full width and the other two fill the height between, so no
// pixel is covered twice, which would show with translucent paint. For a whole of 100 by 60 and an
// inside from 7 to 93 and 7 to 53, the left side is 7 wide and runs from 7 to 53.
std::array<Area, 4> sidesAround(const Area& inside, const Area& whole) {
  return {{{whole.left, whole.top, whole.right, inside.top},
           {whole.left, inside.bottom, whole.right, whole.bottom},
           {whole.left, inside.top, inside.left, inside.bottom},
           {inside.right, inside.top, whole.right, inside.bottom}}};
}

void clipRecord(const Clip& clip, ShapeRecord& record) {
  // Leaves the record as it is, so callers must have set a clip before.
  if (clip.radius <= 0) return;
  const Rect& round = clip.round;
  record.clip = {round.x + round.w / 2, round.y + round.h / 2, round.w / 2, round.h / 2};
  record.mask.w = clip.radius;
}

}  // namespace

void GpuCanvas::fill(const Rect& rect, float radius, const Paint& paint) {
  // Written as a negation so that a NaN size is turned away too.
  if (!(rect.w > 0) || !(rect.h > 0)) return;
  const float corner = std::clamp(radius, 0.0f, std::min(rect.w, rect.h) / 2);
  // A rounded corner reaches inwards by 1 - 1/√2, about 0.293, of its radius along each axis. For
  // a radius of 20 that is 5.9 pixels, and the inset here is 7.
  const Area whole = touched(rect), inside = centresInside(grown(rect, -(corner * 0.3f + 1)));
  if (paint.gradient || paint.pictureNumber >= 0 || !worthParting(inside)) {
    shape(rect, {1, 0}, corner, 0, whole, paint);
    return;
  }
  // A panel has edges around a plain inside, and a software device feels the difference.
  for (const Area& side : sidesAround(inside, whole)) shape(rect, {1, 0}, corner, 0, side, paint);
  shape({inside.rect()}, {1, 0}, 0, 0, inside, paint, Ink::plain);
}

void GpuCanvas::stroke(const Rect& rect, float radius, float width, const Paint& paint) {
  if (!(width > 0) || !(rect.w >= 0) || !(rect.h >= 0)) return;
  const Rect outer = grown(rect, width / 2);
  // The outer edge lies half a width further out, so its radius grows by the same amount: 8 with a
  // width of 2 becomes 9. Sharp corners stay sharp.
  const float corner = radius > 0 ? std::min({radius, rect.w / 2, rect.h / 2}) + width / 2 : 0;
  const Area whole = touched(outer), hollow = centresInside(grown(outer, -(width + corner * 0.3f + 1)));
  if (!worthParting(hollow)) {
    shape(outer, {1, 0}, corner, width, whole, paint);
    return;
  }
  // The hollow is left out altogether, so a large frame costs only its four sides.
  for (const Area& side : sidesAround(hollow, whole)) shape(outer, {1, 0}, corner, width, side, paint);
}

void GpuCanvas::circle(Point centre, float radius, const Paint& paint) {
  // A point grown by the radius is a square, and fill() rounds it with half its side.
  fill(grown({centre.x, centre.y, 0, 0}, radius), radius, paint);
}

void GpuCanvas::line(Point from, Point to, float width, Colour colour) {
  if (!(width > 0)) return;
  const Point way = to - from;
  const float length = pv::length(way);
  const Point middle = from + way * 0.5f;
  // The box lies flat around the middle and the direction turns it. From (0, 0) to (30, 40) with a
  // width of 4 it is 54 by 4 around (15, 20), turned to (0.6, 0.8). A line without length keeps
  // the direction (1, 0) and becomes a dot.
  const Rect box = grown({middle.x - length / 2, middle.y, length, 0}, width / 2);
  const Rect bounds{std::min(from.x, to.x), std::min(from.y, to.y), std::abs(way.x), std::abs(way.y)};
  shape(box, length > 0 ? way * (1 / length) : Point{1, 0}, width / 2, 0,
        touched(grown(bounds, width / 2 + 1)), colour);
}

void GpuCanvas::fill(const Path& path, const Transform& transform, const Paint& paint) {
  // A width of 0 stands for filling in drawPath() and in the mask's key.
  drawPath(path, transform, 0, paint);
}

void GpuCanvas::stroke(const Path& path, const Transform& transform, float width, Colour colour) {
  // A width of 0 must not get through, or the path would be filled.
  if (width > 0) drawPath(path, transform, width, colour);
}

bool GpuCanvas::paintRecord(const Paint& paint, ShapeRecord& record, gpu::Texture& picture) {
  const float opacity = pv::clamp01(paint.opacity);
  if (paint.gradient) {
    const std::optional<int> row = gradients_.find(*paint.gradient);
    const Point way = paint.end - paint.start;
    // Keeps the division below finite when start and end are the same point.
    const float square = std::max(pv::dot(way, way), 1.0e-6f);
    if (!row || !allFinite({paint.start.x, paint.start.y, paint.end.x, paint.end.y})) return false;
    // The first and last stop lie on the centres of the outermost texels.
    constexpr float texels = GradientRows::width;
    const float along = (texels - 1) / texels / square;
    // Factors for x and y and a constant, which together give the place along the row. From (100,
    // 0) to (300, 0), x = 200 gives 0.5 / 512 + 0.5 * 511 / 512 = 0.5.
    record.across = {way.x * along, way.y * along, 0.5f / texels - pv::dot(paint.start, way) * along, 1};
    record.down = {0, 0, (static_cast<float>(*row) + 0.5f) / GradientRows::count, 0};
    picture = pipelines_.gradients;
  } else if (paint.pictureNumber >= 0) {
    // Numbers of dropped pictures are still in range; their empty texture is caught below.
    if (paint.pictureNumber >= static_cast<int>(pictures_.size())) return false;
    const Picture& from = pictures_[static_cast<std::size_t>(paint.pictureNumber)];
    if (!from.texture || !(paint.pictureScale > 0)) return false;
    const float width = static_cast<float>(from.texture->width) * paint.pictureScale;
    const float height = static_cast<float>(from.texture->height) * paint.pictureScale;
    // A texture 64 wide at scale 2 covers 128 pixels; shifted by 10, its middle lies at x = 74,
    // since (74 - 10) / 128 = 0.5.
    record.across = {1 / width, 0, -paint.pictureShift.x / width, 1};
    record.down = {0, 1 / height, -paint.pictureShift.y / height, from.opaque ? 1.0f : 0.0f};
    picture = from.texture;
  } else {
    record.colour = premultiplied(paint.colour);
    return true;
  }
  // The same factor in all four channels fades premultiplied texels evenly.
  record.colour = {opacity, opacity, opacity, opacity};
  return true;
}

void GpuCanvas::shape(const Rect& box, Point direction, float radius, float rim, const Area& drawn,
                      const Paint& paint, Ink simplest) {
  const Clip& clip = clips_.back();
  const Area area = common(drawn, clip.area);
  if (area.empty() || !allFinite({box.x, box.y, box.w, box.h, radius, rim})) return;
  ShapeRecord record;
  record.quad = area.quad();
  // Stored as centre and half size, while quad holds only the part that is drawn. The sides of a
  // panel therefore share one box and meet without a seam.
  record.box = {box.x + box.w / 2, box.y + box.h / 2, box.w / 2, box.h / 2};
  record.form = {direction.x, direction.y, std::clamp(radius, 0.0f, std::min(box.w, box.h) / 2), rim};
  const bool rounded = clip.touchesCorner(area);
  gpu::Texture picture;
  if (!paintRecord(paint, record, picture)) return;
  // Wide enough to cut nothing; clipRecord() overwrites it when a rounded corner matters.
  record.clip = {0, 0, farthest, farthest};
  if (rounded) clipRecord(clip, record);
  // Only the general ink handles textures and rounded clips, so either of them overrules the
  // simpler choices.
  const Ink ink = picture || rounded ? Ink::painted : rim > 0 ? Ink::rim : simplest;
  batches_.add(ink, picture, nullptr, area.rect()).shapes.push_back(record);
}

void GpuCanvas::drawMask(const gpu::Texture& mask, std::span<const Area> parts, Point corner,
                         const Paint& paint, Corners corners) {
  const Clip& clip = clips_.back();
  const int left = wholePixel(corner.x), top = wholePixel(corner.y);
  const auto placed = [&](const Area& part) {
    return common({part.left + left, part.top + top, part.right + left, part.bottom + top}, clip.area);
  };
  // Starts inside out, so it counts as empty until a part is merged in.
  Area whole{clip.area.right, clip.area.bottom, clip.area.left, clip.area.top};
  for (const Area& part : parts) whole = around(whole, placed(part));
  if (whole.empty()) return;

  if (!paint.gradient && paint.pictureNumber < 0 &&
      (corners == Corners::asTheyAre || !clip.touchesCorner(whole))) {
    Batch& batch = batches_.add(Ink::mark, nullptr, mask, whole.rect());
    for (const Area& part : parts) {
      const Area area = placed(part);
      // The negated corner leads from target pixels to mask texels: with the corner at 260, pixel
      // 305 reads texel 45.
      if (!area.empty()) batch.marks.push_back({area.quad(), corner * -1, premultiplied(paint.colour)});
    }
    return;
  }
  ShapeRecord record;
  gpu::Texture picture;
  if (!paintRecord(paint, record, picture)) return;
  record.box = record.clip = {0, 0, farthest, farthest};
  record.form = {1, 0, 0, 0};
  record.mask = {-corner.x, -corner.y, 1, 0};
  // Has to follow the line above, which would set the radius in mask.w back to 0.
  if (corners == Corners::cut) clipRecord(clip, record);
  Batch& batch = batches_.add(Ink::painted, picture, mask, whole.rect());
  for (const Area& part : parts) {
    const Area area = placed(part);
    record.quad = area.quad();
    if (!area.empty()) batch.shapes.push_back(record);
  }
}

void GpuCanvas::drawPath(const Path& path, const Transform& transform, float width, const Paint& paint) {
  const Clip& clip = clips_.back();
  if (!path || clip.area.empty()) return;
  if (!allFinite(
          {transform.xx, transform.xy, transform.yx, transform.yy, transform.shift.x, transform.shift.y}))
    return;
  // Masks are made for the clipped area alone. The clip is therefore part of the key, and another
  // clip or transform needs a mask of its own.
  const MaskArea area{clip.area.left,   clip.area.top, clip.area.right,
                      clip.area.bottom, clip.round,    clip.radius};
  const MaskStore::Entry& entry = masks_.find(
      {path->number, transform, width, area.left, area.top, area.right, area.bottom, area.round, area.radius},
      [&] {
        return width > 0 ? strokeMask(*path, transform, width, area) : fillMask(*path, transform, area);
      });
  if (!entry.texture) return;
  // The rounded clip is part of the mask already.
  drawMask(entry.texture, entry.parts, {static_cast<float>(entry.left), static_cast<float>(entry.top)}, paint,
           Corners::asTheyAre);
}

void GpuCanvas::text(const TextLayout& layout, float x, float y, Colour colour) {
  if (!allFinite({x, y})) return;
  const int left = wholePixel(std::floor(x + 0.5f)), top = wholePixel(std::floor(y + 0.5f));
  const Clip& clip = clips_.back();
  // Accents and slanted ends may reach out of the text's own box.
  const Rect box{static_cast<float>(left), static_cast<float>(top), layout.width, layout.height};
  const Area near = common(touched(grown(box, layout.size)), clip.area);
  if (near.empty()) return;
  const bool rounded = clip.touchesCorner(near);
  const pv::float4 ink = premultiplied(colour);
  Area drawn{clip.area.right, clip.area.bottom, clip.area.left, clip.area.top};
  glyphMarks_.clear();
  for (const TextLayout::Glyph& glyph : layout.glyphs) {
    // Glyphs stand on quarter pixels across and whole pixels down. An x of 7.6 gives 30 quarters:
    // 7 pixels and quarter 2. For -0.3 it gives -1, which the shift and the mask split into pixel
    // -1 and quarter 3.
    const int quarters = wholePixel(std::floor(glyph.x * 4 + 0.5f));
    const int penX = left + (quarters >> 2), penY = top + wholePixel(std::floor(glyph.y + 0.5f));
    const GlyphAtlas::Place& place = glyphs_.find(glyph.font, glyph.index, quarters & 3);
    // Nothing to draw, as for a space.
    if (place.width == 0) continue;
    const int glyphLeft = penX + place.left, glyphTop = penY + place.top;
    const Area area =
        common({glyphLeft, glyphTop, glyphLeft + place.width, glyphTop + place.height}, clip.area);
    if (area.empty()) continue;
    const Point corner{static_cast<float>(glyphLeft - place.x), static_cast<float>(glyphTop - place.y)};
    if (!place.fits) {
      largeGlyph(glyph, penX, penY, quarters & 3, colour);
    } else if (rounded) {
      // Marks carry no rounded clip, so here each glyph goes through drawMask() as a part of the
      // atlas.
      const Area part{place.x, place.y, place.x + place.width, place.y + place.height};
      drawMask(pipelines_.glyphs, {&part, 1}, corner, colour, Corners::cut);
    } else {
      glyphMarks_.push_back({area.quad(), corner * -1, ink});
      drawn = around(drawn, area);
    }
  }
  if (glyphMarks_.empty()) return;
  // One batch for the whole text, with the bounds of the glyphs that are visible.
  std::vector<MarkRecord>& marks = batches_.add(Ink::mark, nullptr, pipelines_.glyphs, drawn.rect()).marks;
  marks.insert(marks.end(), glyphMarks_.begin(), glyphMarks_.end());
}

void GpuCanvas::largeGlyph(const TextLayout::Glyph& glyph, int x, int y, int quarter, Colour colour) {
  MaskStore::Key key;
  // Quarter in bits 0 and 1, index from bit 2, font from bit 34. Index 5 with quarter 3 gives 23
  // in the low bits. The clip stays out of the key, so one mask serves wherever the glyph stands,
  // and the corners are cut while drawing.
  key.what = glyphMark | std::uint64_t{glyph.font} << 34 | std::uint64_t{glyph.index} << 2 |
             static_cast<unsigned>(quarter);
  const MaskStore::Entry& entry = masks_.find(key, [&] {
    GlyphPicture picture = drawGlyph(glyph.font, glyph.index, quarter);
    return Mask{picture.left, picture.top, picture.width, picture.height, std::move(picture.coverage)};
  });
  if (!entry.texture) return;
  drawMask(entry.texture, entry.parts,
           {static_cast<float>(x + entry.left), static_cast<float>(y + entry.top)}, colour, Corners::cut);
}

}  // namespace platform
