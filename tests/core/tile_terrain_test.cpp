/*
 * Drives a tile's terrain the way an editor does: a stroke is begun, dabs are applied, and it is
 * ended or cancelled, after which undo, redo and the rebuilding of chunks are checked. Other tests
 * cover the generated ground, picking, chunk meshes, woods and the preview. Grid points lie 4 m
 * apart, so 2500 steps make the 10000 m of a side. In the view, the tile's y runs along negative
 * z.
 */
#include "pv/tiles/tile_terrain.h"

#include <cmath>

#include "pv/tiles/land_noise.h"
#include "pv/tiles/tile_mesh.h"
#include "pv/tiles/tile_preview.h"
#include "support.h"

namespace {

using namespace pv::tile;

Heights flatLand(float height = 300) {
  return Heights(std::size_t{gridSize} * gridSize, height);
}
float heightAt(const TileTerrain& terrain, double x, double y) {
  return static_cast<float>(sampleHeight(terrain.heights(), x, y));
}
// One frame of a brush at full strength. Tests copy it and change single fields.
constexpr Dab raise = {
    .brush = Brush::raise, .x = 5000, .y = 5000, .radius = 200, .strength = 1, .seconds = 1.0 / 60};

TEST(tile_terrain, theStartingGroundIsTheSameOnEveryMachine) {
  // These numbers are fixed results. If the noise changes, the starting ground of a given seed
  // changes with it.
  EXPECT_NEAR(valueNoise(0, 0, 1, 1), 0.0513085, 1e-7);
  EXPECT_NEAR(valueNoise(0.5, 0.5, 1, 1), 0.3665459, 1e-7);
  EXPECT_NEAR(hash01(1, 2, 77), 0.1813651, 1e-7);
  EXPECT_NEAR(startHeight("hills", 0, 0, 1), 393.4535, 1e-4);
  EXPECT_NEAR(startHeight("valley", 0, 0, 1), 759.3299, 1e-4);
  EXPECT_NEAR(startHeight("valley", 5000, 0, 1), 252.6681, 1e-4);
  // Names are compared with their case: "Hills" isn't known and gives level ground at 300.
  EXPECT_EQ(startHeight("Hills", 9, 9, 1), 300);
}

TEST(tile_terrain, brushesShapeTheLandAsFarAsTheyReach) {
  TileTerrain terrain(flatLand(), "temperate");
  terrain.beginStroke(5000, 5000);
  terrain.applyStroke(raise);
  // The brush raises by 70 m a second at its centre, so a dab of 1/60 s adds 70 / 60. Halfway out
  // it adds half of that, and at the radius nothing.
  EXPECT_NEAR(heightAt(terrain, 5000, 5000), 300 + 70 / 60.0, 1e-3);
  EXPECT_NEAR(heightAt(terrain, 5100, 5000), 300 + 35 / 60.0, 1e-3);
  EXPECT_EQ(heightAt(terrain, 5200, 5000), 300);
  // The stroke begun at 300 m is still open, so flatten aims at 300. Both brushes must lower the
  // raised top without going below the land around it.
  for (const Brush brush : {Brush::smooth, Brush::flatten}) {  // flatten: to the height of the first point
    const float before = heightAt(terrain, 5000, 5000);
    Dab dab = raise;
    dab.brush = brush;
    terrain.applyStroke(dab);
    EXPECT_LT(heightAt(terrain, 5000, 5000), before);
    EXPECT_GE(heightAt(terrain, 5000, 5000), 300);
  }
  Dab endless = raise;
  // A huge time shows that heights stop at 2500 and 0, whatever a single dab asks for.
  endless.seconds = 1e6;
  terrain.applyStroke(endless);
  EXPECT_EQ(heightAt(terrain, 5000, 5000), 2500);
  endless.brush = Brush::lower;
  terrain.applyStroke(endless);
  EXPECT_EQ(heightAt(terrain, 5000, 5000), 0);
}

TEST(tile_terrain, aStrokeIsUndoneRedoneAndCancelledWhole) {
  TileTerrain terrain(flatLand(), "temperate");
  // Leaves the stroke open, so that the caller can end or cancel it. Thirty dabs of 1/60 s make
  // half a second.
  const auto stroke = [&](double x) {
    terrain.beginStroke(x, 5000);
    Dab dab = raise;
    dab.x = x;
    for (int i = 0; i < 30; ++i) terrain.applyStroke(dab);
  };
  stroke(5000);
  const float raised = heightAt(terrain, 5000, 5000);
  ASSERT_TRUE(terrain.endStroke());
  terrain.undoEdit();
  EXPECT_EQ(heightAt(terrain, 5000, 5000), 300);

  stroke(5050);
  terrain.cancelStroke();  // loses neither the land nor what can be redone
  EXPECT_EQ(heightAt(terrain, 5050, 5000), 300);
  terrain.beginStroke(5000, 5000);
  // A stroke without a dab is no step, and it leaves the redo step in place for the next line.
  EXPECT_FALSE(terrain.endStroke());
  terrain.redoEdit();
  // Redone heights may differ from the drawn ones by about half a tenth.
  EXPECT_NEAR(heightAt(terrain, 5000, 5000), raised, 0.051);

  terrain.undoEdit();
  stroke(2000);
  ASSERT_TRUE(terrain.endStroke());
  // Only a stroke that has really ended drops what could be redone; the cancelled and empty ones
  // above did not.
  EXPECT_EQ(terrain.redoSteps(), 0u);

  terrain.beginStroke(9000, 300);  // level land that is flattened stays as it is: no step
  terrain.applyStroke(
      {.brush = Brush::flatten, .x = 9000, .y = 300, .radius = 100, .strength = 1, .seconds = 1});
  EXPECT_FALSE(terrain.endStroke());
}

TEST(tile_terrain, theHistoryForgetsItsOldestStepsFirst) {
  TileTerrain terrain(flatLand(), "temperate");
  Dab all = raise;  // 400 chunks a step, ten steps fit
  // The farthest corner is about 7071 m from the centre, so each stroke changes the whole tile.
  all.radius = 9000;
  for (int i = 0; i < 12; ++i) {
    terrain.beginStroke(0, 0);
    terrain.applyStroke(all);
    ASSERT_TRUE(terrain.endStroke());
  }
  EXPECT_EQ(terrain.undoSteps(), 10u);
}

TEST(tile_terrain, raysMeetTheDrawnGround) {
  Heights heights = flatLand(250);
  // A plateau of 300 m over land of 250 m, from 4000 m to 5996 m in both directions, with the
  // tile's centre on it.
  for (int row = 1000; row < 1500; ++row) std::fill_n(&heights[gridIndex(1000, row)], 500, 300.0f);
  const TileTerrain terrain(std::move(heights), "temperate");
  // The view doubles what rises above the lowest ground: 250 + 2 * (300 - 250) = 350. Outside the
  // tile the lowest height is returned.
  EXPECT_EQ(terrain.viewHeight(5000, -5000), 350);  // twice as high over the lowest ground
  EXPECT_EQ(terrain.viewHeight(20000, -20000), 250);
  const auto hit = terrain.pick({5000, 3000, -5000}, {0, -1, 0});
  ASSERT_TRUE(hit);
  EXPECT_NEAR(hit->y, 350, 0.1);
  // Rays that point at the sky, or start outside and lead away, have to give no hit.
  EXPECT_FALSE(terrain.pick({5000, 3000, -5000}, {0, 1, 0}));
  EXPECT_FALSE(terrain.pick({-9000, 300, -5000}, {-1, 0, 0}));
}

TEST(tile_terrain, whatChangedIsDrawnAgainAndNothingElse) {
  // A chunk spans 125 grid steps and shares its border columns with its neighbours, so a change at
  // column 125 concerns chunks 0 and 1.
  EXPECT_EQ(chunksInRange({124, 125, 0, 0}), (std::vector<int>{0, 1}));
  EXPECT_EQ(chunksInRange({0, 2500, 0, 2500}).size(), 400u);
  TileTerrain terrain(flatLand(), "temperate");
  const pv::float3 eye = {5000, 900, -5000};
  const auto clock = [] { return 0.0; };  // time stands still: all at once
  // Returns how many chunks were built. With a clock that stands still the time allowed can't run
  // out, so one call does all the work.
  const auto rebuild = [&] { return rebuildChunks(terrain, eye, {clock}, [](int, const MeshData&) {}); };
  EXPECT_EQ(rebuild(), 400);
  EXPECT_EQ(rebuild(), 0);
  // With 20 chunks in a row, 210 is row 10, column 10, right at the eye, and gets the finer step.
  // Chunk 0 lies in a far corner and gets 8.
  EXPECT_EQ(terrain.builtStep(210), 2);
  EXPECT_EQ(terrain.builtStep(0), 8);
  terrain.beginStroke(5250, 5250);
  terrain.interactive = true;
  // The dab lies in the middle of chunk 210, which spans 5000 m to 5500 m, and its radius of 100
  // stays inside, so one chunk is enough.
  terrain.applyStroke({.x = 5250, .y = 5250, .radius = 100, .strength = 1, .seconds = 1});
  EXPECT_EQ(rebuild(), 1);
  // While the tile is being worked on, a changed chunk is built at a coarser step; without that
  // flag it is due once more.
  EXPECT_EQ(terrain.builtStep(210), 4);
  terrain.interactive = false;
  EXPECT_EQ(rebuild(), 1);  // back to its full detail
}

TEST(tile_terrain, piecesMeetWithoutGaps) {
  const TileTerrain terrain(startHeights("hills", 1), "alpine");
  const MeshData fine = chunkMesh(terrain, 0, 2), coarse = chunkMesh(terrain, 1, 8);
  // 125 steps taken 8 at a time need 17 points with the last column included. Each of the four
  // sides adds a skirt of 17 pairs. At step 2 it is 64 points.
  ASSERT_EQ(coarse.vertexCount(), 17u * 17 + 4 * 17 * 2);
  EXPECT_EQ(fine.positions[63].x, 500);  // the last column of one is the first of the next
  EXPECT_TRUE(fine.positions[63] == coarse.positions[0]);
  // The first skirt of chunk 0 is the tile's outer wall and reaches its foot; its second one hangs 40 m.
  const std::size_t wall = 64 * 64, skirt = wall + 64 * 2;
  // Skirt vertices come in pairs, the upper one first, so wall + 1 is the foot of the first pair.
  EXPECT_NEAR(fine.positions[wall + 1].y, terrain.floorHeight(), 0.01);
  EXPECT_NEAR(fine.positions[skirt].y - fine.positions[skirt + 1].y, 40, 0.01);
}

// From afar a sparse wood looked as a thick one.
TEST(tile_terrain, aWoodIsAsThickAsItWasPainted) {
  const TileTerrain terrain(flatLand(), "temperate");
  const auto trees = [&](double density) {
    // A single painted spot with a radius of 4000 m, no automatic woods and no road, so density
    // alone decides the number of trees.
    const TreeStroke stroke = {"paint", "conifer", density, 4000, {{5000, 5000}}};
    return modelTrees(terrain, buildCover(terrain.heights(), terrain.preset(), {false, {stroke}},
                                          roadDistanceGrid({})))
        .size();
  };
  // Four times the density must give more than twice the trees. A count that depended little on
  // density would fail.
  EXPECT_GT(trees(0.8), 2 * trees(0.2));
}

TEST(tile_terrain, thePreviewShowsTheLandAndItsRoad) {
  TileDoc doc = newTileDoc("a", "", "temperate", "flat", 0);
  EXPECT_EQ(renderPreview(doc, nullptr, 0, 405).width, 0);
  const pv::RgbaImage synthesised = renderPreview(doc, nullptr, 720, 405);
  const Heights heights = flatLand();
  // Without heights the preview makes the ground itself and leaves out the automatic woods, so the
  // pictures differ until those are switched off.
  EXPECT_NE(synthesised.pixels, renderPreview(doc, &heights, 720, 405).pixels);  // it has its woods
  doc.trees.automatic = false;
  EXPECT_EQ(synthesised.pixels, renderPreview(doc, &heights, 720, 405).pixels);
  doc.road.points = {{2000, 5000}, {8000, 5000}};
  const pv::RgbaImage withRoad = renderPreview(doc, &heights, 720, 405);
  int changed = 0;
  for (std::size_t i = 0; i < withRoad.pixels.size(); i += 4) {
    // Steps over whole pixels and compares red alone. The margin of 10 counts only pixels that
    // have become clearly brighter.
    changed += withRoad.pixels[i] > synthesised.pixels[i] + 10;
  }
  EXPECT_GT(changed, 30);
}

}  // namespace
