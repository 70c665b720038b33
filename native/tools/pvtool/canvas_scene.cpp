/*
 * Paints a fixed sample picture that exercises the canvas: rectangles, gradients, circles, lines,
 * paths, text, pictures and clips. drawCanvasScene binds canvas, pictures, corner and scale into a
 * Scene, whose methods then paint one group after the other, later ones over earlier ones.
 * Coordinates are scene units that at() and rect() turn into canvas positions, while radii and
 * line widths are multiplied by s at the call. makeCanvasScenePictures has to run first on the
 * same canvas, because map() paints with the picture number it returns.
 */
#include "canvas_scene.h"

#include <cmath>
#include <vector>

#include "platform/text.h"

using namespace platform;

namespace {

constexpr Colour ink{0.871f, 0.886f, 0.929f, 1}, accent{1, 0.714f, 0.58f, 1}, panel{0.13f, 0.16f, 0.2f, 1};

// Multiplies the alpha that the colour already has, so fading twice by 0.5 leaves a quarter. The
// colour comes by value, and the caller's constant stays as it is.
Colour faded(Colour colour, float alpha) {
  colour.a *= alpha;
  return colour;
}

// Places and sizes in units of the scale.
struct Scene {
  // Held by reference, so a Scene must not outlive its canvas.
  Canvas& canvas;
  CanvasScenePictures pictures;
  Point corner;
  float s;

  // With corner (10, 10) and s = 2, at(16, 8) is (42, 26).
  Point at(float x, float y) const { return corner + Point{x, y} * s; }
  Rect rect(float x, float y, float w, float h) const { return {at(x, y).x, at(x, y).y, w * s, h * s}; }
  // Scales a copy of the style before the layout, so line breaks and glyphs are worked out at the
  // final size. The width is divided by s to give scene units again, which needs a scale other
  // than zero.
  float text(const char* words, float x, float y, TextStyle style, Colour colour = ink) const {
    style.size *= s;
    style.maxWidth *= s;
    style.spacing *= s;
    const TextLayout layout = layoutText(words, style);
    canvas.text(layout, at(x, y).x, at(x, y).y, colour);
    return layout.width / s;
  }
  void caption(const char* words, float x, float y) const {
    text(words, x, y, {.size = 11, .weight = 600, .spacing = 1}, faded(ink, 0.6f));
  }

  void rectangles() const {
    caption("RECTANGLES", 16, 8);
    const Gradient button{{{0, {1, 0.788f, 0.686f, 1}}, {0.5f, accent}, {1, {0.949f, 0.624f, 0.486f, 1}}}};
    const Gradient sheen{{{0, {1, 1, 1, 0.55f}}, {1, {1, 1, 1, 0}}}};
    // A soft glow from three layers, the largest and faintest first: they grow by 11, 7.3 and 3.7
    // units with alpha 0.037, 0.055 and 0.11. Where they overlap the alpha adds up towards the
    // button. Their common centre is at y = 62, six units below the button's own.
    for (int n = 3; n > 0; --n) {
      const float grow = 11.0f * static_cast<float>(n) / 3;
      canvas.fill(rect(16 - grow / 2, 32 + 6 - 0.3f * grow, 150 + grow, 48 + 0.6f * grow),
                  (24 + grow / 2) * s, faded(accent, 0.11f / static_cast<float>(n)));
    }
    canvas.fill(rect(16, 32, 150, 48), 24 * s, {button, at(0, 32), at(0, 80)});
    // The outline runs half a unit inside the button and its radius is half a unit smaller, so a
    // centred line of one unit stays within the edge. The sheen has faded to nothing at y = 56,
    // half way down.
    canvas.stroke(rect(16.5f, 32.5f, 149, 47), 23.5f * s, s, {sheen, at(0, 32), at(0, 56)});
    text("Ride now", 48, 42, {.size = 21, .weight = 600}, panel);
    canvas.fill(rect(182, 32, 110, 48), 12 * s, panel);
    canvas.stroke(rect(182.5f, 32.5f, 109, 47), 11.5f * s, s, faded(ink, 0.3f));
    const Rect square = rect(308, 32, 60, 48);
    // Whole pixels plus a half put a line of one pixel onto a single row of pixels: an edge at
    // 616.4 moves to 616.5. Width and height are whole too, so the far edges land the same way.
    canvas.stroke({std::floor(square.x) + 0.5f, std::floor(square.y) + 0.5f, std::floor(square.w),
                   std::floor(square.h)},
                  0, 1, ink);
    // The radius is far beyond half of the 60 × 44 units, which shows how the canvas treats a
    // radius that does not fit.
    canvas.stroke(rect(382, 34, 60, 44), 500, 2.5f * s, accent);
    for (int i = 0; i < 8; ++i) {  // carets and hairlines at fractions of a pixel
      const Point place = at(460 + 7 * static_cast<float>(i), 32);
      // The left edge lies i eighths of a pixel past a whole pixel, and the width goes from 0.5 to
      // 2.25 pixels. Neither is multiplied by s, so the fractions are the same at each scale.
      canvas.fill({std::floor(place.x) + 0.125f * static_cast<float>(i), place.y,
                   0.5f + 0.25f * static_cast<float>(i), 48 * s},
                  0, ink);
    }
    Gradient hues;
    for (int i = 0; i < 127; ++i) {
      const float turn = static_cast<float>(i) / 126 * 6;
      const auto part = [&](float shift) {
        // One colour channel on a wheel of six steps. At turn 0 red gives |0 - 3| - 1 = 2, clamped
        // to 1, while green and blue give 0; at turn 2 only green is 1. With 126 intervals the
        // pure colours fall exactly on stops.
        return pv::clamp01(std::abs(std::fmod(turn + shift, 6.0f) - 3) - 1);
      };
      hues.stops.push_back({static_cast<float>(i) / 126, {part(0), part(4), part(2), 1}});
    }
    canvas.fill(rect(530, 32, 214, 20), 10 * s, {hues, at(530, 0), at(744, 0)});
    // The gradient spans only 600 to 674 of a bar from 530 to 744, so the bar also shows what is
    // painted beyond its ends.
    canvas.fill(rect(530, 60, 214, 20), 0, {hues, at(600, 0), at(674, 0), 0.5f});
  }

