#include "platform/canvas.h"

#include <cstdio>
#include <vector>

#include "platform/lettering.h"
#include "platform/text.h"
#include "pv/base/image.h"
#include "shared/command.h"

int textCommand(tools::Arguments& arguments) {
  platform::TextStyle style;
  style.size = static_cast<float>(arguments.number("--size", 20));
  style.weight = static_cast<int>(arguments.number("--weight", 400));
  style.maxWidth = static_cast<float>(arguments.number("--width", 0));
  style.spacing = static_cast<float>(arguments.number("--spacing", 0));
  style.wrap = arguments.flag("--wrap");
  const platform::TextLayout layout = platform::layoutText(arguments.next().value_or(""), style);
  std::printf("lines %d  width %.2f  height %.2f  baseline %.2f  %s\n", layout.lines, layout.width, layout.height,
              layout.baseline, layout.cut ? "cut" : "whole");
  for (std::size_t i = 0; i < layout.glyphs.size();) {
    const std::size_t first = i;
    while (i < layout.glyphs.size() && layout.glyphs[i].font == layout.glyphs[first].font) ++i;
    std::printf("  from x %.2f: %zu glyphs of %s\n", layout.glyphs[first].x, i - first,
                platform::fontName(layout.glyphs[first].font).c_str());
  }
  if (const std::string note = platform::fontNote(); !note.empty()) std::fprintf(stderr, "%s\n", note.c_str());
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
  const int width = lettering->width(word, em / 25), height = em * 5 / 4;
  std::printf("%s: %d pixels wide, capitals %.1f high, in %s\n", word.c_str(), width, lettering->capHeight(),
              lettering->faceName().c_str());
  std::vector<std::uint8_t> mask(static_cast<std::size_t>(width) * static_cast<std::size_t>(height));
  lettering->draw(word, em / 25, 0, em, mask, width);
  std::vector<std::uint8_t> rgba;
  for (const std::uint8_t value : mask) rgba.insert(rgba.end(), {value, value, value, 255});
  return pv::writePng(out, width, height, rgba.data()) ? 0 : 1;
}
