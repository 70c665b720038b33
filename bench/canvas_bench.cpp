// A full page as the screens draw it: 400 rounded rectangles, 300 texts and 3 lines of 800 points, beside
// cairo drawing the same. And the mini-map's three strokes while the map moves under the rider.
#include <benchmark/benchmark.h>
#include <pango/pangocairo.h>

#include <cmath>
#include <stdexcept>
#include <string>
#include <vector>

#include "platform/canvas.h"
#include "platform/gpu.h"
#include "platform/text.h"

using namespace platform;

namespace {

// Both the GPU target and cairo's surface take this size, so the two sides fill the same area.
constexpr int width = 1560, height = 1080;

// Red climbs in seven steps and starts over: card 6 gets 0.8, card 7 is back at 0.2. The alpha of
// 0.8 makes each fill blend with what lies under it.
Colour tint(int i) {
  return {0.2f + 0.1f * static_cast<float>(i % 7), 0.4f, 0.5f, 0.8f};
}
// Twenty cards to a row, with the row from integer division: card 45 is column 5 of row 2, at x
// 395 and y 116. The last one, 399, ends at 1543 by 1063, so the whole grid stays inside the
// picture.
Rect card(int i) {
  return {10 + 77.0f * static_cast<float>(i % 20), 10 + 53.0f * static_cast<float>(i / 20), 70, 46};
}
std::string words(int i) {
  return "Lap " + std::to_string(i);
}

// The phase moves only the slow wave, so roads of different phases cross each other instead of
// lying on top of one another. Heights stay between 270 and 730.
std::vector<Point> road(float phase) {
  std::vector<Point> points;
  for (int i = 0; i < 800; ++i) {
    const float t = static_cast<float>(i) / 800;
    points.push_back({t * 1500, 500 + 200 * std::sin(9 * t + phase) + 30 * std::sin(60 * t)});
  }
  return points;
}

// Members are destroyed in reverse order, so the canvas goes before the texture, the commands and
// the device it was started with.
struct Screen {
  gpu::Device device;
  gpu::Commands commands;
  gpu::Texture target;
  std::unique_ptr<Canvas> canvas = createGpuCanvas();

