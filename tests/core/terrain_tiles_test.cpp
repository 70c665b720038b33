/*
 * Checks how terrain tiles become heights: pixels are decoded, places are sampled between them,
 * and routes without elevation are filled. The tests that need tiles get them from a model whose
 * heights follow from the column, so the expected values can be worked out by hand. It also notes
 * which tiles were asked for. The last test runs a route through import, renaming and filling,
 * with the failures in between.
 */
#include "pv/route/terrain_tiles.h"

#include <map>

#include "pv/base/file.h"
#include "pv/route/road_library.h"
#include "support.h"

namespace {

using pv::double2, pv::TerrainTileKey;

// A model in which each pixel is as high as its column in the world, modulo 1000.
struct Model {
  // A map leaves its elements where they are when others are added, so the pointers handed out
  // stay valid.
  std::map<TerrainTileKey, pv::TerrainTile> tiles;
  std::vector<TerrainTileKey> missing, asked;

  // A null pointer means that the tile could not be read. Tests pass the model with std::ref,
  // otherwise asked would be filled in a copy.
  const pv::TerrainTile* operator()(const TerrainTileKey& key) {
    asked.push_back(key);
    if (std::find(missing.begin(), missing.end(), key) != missing.end()) return nullptr;
    pv::TerrainTile& tile = tiles[key];
    // A tile that is full already ends the loop at once. Column 8 begins at pixel 2048, so its
    // pixel 52 is number 2100 and 100 high.
    for (int i = 0; tile.size() < 65536; ++i) {
      tile.push_back(static_cast<float>((key.column * 256 + i % 256) % 1000));
    }
    return &tile;
  }
};

// The place of a pixel's middle near the equator.
double2 placeOf(double x) {
  // Latitude first, then longitude. The world is 8192 tiles of 256 pixels around, and the half
  // leads to the middle of the pixel.
  return {0.01, (x + 0.5) / (8192 * 256) * 360 - 180};
}

TEST(terrain_tiles, coloursAreHeights) {
  pv::RgbaImage picture{256, 256, std::vector<std::uint8_t>(256 * 256 * 4), false};
  // Red counts 256 m, green 1 m and blue 1/256 m, from -32768 up. So 128, 1, 128 is 32768 + 1 +
  // 0.5 - 32768 = 1.5.
  const std::uint8_t pixels[] = {128, 0, 0, 255, 128, 1, 128, 255, 255, 255, 255, 255};
  std::copy(std::begin(pixels), std::end(pixels), picture.pixels.begin());
  const pv::TerrainTile tile = pv::decodeTerrainTile(picture);
  ASSERT_EQ(tile.size(), 65536u);
  EXPECT_EQ(tile[0], 0);
  EXPECT_EQ(tile[1], 1.5f);
  EXPECT_EQ(tile[2], 32767.99609375f);
  EXPECT_EQ(tile[3], -32768);
  // The pixels do not grow with the size, so a decoder that went by the new size would read past
  // their end.
  picture.width = picture.height = 512;
  EXPECT_TRUE(pv::decodeTerrainTile(picture).empty());
}

TEST(terrain_tiles, aPlaceBetweenPixelsHasTheirMean) {
  Model model;
  const auto heights =
      pv::sampleTerrainHeights({placeOf(2100), placeOf(2100.5), placeOf(2303.5)}, std::ref(model));
  EXPECT_NEAR(heights[0], 100, 1e-3);
  EXPECT_NEAR(heights[1], 100.5, 1e-3);
  // Pixel 2303 is the last of column 8 and 2304 the first of column 9, with 303 and 304 m.
  EXPECT_NEAR(heights[2], 303.5, 1e-3);  // between two tiles
  const auto keys = pv::terrainTileKeys({placeOf(2100), placeOf(2303.5)});
  // Both places need column 8, which is listed once.
  ASSERT_EQ(keys.size(), 2u);
  EXPECT_EQ(keys[0].column, 8);
  EXPECT_EQ(keys[1].column, 9);
}

TEST(terrain_tiles, theEndsOfTheWorldHaveTilesToo) {
  Model model;
  // The square web map ends near 85.0511 degrees, so 89 lies outside it, and a longitude of 180
  // would give column 8192, one too many.
  pv::sampleTerrainHeights({{89, -180}, {-89, 180}, {85.0511, 179.99999}}, std::ref(model));
  for (const TerrainTileKey& key : model.asked) {
    EXPECT_TRUE(key.column >= 0 && key.column < 8192 && key.row >= 0 && key.row < 8192)
        << pv::terrainTileName(key);
  }
}

std::string track(const char* elevation, double fromPixel, double toPixel, int steps = 200) {
  std::string gpx = "<gpx><trk><trkseg>";
  for (int i = 0; i <= steps; ++i) {
    // Six decimals are written below. A pixel is about 0.00017 degrees wide, so the rounding
    // hardly shifts a point.
    const double2 at = placeOf(fromPixel + (toPixel - fromPixel) * i / steps);
    gpx += "<trkpt lat=\"" + std::to_string(at.x) + "\" lon=\"" + std::to_string(at.y) + "\">" + elevation +
           "</trkpt>";
  }
  return gpx + "</trkseg></trk></gpx>";
}

TEST(terrain_tiles, aRoadWithoutHeightsGetsThemAndKeepsItsName) {
  const support::TemporaryHome home;
  const std::string routes = home.file("routes");
  const auto add = [&](const std::string& gpx) {
    EXPECT_TRUE(pv::writeFile(home.file("a.gpx"), gpx));
    return pv::importRouteFile(routes, home.file("a.gpx"), 1000).id;
  };
  const std::string id = add(track("", 2100, 2300));
  // Renamed before the filling, to see that the new name outlasts it.
  ASSERT_TRUE(pv::renameRoute(routes, id, "Equator"));
  EXPECT_EQ(pv::loadRouteSummary(routes, id)["elevation"].asString(), "none");

  Model model;
  // The tile of the track: latitude 0.01 is about 58 pixels north of the equator, in the last row
  // above it.
  model.missing = {{8, 4095}};
  const auto fill = [&](const std::string& road) -> std::string {
    try {
      pv::fillRouteElevation(routes, road, std::ref(model));
      return "";
    } catch (const pv::GpxError& error) {
      return error.what();
    }
  };
  EXPECT_EQ(fill(id), "A terrain tile could not be read (8/4095).");
  // A failed filling leaves the road as it was, so it can be tried again.
  EXPECT_EQ(pv::loadRouteSummary(routes, id)["elevation"].asString(), "none");
  model.missing.clear();
  EXPECT_EQ(fill(id), "");
  const pv::Json summary = pv::loadRouteSummary(routes, id);
  EXPECT_EQ(summary["elevation"].asString(), "terrain");
  EXPECT_EQ(summary["version"].asString(), "r1t");
  EXPECT_EQ(summary["name"].asString(), "Equator");
  EXPECT_EQ(summary["importedAt"].asNumber(), 1000);
  // From pixel 2100 to 2300 the model climbs from 100 to 300 m.
  EXPECT_NEAR(summary["elevationGain"].asNumber().value_or(0), 200, 10);
  EXPECT_NEAR(pv::loadRouteForRide(routes, id)->elevationGain, 200, 10);

  EXPECT_EQ(fill(add(track("<ele>5</ele>", 2100, 2300))), "The file has elevation; nothing to fill.");
  model.asked.clear();
  // Replaces the stored track under the same id. It runs from pixel 100 to 153700, from column 0
  // to column 600.
  ASSERT_TRUE(pv::writeFile(pv::roadGpxPath(routes, id), track("", 100, 100 + 256 * 600, 600)));
  EXPECT_EQ(fill(id), "The route crosses 601 terrain tiles (the limit is 600).");
  // The limit is checked before the first tile is fetched.
  EXPECT_TRUE(model.asked.empty());
  EXPECT_EQ(fill("gpx-0000000000000000"), "The route's file is missing.");

  const std::string deleted = add(track("", 2100, 2250));
  // Deletes the road while its tiles are being fetched. The filling has to notice this before it
  // saves, or a summary without a track would appear.
  const auto meanwhile = [&](const TerrainTileKey& key) {
    (void)pv::deleteRoute(routes, deleted);
    return model(key);
  };
  EXPECT_THROW(pv::fillRouteElevation(routes, deleted, meanwhile), pv::GpxError);
  EXPECT_FALSE(pv::loadRouteSummary(routes, deleted)) << "it is back, without its file";
}

}  // namespace
