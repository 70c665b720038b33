/*
 * Three commands that show drawing and text without a window. The first draws a test scene through
 * the GPU canvas into an offscreen picture, reads the pixels back and writes a PNG. The second
 * lays out a text and prints its measures and the fonts used. The third draws a word into a mask
 * of single bytes and writes that as a grey PNG. GPU steps answer an error text, where empty means
 * success, and the first error ends the command.
 */
#include "platform/canvas.h"

#include <cstdio>
#include <vector>

#include "canvas_scene.h"
#include "offscreen.h"
#include "platform/lettering.h"
#include "platform/text.h"
#include "pv/base/image.h"
#include "shared/command.h"

namespace {

// Answers the exit code, so that a caller can report and return in one statement.
int failed(const std::string& text) {
  std::fprintf(stderr, "%s\n", text.c_str());
  return 1;
}

}  // namespace

int canvasCommand(tools::Arguments& arguments) {
  const std::string out = arguments.option("--out").value_or("out/canvas.png");
  platform::gpu::Device device;
  if (const std::string error = openDevice(arguments, device); !error.empty()) return failed(error);

  // The same scene at the smallest, the usual and a large scale, one below the other.
  constexpr float scales[] = {0.45f, 1, 2};
  // Wide enough for the largest scale, 2, and as high as all three together: 0.45 + 1 + 2 = 3.45.
  // A change to scales must change both factors.
  const int width = static_cast<int>(canvasSceneWidth * 2),
            height = static_cast<int>(canvasSceneHeight * 3.45f);
  Offscreen picture;
  if (const std::string error = picture.make(device, width, height); !error.empty()) return failed(error);

  const auto canvas = platform::createGpuCanvas();
  if (const std::string error = canvas->start(device, picture.commands); !error.empty()) return failed(error);
  if (const std::string error = canvas->bind(picture.target, width, height); !error.empty())
    return failed(error);
  const CanvasScenePictures pictures = makeCanvasScenePictures(*canvas);
  canvas->begin(platform::frameColour);
  platform::Point corner;
  // Each scene starts where the one above it ends, so the corner moves down by the height just
  // drawn.
  for (const float scale : scales) {
    drawCanvasScene(*canvas, pictures, corner, scale);
    corner.y += canvasSceneHeight * scale;
  }
  if (const std::string error = canvas->end(); !error.empty()) return failed(error);

  std::vector<std::uint8_t> rgba;
  if (const std::string error = picture.take(rgba); !error.empty()) return failed(error);
  // Messages of the device are printed even when the drawing succeeded, and do not change the exit
  // code.
  for (const std::string& message : device.takeMessages()) std::fprintf(stderr, "%s\n", message.c_str());
  return pv::writePng(out, width, height, rgba.data()) ? 0 : failed("cannot write " + out);
}

int textCommand(tools::Arguments& arguments) {
  platform::TextStyle style;
  style.size = static_cast<float>(arguments.number("--size", 20));
  style.weight = static_cast<int>(arguments.number("--weight", 400));
  style.maxWidth = static_cast<float>(arguments.number("--width", 0));
  style.spacing = static_cast<float>(arguments.number("--spacing", 0));
  style.wrap = arguments.flag("--wrap");
  const platform::TextLayout layout = platform::layoutText(arguments.next().value_or(""), style);
  std::printf("lines %d  width %.2f  height %.2f  baseline %.2f  %s\n", layout.lines, layout.width,
              layout.height, layout.baseline, layout.cut ? "cut" : "whole");
  // Joins neighbouring glyphs of one font into a run and prints a line for each. The inner loop
  // moves i on by at least one, as the first glyph matches itself. A font that returns later in
  // the text gets a new line.
  for (std::size_t i = 0; i < layout.glyphs.size();) {
    const std::size_t first = i;
    while (i < layout.glyphs.size() && layout.glyphs[i].font == layout.glyphs[first].font) ++i;
    std::printf("  from x %.2f: %zu glyphs of %s\n", layout.glyphs[first].x, i - first,
                platform::fontName(layout.glyphs[first].font).c_str());
  }
  if (const std::string note = platform::fontNote(); !note.empty())
    std::fprintf(stderr, "%s\n", note.c_str());
  return 0;
}

int letteringCommand(tools::Arguments& arguments) {
  const std::string out = arguments.option("--out").value_or("out/lettering.png");
  const std::string face = arguments.option("--face").value_or("Fira Sans Condensed Black");
  const int em = static_cast<int>(arguments.number("--size", 112));
  const std::string word = platform::upperCaseSimple(arguments.next().value_or("COACH"));
  const auto lettering = platform::Lettering::pick(face, 900, em);
  if (!lettering) {
    std::fprintf(stderr, "no face for %s\n", face.c_str());
    return 1;
  }
  // The gap between letters is a whole number: 4 pixels at the usual size of 112, none below 25.
  // Measuring and drawing must use the same gap, or the word would not fit its mask. The height is
  // 140 for 112.
  const int width = lettering->width(word, em / 25), height = em * 5 / 4;
  std::printf("%s: %d pixels wide, capitals %.1f high, in %s\n", word.c_str(), width, lettering->capHeight(),
              lettering->faceName().c_str());
  std::vector<std::uint8_t> mask(static_cast<std::size_t>(width) * static_cast<std::size_t>(height));
  lettering->draw(word, em / 25, 0, em, mask, width);
  std::vector<std::uint8_t> rgba;
  // Each byte of the mask becomes an opaque grey pixel, so the picture is white where the mask is
  // full and black where it is empty.
  for (const std::uint8_t value : mask) rgba.insert(rgba.end(), {value, value, value, 255});
  return pv::writePng(out, width, height, rgba.data()) ? 0 : 1;
}
