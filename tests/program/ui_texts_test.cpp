/*
 * Checks when the text cache shares, keeps and drops an entry, and how short texts are joined and
 * counted.
 */
#include "ui/kit/texts.h"
#include "ui_driver.h"

namespace {

using namespace pvw;

TEST(ui_texts, keepTheirLayoutWhileInUse) {
  TextCache cache;
  const TextEntry& first = cache.find("Alpe", {.size = 17}, 1);
  EXPECT_EQ(&cache.find("Alpe", {.size = 17.1f}, 1), &first) << "less than a quarter pixel";
  EXPECT_NE(&cache.find("Alpe", {.size = 17, .weight = 600}, 1), &first);
  EXPECT_NE(&cache.find("Alpe", {.size = 17, .maxWidth = 20}, 1), &first);
  EXPECT_NE(&cache.find("Alpe", {.size = 17, .spacing = 1}, 1), &first);
  EXPECT_EQ(cache.find("", {}, 1).width, 0);
  // Four kinds of "Alpe" and 897 numbers make 901; the empty text takes no entry.
  for (int i = 0; i < 897; ++i) cache.find(std::to_string(i), {}, 1);
  EXPECT_EQ(cache.size(), 901u);
  cache.trim(241);
  EXPECT_EQ(cache.size(), 901u);
  cache.find("Alpe", {.size = 17}, 242);
  // What was last found at 1 outlives trimming at 241 but not at 242. "Alpe" was found again, so
  // its reference still holds.
  cache.trim(242);
  EXPECT_EQ(cache.size(), 1u);
  EXPECT_EQ(first.text, "Alpe");
}

TEST(ui_texts, joinAndCount) {
  EXPECT_EQ(joinDots({"12 km", "", "340 m"}), "12 km · 340 m");
  EXPECT_EQ(plural(1, "ride"), "1 ride");
  EXPECT_EQ(plural(1200, "ride"), "1,200 rides");
  EXPECT_EQ(plural(0, "entry", "entries"), "0 entries");
}

}  // namespace