  void linesAndPaths() const {
    caption("CIRCLES, LINES, PATHS", 16, 96);
    float x = 20;
    for (const float radius : {1.3f, 2.0f, 4.0f, 8.0f, 16.0f}) {
      canvas.circle(at(x + radius, 140), radius * s, accent);
      // A step of the diameter plus 8 keeps the gaps between the circles equal.
      x += 2 * radius + 8;
    }
    for (int i = 0; i < 7; ++i) {
      const float turn = static_cast<float>(i) * 0.26f;
      // Thin lines are held at one pixel or more: at s = 1 the first two would be 0.3 and 0.9
      // wide, the last is 3.9.
      canvas.line(at(120, 120), at(120 + 70 * std::cos(turn), 120 + 50 * std::sin(turn)),
                  std::max(1.0f, (0.5f + static_cast<float>(i)) * s * 0.6f), ink);
    }
    std::vector<Point> star;
    for (int i = 0; i < 5; ++i) {
      // Steps of 144 degrees skip a corner each time, so the edges cross and make a five-pointed
      // star of radius 1, with its first point up.
      const float turn = static_cast<float>(i) * 4 * 3.14159265f / 5;
      star.push_back({std::sin(turn), -std::cos(turn)});
    }
    const Path crossed = makePath(star, PathEnd::closed);
    canvas.stroke(crossed, Transform::scaled(34 * s, at(250, 148)), 9 * s, faded(accent, 0.5f));
    canvas.stroke(crossed, Transform::turned(34 * s, 0.3f, at(335, 148)), std::max(1.0f, s), ink);
    // The outline winds twice around the middle, so the fill there shows which fill rule the
    // canvas follows.
    canvas.fill(crossed, Transform::scaled(34 * s, at(420, 148)), faded(ink, 0.8f));

    // The area starts and ends on the base line at y = 60, with the curve in between, so closing
    // it fills what lies below the hill.
    std::vector<Point> hill, area{{0, 60}};
    Gradient grades;
    for (int i = 0; i <= 200; ++i) {
      const float u = static_cast<float>(i) / 200;
      hill.push_back({u * 270, 34 - 20 * std::sin(u * 9) - 8 * std::sin(u * 31)});
      // Each fourth point gives a stop, 51 in all. The gradient is as wide as the hill, 270 units,
      // so stop u lies under point u.
      if (i % 4 == 0) grades.stops.push_back({u, {0.4f + 0.4f * std::cos(u * 9), 0.55f, 0.5f, 0.8f}});
    }
    area.insert(area.end(), hill.begin(), hill.end());
    area.push_back({270, 60});
    const Transform place = Transform::scaled(s, at(474, 116));
    canvas.fill(makePath(area, PathEnd::closed), place, {grades, at(474, 0), at(744, 0)});
    canvas.stroke(makePath(hill, PathEnd::open), place, std::max(1.4f * s, 1.0f), faded(ink, 0.85f));
  }

