#include "platform/text.h"

#include <limits>

#include "support.h"

using platform::layoutText;
using platform::TextEdge;
using platform::TextLayout;

namespace {

// The same widths on every machine.
const bool shippedFonts = (platform::useShippedFontsOnly(), true);

// A digit is 1169 of 2048 units wide in Open Sans, and texts are drawn at 0.95 of their width.
constexpr float digit = 1169.0f / 2048 * 0.95f;

}  // namespace

TEST(text, lines_and_widths) {
  const struct {
    const char* name;
    const char* text;
    platform::TextStyle style;
    int lines;
    bool cut;
    float width;  // -1: only at most the limit
  } rows[] = {
      {"digits are equally wide", "1180", {.size = 20}, 1, false, 4 * 20 * digit},
      {"bold digits too", "11:11", {.size = 10.5f, .weight = 700}, 1, false, -1},
      {"spacing after the last character too",
       "118",
       {.size = 20, .spacing = 3},
       1,
       false,
       3 * (20 * digit + 3)},
      {"trailing blanks count", "11  ", {.size = 20}, 1, false, 20 * (2 * digit + 2 * 532.0f / 2048 * 0.95f)},
      {"one line is cut", "11111111", {.size = 20, .maxWidth = 60}, 1, true, -1},
      {"one line that just fits",
       "1111",
       {.size = 20, .maxWidth = 4 * 20 * digit + 0.1f},
       1,
       false,
       4 * 20 * digit},
      {"wrapped between words", "11 11 11", {.size = 20, .maxWidth = 45, .wrap = true}, 3, false, -1},
      {"a word longer than a line",
       "11111111",
       {.size = 20, .maxWidth = 50, .wrap = true},
       2,
       false,
       40 * digit * 2},
      {"a line break counts", "1\n2", {.size = 20}, 2, false, 20 * digit},
      {"damaged UTF-8", "1\xff", {.size = 20}, 1, false, -1},
      {"a size that is no number", "1", {.size = std::numeric_limits<float>::quiet_NaN()}, 0, false, 0},
  };
  support::forEachRow(rows, [](const auto& row) {
    const TextLayout layout = layoutText(row.text, row.style);
    EXPECT_EQ(layout.lines, row.lines);
    EXPECT_EQ(layout.cut, row.cut);
    if (row.width >= 0) {
      EXPECT_NEAR(layout.width, row.width, 0.1);
    }
    if (row.style.maxWidth > 0) {
      EXPECT_LE(layout.width, row.style.maxWidth);
    }
    if (row.lines > 0) {
      EXPECT_NEAR(layout.height, 1.33f * row.style.size * static_cast<float>(row.lines), 0.01);
      EXPECT_NEAR(layout.baseline, 1.08f * row.style.size, 0.01);
    }
  });
}

// Each caret place of a text is found again where the layout puts it.
TEST(text, hit_test_there_and_back) {
  const struct {
    const char* name;
    const char* text;
    int units;
    int characters;
  } rows[] = {
      {"plain", "Ab1", 3, 3},
      {"an accent of its own", "e\u0301a", 3, 2},
      {"an emoji is two units", "a\U0001F332b", 4, 3},
      {"an Arabic word between Latin ones", "ab \u0645\u0631\u062D\u0628\u0627 cd", 11, 11},
  };
  support::forEachRow(rows, [](const auto& row) {
    const TextLayout layout = layoutText(row.text, {.size = 40});
    ASSERT_EQ(static_cast<int>(layout.units.size()), row.units);
    int characters = 0;
    for (int unit = 0; unit < row.units; ++characters) {
      const float leading = layout.edge(unit, TextEdge::leading),
                  trailing = layout.edge(unit, TextEdge::trailing);
      const platform::TextHit first = layout.hit(leading * 0.75f + trailing * 0.25f, layout.height / 2);
      EXPECT_EQ(first.unit, unit);
      EXPECT_FALSE(first.trailing);
      const platform::TextHit second = layout.hit(leading * 0.25f + trailing * 0.75f, layout.height / 2);
      EXPECT_EQ(second.unit, unit);
      EXPECT_TRUE(second.trailing);
      ASSERT_GT(first.length, 0);
      unit += first.length;
    }
    EXPECT_EQ(characters, row.characters);
  });
  EXPECT_EQ(layoutText("", {}).hit(10, 5).length, 0);
}

TEST(text, shipped_fonts_hold_every_sign_of_the_screens) {
  ASSERT_EQ(platform::fontNote(), "");
  const TextLayout layout = layoutText("°±²·½×é–—’“”•…‰‹›−←↑→↓↗↶↷↺○●▢▴▾▶✓✕⚠", {.size = 20});
  EXPECT_EQ(layout.glyphs.size(), layout.units.size());
  for (const TextLayout::Glyph& glyph : layout.glyphs) EXPECT_NE(glyph.index, 0u) << "at x " << glyph.x;
}