  Screen() {
    std::vector<std::string> notes;
    gpu::TextureDesc desc;
    desc.format = gpu::Format::bgra8;
    desc.width = width;
    desc.height = height;
    desc.target = true;
    // The texture is only asked for once the device is open, because the second call is skipped
    // when the first returns a code other than 0.
    if (gpu::openDevice({.software = true}, device, notes) != 0 || device.makeTexture(desc, target) != 0) {
      throw std::runtime_error("no device");
    }
    commands = gpu::Commands(device, "bench");
    // An empty string means success here. The canvas has to be started before it can be bound to
    // the target, and bind is skipped when start reports an error.
    std::string error = canvas->start(device, commands);
    if (error.empty()) error = canvas->bind(target, width, height);
    if (!error.empty()) throw std::runtime_error(error);
  }
};

// The device is opened on the first call and then shared by every benchmark that draws on the
// canvas. If the constructor throws, the next call tries again.
Screen& screen() {
  static Screen only;
  return only;
}

// The surface is declared before the context because the context is created from it; the
// destructor lets them go in the opposite order.
struct Cairo {
  cairo_surface_t* surface = cairo_image_surface_create(CAIRO_FORMAT_RGB24, width, height);
  cairo_t* context = cairo_create(surface);
  ~Cairo() {
    cairo_destroy(context);
    cairo_surface_destroy(surface);
  }
  void colour(const Colour& c) { cairo_set_source_rgba(context, c.r, c.g, c.b, c.a); }
  // Needs at least one point, since the first is read unconditionally. It only lays down the path;
  // strokeRound draws it.
  void path(const std::vector<Point>& points) {
    cairo_move_to(context, points[0].x, points[0].y);
    for (const Point& point : points) cairo_line_to(context, point.x, point.y);
  }
  void strokeRound(double lineWidth) {
    cairo_set_line_width(context, lineWidth);
    cairo_set_line_cap(context, CAIRO_LINE_CAP_ROUND);
    cairo_set_line_join(context, CAIRO_LINE_JOIN_ROUND);
    // Stroking also clears the current path, so the next call of path starts from nothing.
    cairo_stroke(context);
  }
};

// Expects at least 300 layouts. Cards and texts alternate and the roads come last, over
// everything, which is the order pageCairo keeps too.
void drawPage(Canvas& canvas, const std::vector<TextLayout>& texts, const std::vector<Path>& roads) {
  canvas.begin(frameColour);
  for (int i = 0; i < 400; ++i) {
    canvas.fill(card(i), 10, tint(i));
    if (i < 300) canvas.text(texts[static_cast<std::size_t>(i)], card(i).x + 4, card(i).y + 10, {1, 1, 1, 1});
  }
  for (const Path& path : roads) canvas.stroke(path, {}, 4, {1, 0.7f, 0.6f, 0.7f});
  if (!canvas.end().empty()) throw std::runtime_error("canvas");
}

// What the main thread spends on a frame, or the whole time until the picture is there.
enum class Until { submitted, drawn };

// Layouts and paths are made before the loop, so the timings hold the drawing alone and not the
// shaping of text or the building of paths.
void page(benchmark::State& state, Until until) {
  std::vector<TextLayout> texts;
  for (int i = 0; i < 300; ++i) texts.push_back(layoutText(words(i), {.size = 13}));
  std::vector<Path> roads;
  for (int i = 0; i < 3; ++i) roads.push_back(makePath(road(static_cast<float>(i)), PathEnd::open));
  Screen& on = screen();
  // One page is drawn and finished untimed, so that work done only on first use doesn't fall into
  // the first measured frame.
  drawPage(*on.canvas, texts, roads);
  (void)on.commands.finish();
  for (auto _ : state) {
    drawPage(*on.canvas, texts, roads);
    if (until == Until::drawn) {
      (void)on.commands.finish();
    } else {
      (void)on.commands.submit();
      // The wait is kept out of the timing, but it has to happen: otherwise the next page would be
      // recorded while the device is still busy with this one.
      state.PauseTiming();
      on.device.waitIdle();
      state.ResumeTiming();
    }
  }
}
BENCHMARK_CAPTURE(page, ours, Until::submitted)->Name("canvas_page/ours")->UseRealTime();
BENCHMARK_CAPTURE(page, drawn, Until::drawn)->Name("canvas_page_drawn/ours")->UseRealTime();

void pageCairo(benchmark::State& state) {
  Cairo cairo;
  std::vector<PangoLayout*> texts;
  for (int i = 0; i < 300; ++i) {
    PangoLayout* layout = pango_cairo_create_layout(cairo.context);
    PangoFontDescription* font = pango_font_description_from_string("Open Sans");
    // An absolute size is counted in Pango units and ignores the screen's resolution, so this is
    // 13 pixels, the size the canvas texts are given.
    pango_font_description_set_absolute_size(font, 13 * PANGO_SCALE);
    pango_layout_set_font_description(layout, font);
    pango_font_description_free(font);
    // Pango copies the text, so the temporary string may go at the end of the line. The -1 says
    // that it ends at its null byte.
    pango_layout_set_text(layout, words(i).c_str(), -1);
    texts.push_back(layout);
  }
  const std::vector<Point> roads[] = {road(0), road(1), road(2)};
  for (auto _ : state) {
    cairo.colour(frameColour);
    cairo_paint(cairo.context);
    for (int i = 0; i < 400; ++i) {
      const Rect r = card(i);
      constexpr double radius = 10, quarter = 1.5707963267948966;
      // Without a new sub-path, cairo would draw a line from the current point to the start of the
      // first arc.
      cairo_new_sub_path(cairo.context);
      // The arcs run clockwise from the top right corner, and cairo joins them with straight
      // edges. For card 0 the first centre is (70, 20), so its arc goes from (70, 10) to (80, 20).
      cairo_arc(cairo.context, r.x + r.w - radius, r.y + radius, radius, -quarter, 0);
      cairo_arc(cairo.context, r.x + r.w - radius, r.y + r.h - radius, radius, 0, quarter);
      cairo_arc(cairo.context, r.x + radius, r.y + r.h - radius, radius, quarter, 2 * quarter);
      cairo_arc(cairo.context, r.x + radius, r.y + radius, radius, 2 * quarter, 3 * quarter);
      cairo_close_path(cairo.context);
      cairo.colour(tint(i));
      cairo_fill(cairo.context);
      if (i >= 300) continue;
      cairo.colour({1, 1, 1, 1});
      // Pango puts the top left corner of the layout at the current point.
      cairo_move_to(cairo.context, r.x + 4, r.y + 10);
      pango_cairo_show_layout(cairo.context, texts[static_cast<std::size_t>(i)]);
    }
    for (const auto& points : roads) {
      cairo.colour({1, 0.7f, 0.6f, 0.7f});
      cairo.path(points);
      cairo.strokeRound(4);
    }
    cairo_surface_flush(cairo.surface);
  }
  for (PangoLayout* layout : texts) g_object_unref(layout);
}
// An image surface is drawn by the processor within the calls themselves, so the same function
// stands beside both the submitted and the finished page.
BENCHMARK(pageCairo)->Name("canvas_page/cairo")->UseRealTime();
BENCHMARK(pageCairo)->Name("canvas_page_drawn/cairo")->UseRealTime();

// A road of 3,000 points, of which the map shows 1,800 m around the rider.
std::vector<Point> longRoad() {
  std::vector<Point> points;
  for (int i = 0; i < 3000; ++i) {
    const float t = static_cast<float>(i) / 3000;
    points.push_back({t * 30000, 900 * std::sin(30 * t) + 60 * std::sin(400 * t)});
  }
  return points;
}
constexpr Rect map{1200, 40, 330, 330};
constexpr float mapScale = 330.0f / 1800;
// Moves the rider to the middle of the map. In frame 0 the rider is at 9,000 m, which scales to
// 1650; the shift of -285 brings that to 1365, the map's centre. Each frame adds 0.15 m, and after
// 1,000 frames it starts over.
Point mapShift(int frame) {
  return {map.x + 165 - mapScale * (9000 + 0.15f * static_cast<float>(frame % 1000)), map.y + 165};
}

// The path is made once in metres, and only its transform changes from frame to frame.
void movingMap(benchmark::State& state) {
  const Path whole = makePath(longRoad(), PathEnd::open);
  Screen& on = screen();
  int frame = 0;
  for (auto _ : state) {
    on.canvas->begin(frameColour);
    on.canvas->pushClip(map, 16);
    const Transform place = Transform::scaled(mapScale, mapShift(++frame));
    // From wide to narrow, so that each stroke leaves the edges of the one beneath it showing.
    on.canvas->stroke(whole, place, 7.5f, {0.1f, 0.1f, 0.1f, 0.9f});
    on.canvas->stroke(whole, place, 4.5f, {1, 0.7f, 0.6f, 1});
    on.canvas->stroke(whole, place, 4, {0.6f, 0.6f, 0.7f, 1});
    on.canvas->popClip();
    (void)on.canvas->end();
    (void)on.commands.submit();
    state.PauseTiming();
    on.device.waitIdle();
    state.ResumeTiming();
  }
}
BENCHMARK(movingMap)->Name("canvas_moving_map/ours")->UseRealTime();

void movingMapCairo(benchmark::State& state) {
  const std::vector<Point> whole = longRoad();
  Cairo cairo;
  int frame = 0;
  for (auto _ : state) {
    // A clip can only be made smaller, so the state is saved here and restored after the strokes
    // to lift it.
    cairo_save(cairo.context);
    cairo_rectangle(cairo.context, map.x, map.y, map.w, map.h);
    cairo_clip(cairo.context);
    const Point shift = mapShift(++frame);
    std::vector<Point> placed;
    // The points are placed anew in each frame, inside the timing. Scaling the context instead
    // would scale the line widths as well.
    for (const Point& point : whole) placed.push_back(point * mapScale + shift);
    for (const double lineWidth : {7.5, 4.5, 4.0}) {
      cairo.colour({1, 0.7f, 0.6f, 0.9f});
      cairo.path(placed);
      cairo.strokeRound(lineWidth);
    }
    cairo_restore(cairo.context);
  }
}
BENCHMARK(movingMapCairo)->Name("canvas_moving_map/cairo")->UseRealTime();

}  // namespace
