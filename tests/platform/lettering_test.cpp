/*
 * Draws words into plain byte masks and compares the pixels with the sizes that Lettering reports.
 * Further tests check what happens when a face lacks a letter or is itself missing, and how
 * capitals are formed.
 */
#include "platform/lettering.h"

#include <algorithm>
#include <vector>

#include "support.h"

using platform::Lettering;

TEST(lettering, a_word_has_the_height_and_width_that_it_reports) {
  const auto lettering = Lettering::pick("Fira Sans Condensed Black", 900, 112);
  ASSERT_TRUE(lettering);
  EXPECT_EQ(lettering->faceName(), "Fira Sans Condensed Black");
  constexpr int width = 512, height = 128, left = 20, baseline = 100;
  std::vector<std::uint8_t> mask(width * height);
  lettering->draw("H", 0, left, baseline, mask, width);
  // The box starts inside out, so the first covered pixel sets it. Bottom and right lie one past
  // the last pixel, so bottom - top is the height and bottom equals the baseline for a letter that
  // stands on it.
  int top = height, bottom = 0, right = 0;
  for (int i = 0; i < width * height; ++i) {
    if (mask[static_cast<std::size_t>(i)] < 128) continue;
    top = std::min(top, i / width);
    bottom = std::max(bottom, i / width + 1);
    right = std::max(right, i % width + 1);
  }
  EXPECT_EQ(bottom, baseline);
  EXPECT_NEAR(static_cast<float>(bottom - top), lettering->capHeight(), 1);
  EXPECT_LE(right, left + lettering->width("H", 0));
  EXPECT_GT(right, left + lettering->width("H", 0) * 3 / 4);
  // The spacing follows each letter, the last one too: "HH" with 5 is two widths plus 10.
  EXPECT_EQ(lettering->width("HH", 5), 2 * (lettering->width("H", 0) + 5));

  // The baseline is at 168, 40 rows below the mask, and the left edge is 20 columns before its
  // right end.
  lettering->draw("H", 0, width - 20, height + 40, mask,
                  width);  // cut at the edges: nothing beyond is written
  lettering->draw("H", 0, -30, 20, mask, width);
}

TEST(lettering, other_scripts_come_from_the_other_files_of_the_face) {
  const auto lettering = Lettering::pick("Fira Sans Condensed Black", 900, 64);
  ASSERT_TRUE(lettering);
  std::vector<std::uint8_t> cyrillic(64 * 64), missing(64 * 64);
  lettering->draw("Ж", 0, 0, 56, cyrillic, 64);
  // U+E000 is a private code point. Had the Cyrillic letter no shape, both masks would show the
  // same placeholder.
  lettering->draw("\uE000", 0, 0, 56, missing, 64);
  EXPECT_NE(cyrillic, missing);
}

TEST(lettering, what_the_face_lacks_comes_from_another_one) {
  const auto lettering = Lettering::pick("Fira Sans Condensed Black", 900, 64);
  ASSERT_TRUE(lettering);
  std::vector<std::uint8_t> accent(64 * 64);
  lettering->draw("\u0301", 0, 32, 56, accent, 64);
  EXPECT_GT(*std::ranges::max_element(accent), 200);
}

TEST(lettering, a_missing_face_has_a_stand_in_of_its_kind) {
  const auto narrow = Lettering::pick("Bahnschrift Condensed", 700, 100),
             plain = Lettering::pick("Arial", 700, 100);
  ASSERT_TRUE(narrow && plain);
  EXPECT_LT(narrow->width("COACH", 0), plain->width("COACH", 0));
}

TEST(lettering, capitals_are_mapped_one_to_one) {
  // "ß" stays, since its usual capital form "SS" would be two letters for one.
  EXPECT_EQ(platform::upperCaseSimple("straße ñ жук i"), "STRAßE Ñ ЖУК I");
}
