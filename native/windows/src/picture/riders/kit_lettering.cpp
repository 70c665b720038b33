#include "picture/riders/kit_lettering.h"

#include <algorithm>
#include <cmath>
#include <span>

#include "platform/lettering.h"

namespace pvw {

using pv::apparel::TextAtlas;

bool rasteriseLettering(const std::vector<std::string>& lines, TextAtlas& atlas) {
  constexpr int largest = 112, widest = TextAtlas::width - 24, refits = 2;
  atlas = {};
  atlas.pixels.resize(std::size_t{TextAtlas::width} * TextAtlas::height);
  const std::size_t count = std::min(lines.size(), atlas.capHeight.size());
  for (std::size_t i = 0; i < count; ++i) {
    const std::string text = platform::upperCaseSimple(lines[i]);
    int size = largest, spacing = 0, width = 0;
    std::unique_ptr<platform::Lettering> face;
    for (int refit = 0; refit <= refits; ++refit) {
      face = platform::Lettering::pick("Fira Sans Condensed Black", 900, size);
      if (!face) return false;
      spacing = static_cast<int>(std::lround(static_cast<float>(size) * 0.04f));
      width = face->width(text, spacing);
      if (width <= widest || refit == refits) break;
      size = std::max(8, size * widest / width);
    }
    const float cap = face->capHeight();
    const auto line = std::span(atlas.pixels)
                          .subspan(i * TextAtlas::width * TextAtlas::lineHeight,
                                   std::size_t{TextAtlas::width} * TextAtlas::lineHeight);
    const auto baseline = static_cast<int>(std::lround((cap + TextAtlas::lineHeight) / 2));
    face->draw(text, spacing, (TextAtlas::width - width) / 2, baseline, line, TextAtlas::width);
    atlas.capHeight[i] = cap;
    atlas.textWidth[i] = static_cast<float>(width);
    atlas.count = static_cast<int>(i) + 1;
  }
  return true;
}

}  // namespace pvw
