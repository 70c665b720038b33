/*
 * Reads heights at given places from square tiles of a Web Mercator terrain model. terrainTileKeys
 * names the tiles that a list of places needs, and sampleTerrainHeights then reads them through
 * the caller's fetcher. Both find their pixels with pixelsAround, so the tiles named for a list
 * are the ones its sampling asks for.
 */
#include "pv/route/terrain_tiles.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <set>

#include "pv/base/number.h"
#include "pv/route/gpx_import.h"

namespace pv {
namespace {

constexpr std::int32_t worldPixels = terrainTileSize << terrainZoom;

// The four pixels around a place, and how far it lies between them.
struct PixelSquare {
  std::int32_t x0 = 0, x1 = 0, y0 = 0, y1 = 0;
  float fx = 0, fy = 0;
};

// x of the place is the latitude and y the longitude, both in degrees.
PixelSquare pixelsAround(double2 place) {
  constexpr double poleward = 85.0511;  // where the model ends
  const double latitude = std::clamp(place.x, -poleward, poleward) * std::numbers::pi / 180;
  // A pixel's height applies to its centre, hence the half: 10.5 pixels from the edge is exactly
  // pixel 10 with a fraction of 0.
  const double px = (place.y + 180) / 360 * worldPixels - 0.5;
  const double north = std::log(std::tan(latitude) + 1 / std::cos(latitude)) / std::numbers::pi;
  const double py = (1 - north) * 0.5 * worldPixels - 0.5;
  const double x = std::floor(px), y = std::floor(py);
  // At the edge of the model the last pixel counts twice: there is no tile beyond it.
  const auto held = [](double pixel) { return std::clamp(toInt32(pixel), 0, worldPixels - 1); };
  return {held(x), held(x + 1), held(y), held(y + 1), static_cast<float>(px - x), static_cast<float>(py - y)};
}

TerrainTileKey keyOf(std::int32_t x, std::int32_t y) {
  return {x / terrainTileSize, y / terrainTileSize};
}

float heightAt(const TerrainTileFetcher& tileAt, std::int32_t x, std::int32_t y) {
  const TerrainTileKey key = keyOf(x, y);
  const TerrainTile* tile = tileAt(key);
  // The row inside the tile times the tile's width, plus the column inside the tile.
  const auto index = static_cast<std::size_t>(y % terrainTileSize * terrainTileSize + x % terrainTileSize);
  // The size check also catches the empty tile that decodeTerrainTile returns for a picture of the
  // wrong size.
  if (!tile || index >= tile->size()) {
    throw GpxError("A terrain tile is missing (" + terrainTileName(key) + ").");
  }
  return (*tile)[index];
}

}  // namespace

std::string terrainTileName(const TerrainTileKey& key) {
  return std::to_string(key.column) + "/" + std::to_string(key.row);
}

TerrainTile decodeTerrainTile(const RgbaImage& picture) {
  if (picture.width != terrainTileSize || picture.height != terrainTileSize) return {};
  TerrainTile heights(std::size_t{terrainTileSize} * terrainTileSize);
  for (std::size_t i = 0; i < heights.size(); ++i) {
    const std::uint8_t* pixel = &picture.pixels[4 * i];
    // Red counts 256 metres a step, green 1 and blue 1/256, from a base of -32768: the pixel 128,
    // 10, 128 is 32768 + 10 + 0.5 - 32768 = 10.5.
    heights[i] = static_cast<float>(pixel[0]) * 256 + static_cast<float>(pixel[1]) +
                 static_cast<float>(pixel[2]) / 256 - 32768;
  }
  return heights;
}

std::vector<TerrainTileKey> terrainTileKeys(const std::vector<double2>& places) {
  std::set<TerrainTileKey> keys;
  for (const double2& place : places) {
    const PixelSquare at = pixelsAround(place);
    // A place deep inside a tile yields one key four times, which the set merges; near a corner
    // the four pixels can lie in four tiles.
    for (const std::int32_t x : {at.x0, at.x1}) {
      for (const std::int32_t y : {at.y0, at.y1}) keys.insert(keyOf(x, y));
    }
  }
  return {keys.begin(), keys.end()};
}

std::vector<double> sampleTerrainHeights(const std::vector<double2>& places,
                                         const TerrainTileFetcher& tileAt) {
  std::vector<double> heights;
  heights.reserve(places.size());
  for (const double2& place : places) {
    const PixelSquare at = pixelsAround(place);
    // Blends along x in the upper and the lower pixel row, then between the rows. Pixel rows count
    // southwards, so y0 is the northern one.
    const float north = mix(heightAt(tileAt, at.x0, at.y0), heightAt(tileAt, at.x1, at.y0), at.fx);
    const float south = mix(heightAt(tileAt, at.x0, at.y1), heightAt(tileAt, at.x1, at.y1), at.fx);
    heights.push_back(mix(north, south, at.fy));
  }
  return heights;
}

}  // namespace pv
