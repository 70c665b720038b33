#include "pv/tiles/land_cover.h"

#include "pv/tiles/land_noise.h"
#include "support.h"

namespace {

using namespace pv::tile;

RoadDistance noRoad() {
  return roadDistanceGrid({});
}
std::uint8_t classAt(const Cover& cover, int column, int row) {
  return cover[2 * coverIndex(column, row)];
}

TEST(land_cover, heightAndSlopeDecideWhatGrows) {
  const struct {
    const char *name, *land;
    CellPlace place;
    std::vector<std::uint8_t> allowed;
  } rows[] = {{"rock above its line", "temperate", {.height = 2301}, {60}},
              {"rock on a cliff", "temperate", {.height = 400, .slope = 43}, {60}},
              {"grass over the trees", "alpine", {.height = 1600}, {30}},
              {"nothing on the road", "temperate", {.height = 400, .roadDistance = 8}, {30}},
              {"sand beside a desert road", "desert", {.height = 400, .roadDistance = 8}, {60}},
              {"no forest in the desert", "desert", {.height = 400}, {20, 40, 60}}};
  support::forEachRow(rows, [](const auto& row) {
    for (int i = 0; i < 50; ++i) {
      CellPlace place = row.place;
      place.x = i * 190;
      const CellCover cell = classifyCell(findLandPreset(row.land), place, 7);
      EXPECT_NE(std::find(row.allowed.begin(), row.allowed.end(), cell.landClass), row.allowed.end());
    }
  });
}

TEST(land_cover, aForestGrowsThinnerTowardsItsEnd) {
  const LandPreset& preset = findLandPreset("temperate");
  int wooded = 0;
  for (int i = 0; i < 400; ++i) {
    const CellCover cell = classifyCell(preset, {.x = i * 25.0, .height = 1650}, 7);
    if (!isWooded(cell.landClass)) continue;
    wooded++;
    EXPECT_LE(cell.density, 50 / 150.0);
  }
  EXPECT_GT(wooded, 100);
}

TEST(land_cover, strokesPaintAllButTheRoadside) {
  const Heights heights(std::size_t{gridSize} * gridSize, 300.0f);
  const LandPreset& land = findLandPreset("temperate");
  const RoadDistance road = roadDistanceGrid({{1600, 1600}});
  const TreeStroke stroke = {"paint", "conifer", 1.5, 100, {{1600, 1600}}};
  Cover cover = buildCover(heights, land, {false, {stroke}}, road);
  EXPECT_EQ(classAt(cover, 101, 100), land_class::forest);
  EXPECT_EQ(cover[2 * coverIndex(101, 100) + 1], 255);
  EXPECT_EQ(classAt(cover, 100, 100), land_class::grass);
  EXPECT_EQ(classAt(cover, 107, 100), land_class::grass);
  EXPECT_GT(treeShare(cover), 0);

  const MapBox painted = applyTreeStroke(cover, {"erase", "", 1, 100, {{1600, 1600}}}, 0, land, noRoad());
  EXPECT_EQ(painted.minX, 1500);
  EXPECT_EQ(painted.maxY, 1700);
  EXPECT_EQ(treeShare(cover), 0);
  EXPECT_TRUE(applyTreeStroke(cover, {"paint", "", 1, 100, {{-200, 0}}}, 0, land, noRoad()).empty());
}

}  // namespace
