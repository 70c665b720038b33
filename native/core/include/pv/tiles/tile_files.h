#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "pv/tiles/tile_doc.h"

// The rider's tiles on this PC: for each "ID.tile.json" and "ID.heights.bin" in one folder. Files are
// replaced whole, so any thread may read. now: seconds since 1970.
namespace pv::tile {

// Ids also come from the studio's service: only a plain one becomes part of a path.
bool isPlainId(std::string_view id);
std::string docPath(const std::string& folder, const std::string& id);
std::string heightsPath(const std::string& folder, const std::string& id);

// The name in small letters and four characters that the seed chooses: "hill-country-x7k2".
std::string newTileId(std::string_view name, std::uint64_t seed);

std::vector<TileDoc> listTiles(const std::string& folder, double now);  // newest first
void sortTiles(std::vector<TileDoc>& tiles);                            // as that list is
std::optional<TileDoc> loadTileDoc(const std::string& folder, const std::string& id, double now);

struct LoadedTile {
  TileDoc doc;
  Heights heights;
};
// None also when only the heights are missing or damaged.
std::optional<LoadedTile> loadTile(const std::string& folder, const std::string& id, double now);

// Without heights their file stays as it is.
[[nodiscard]] bool saveTile(const std::string& folder, const TileDoc& doc, const Heights* heights);
void deleteTile(const std::string& folder, const std::string& id);

}  // namespace pv::tile
