/*
 * Builds a small stage from a package with one art entry and looks at which picture the ground
 * gets. A map whose sizes agree with its bytes wins; without a map the photograph named in the
 * options has its turn, and with neither the mode is 0.
 */
#include "small_package.h"
#include "support.h"

namespace {

// mode 1 is a ground map, mode 2 a photograph over the far forest.
TEST(ground_art, aMapMustBeWholeAndBeatsThePhotograph) {
  const support::TemporaryHome home;
  const support::SmallContent content(home.path());
  struct Row {
    const char* name;
    const char* entry;
    std::size_t bytes;
    const char* farForest;
    int mode;
    pv::float4 art;  // where the map lies, or the first row of a photograph
  };
  // A map takes four bytes a cell, 4 x 4 x 4 = 64. Its last two numbers are one over its extent: 4
  // cells of 8 give 1/32, and a cell size of 0 counts as 16 and gives 1/64. The wrapping row
  // multiplies to 2 to the power of 64, which is 0 in 64 bits.
  const Row rows[] = {
      {"whole", R"({"W": 4, "H": 4, "cell": 8, "x0": 5})", 64, "cover", 1, {5, 0, 1 / 32.0f, 1 / 32.0f}},
      {"a byte short", R"({"W": 4, "H": 4})", 63, "", 0, {}},
      {"too small", R"({"W": 3, "H": 4})", 64, "", 0, {}},
      {"no size for a cell", R"({"W": 4, "H": 4, "cell": 0})", 64, "", 1, {0, 0, 1 / 64.0f, 1 / 64.0f}},
      {"its size wraps", R"({"W": 2147483648, "H": 2147483648})", 64, "", 0, {}},
      {"no map, a cover", "{}", 1, "cover", 2, {2, 1, 1 / 96.0f, 0}},
      {"no map, a web", "{}", 1, "web", 2, {2, 0, 1 / 96.0f, 0}},
      {"no such photograph", "{}", 1, "Cover", 0, {}},
  };
  support::forEachRow(rows, [&](const Row& row) {
    tools::PackWriter writer;
    writer.add("art/ground", std::vector<std::uint8_t>(row.bytes), {.entry = pv::Json::parse(row.entry)});
    pv::StageBuildOptions options;
    options.farForest = row.farForest;
    const auto stage = content.build(
        writer.open(), R"({"art": {}, "experience": {"forest": {"canopy": {"tileM": 0}}}})", options);
    EXPECT_EQ(stage->groundArt.mode, row.mode);
    EXPECT_EQ(row.mode == 2 ? stage->groundArt.rows.artP : stage->groundArt.art, row.art);
  });
}

}  // namespace