  void texts() const {
    caption("TEXT", 16, 196);
    float y = 214;
    for (const float size : {11.0f, 13.5f, 17.0f, 21.0f, 28.0f, 40.0f}) {
      text("Gran Fondo 1:07:59", 16, y, {.size = size});
      y += size * 1.33f;
    }
    text("Semibold 600", 400, 214, {.size = 19, .weight = 600});
    text("Bold 700", 400, 240, {.size = 19, .weight = 700});
    text("ÆØÅ ñ ß Жуков Ελένη", 400, 266, {.size = 19});
    text("° ± ² · ½ × é – — ’ “ ” • … ‰ ‹ › − ← ↑ → ↓ ↗ ↶ ↷ ↺ ○ ● ▢ ▴ ▾ ▶ ✓ ✕ ⚠", 400, 292,
         {.size = 12, .maxWidth = 340, .wrap = true});
    text("One line that is too long for its place", 400, 328, {.size = 17, .maxWidth = 180}, accent);
    text("A paragraph wraps between words and keeps its line height, whatever font stands behind it: Ω ✓ ж.",
         400, 354, {.size = 14, .maxWidth = 345, .wrap = true});
    // Ones above eights show whether all digits take the same width.
    text("1 111 111", 640, 214, {.size = 19});
    text("8 888 888", 640, 238, {.size = 19});
  }

  void map() const {
    caption("PICTURES, CLIPS, MAP", 16, 404);
    // 120 units over 256 pixels fits the whole picture into the square; the 256 must match size in
    // makeCanvasScenePictures.
    canvas.fill(rect(16, 424, 120, 120), 16 * s, Paint::picture(pictures.checks, 120 * s / 256, at(16, 424)));
    canvas.fill(rect(150, 424, 50, 50), 25 * s,
                Paint::picture(pictures.checks, 50 * s / 256, at(150, 424), 0.6f));
    // The picture starts 30 units left of and above this square, so the square shows a piece from
    // its inside.
    canvas.fill(rect(150, 494, 50, 50), 0, Paint::picture(pictures.checks, s, at(120, 464)));

    canvas.pushClip(rect(220, 424, 150, 60));  // a list: the last row is cut
    for (int i = 0; i < 3; ++i) {
      // Rows start at 424, 450 and 476; the third would end at 499, but the clip ends at 484.
      const float y = 424 + 26 * static_cast<float>(i);
      canvas.fill(rect(220, y, 150, 23), 6 * s, panel);
      text("Row of a list", 230, y + 1, {.size = 15});
    }
    canvas.popClip();

    canvas.fill(rect(390, 414, 130, 130), 16 * s, faded(panel, 0.74f));
    // The road swings up to 76 units above and below the centre, the square reaches only 65, so
    // the rounded clip has to cut it. The clip stays in force until popClip below.
    canvas.pushClip(rect(390, 414, 130, 130), 16 * s);
    std::vector<Point> road;
    for (int i = 0; i <= 600; ++i) {
      const float t = static_cast<float>(i) / 600 * 6.2831853f;
      road.push_back({455 + 78 * std::sin(t) * std::cos(t * 0.3f), 479 + 76 * std::sin(2 * t + 0.4f)});
    }
    const Path whole = makePath(road, PathEnd::open);
    // The road's points are scene units already, so they are placed from the scene's corner,
    // unlike the star, which has a place of its own.
    const Transform place = Transform::scaled(s, corner);
    // The wide dark line goes first and remains visible as an edge on both sides of the narrower
    // one.
    canvas.stroke(whole, place, 7.5f * s, faded(panel, 0.9f));
    canvas.stroke(whole, place, 4.5f * s, faded(accent, 0.7f));
    canvas.fill(rect(380, 404, 40, 40), 0, faded(accent, 0.5f));  // in the corner of the clip
    const Point arrow[] = {{0, -1.25f}, {0.85f, 0.95f}, {0, 0.5f}, {-0.85f, 0.95f}};
    const Path rider = makePath(arrow, PathEnd::closed);
    canvas.fill(rider, Transform::turned(11 * s, 0.8f, at(455, 479)), ink);
    canvas.stroke(rider, Transform::turned(11 * s, 0.8f, at(455, 479)), 2 * s, panel);
    canvas.popClip();
    text("N", 500, 422, {.size = 13, .weight = 700}, faded(ink, 0.6f));
    text("336", 540, 370, {.size = 130, .weight = 700}, faded(accent, 0.9f));
  }
};

}  // namespace

// Red grows with x and green with y, so a picture that is flipped or turned can be told from a
// right one. Checks are 16 pixels wide and the dark ones have a third of the value: pixel (20, 0)
// is dark with red 6, green 0 and blue 60.
CanvasScenePictures makeCanvasScenePictures(Canvas& canvas) {
  constexpr int size = 256;
  std::vector<std::uint8_t> rgba;
  for (int y = 0; y < size; ++y) {
    for (int x = 0; x < size; ++x) {
      const bool light = (x / 16 + y / 16) % 2 == 0;
      const auto shade = [&](int value) { return static_cast<std::uint8_t>(light ? value : value / 3); };
      rgba.insert(rgba.end(), {shade(x), shade(y), shade(180), 255});
    }
  }
  return {canvas.addPicture(rgba.data(), size, size)};
}

void drawCanvasScene(Canvas& canvas, const CanvasScenePictures& pictures, Point corner, float scale) {
  const Scene scene{canvas, pictures, corner, scale};
  scene.rectangles();
  scene.linesAndPaths();
  scene.texts();
  scene.map();
}
