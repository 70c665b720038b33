/*
 * Checks how water colours come from a style name, a tint and JSON members, and how they are
 * packed into rows for the shader.
 */
#include "pv/stage/water_palette.h"

#include <cmath>

#include "support.h"

namespace {

using pv::double3;

TEST(water_palette, aTintColoursAStyle) {
  struct Row {
    const char* name;
    const char* style;
    double3 tint, shallow, deep;
  };
  // One component that is no number discards the whole tint, and the style keeps its own colours;
  // the last row knows clear by these. A valid tint becomes the deep colour itself, with -0.3
  // raised to 0.
  const Row rows[] = {
      {"brightened and held", "river", {0.5, 0.5, 0.5}, {0.58, 0.605, 0.585}, {0.5, 0.5, 0.5}},
      {"no number", "clear", {0.2, NAN, 0.1}, {0.3, 0.42, 0.3}, {0.01, 0.085, 0.11}},
      {"below 0", "clear", {-0.3, 0.5, 0.5}, {0.15, 0.71, 0.65}, {0, 0.5, 0.5}},
      {"an unknown style is clear", "Glacial", {NAN, 0, 0}, {0.3, 0.42, 0.3}, {0.01, 0.085, 0.11}},
  };
  support::forEachRow(rows, [](const Row& row) {
    const auto palette = pv::water::paletteForStyle(row.style, row.tint);
    const double3 pairs[][2] = {{palette.shallow, row.shallow}, {palette.deep, row.deep}};
    for (const auto& [value, wanted] : pairs) {
      EXPECT_NEAR(value.x, wanted.x, 1e-9);
      EXPECT_NEAR(value.y, wanted.y, 1e-9);
      EXPECT_NEAR(value.z, wanted.z, 1e-9);
    }
  });
}

TEST(water_palette, membersReplaceTheStylesValues) {
  const auto palette = pv::water::readPalette(
      pv::Json::parse(
          R"({"style": 7, "shallow": [0.1, "x", 0.3], "deep": [0.1, 0.2, 0.3, 0.9], "extinction": -2, "bed": true})"),
      "tannic");
  // Style 7 is not a string, so the style passed beside the JSON is used.
  EXPECT_EQ(palette.style, "tannic");
  const auto rows = pv::water::paletteUniforms(palette);
  // The "x" rejects all of shallow, so the three values of the style stay. Of deep the first three
  // numbers are taken and the fourth is ignored.
  EXPECT_EQ(rows[0], (pv::float4{0.22f, 0.12f, 0.045f, 1}));
  EXPECT_EQ(rows[1], (pv::float4{0.1f, 0.2f, 0.3f, 1}));
  EXPECT_EQ(rows[2], (pv::float4{0.85f, 0.82f, 0.74f, 0.07f}));
  EXPECT_EQ(rows[3], (pv::float4{0.4f, 0.05f, 0, 0}));
}

}  // namespace
