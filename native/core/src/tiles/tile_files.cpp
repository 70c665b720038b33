/*
 * Keeps tiles in a folder, each as a JSON document and a binary file of heights that share the id
 * as the start of their names. Loading a tile needs both files, while listing reads the documents
 * alone. The id becomes part of a path, so loading, saving and deleting first ask isPlainId and do
 * nothing with an id it refuses.
 */
#include "pv/tiles/tile_files.h"

#include <algorithm>

#include "tile_letters.h"

namespace pv::tile {
namespace {

constexpr std::string_view docEnding = ".tile.json";
constexpr std::size_t largestDoc = 64 * 1024 * 1024;

std::optional<TileDoc> readTileDocFile(const std::string& path, double now) {
  Bytes bytes;
  if (!readFileLimited(path, largestDoc, bytes)) return std::nullopt;
  return readTileDoc(Json::parse(bytes.data(), bytes.size()), now);
}

}  // namespace

// Refuses path separators, colons, a leading dot and the zero character. The length 4 is given
// because a string_view made from the literal alone would end before the zero.
bool isPlainId(std::string_view id) {
  return !id.empty() && id[0] != '.' &&
         id.find_first_of(std::string_view("/\\:\0", 4)) == std::string_view::npos;
}

std::string docPath(const std::string& folder, const std::string& id) {
  return joinPath(folder, id + std::string(docEnding));
}

std::string heightsPath(const std::string& folder, const std::string& id) {
  return joinPath(folder, id + ".heights.bin");
}

std::string newTileId(std::string_view name, std::uint64_t seed) {
  return tileSlug(name) + "-" + tileLetters(seed);
}

std::vector<TileDoc> listTiles(const std::string& folder, double now) {
  std::vector<TileDoc> tiles;
  for (const FolderEntry& entry : listFolder(folder)) {
    // A document that can't be read is left out of the list, and the rest still appear.
    if (entry.folder || !entry.name.ends_with(docEnding)) continue;
    if (auto doc = readTileDocFile(joinPath(folder, entry.name), now)) tiles.push_back(std::move(*doc));
  }
  sortTiles(tiles);
  return tiles;
}

// Newest first; equal times go by id, so the order does not hang on how the folder was listed.
void sortTiles(std::vector<TileDoc>& tiles) {
  std::stable_sort(tiles.begin(), tiles.end(), [](const TileDoc& a, const TileDoc& b) {
    return a.updatedAt != b.updatedAt ? a.updatedAt > b.updatedAt : a.id < b.id;
  });
}

std::optional<TileDoc> loadTileDoc(const std::string& folder, const std::string& id, double now) {
  return isPlainId(id) ? readTileDocFile(docPath(folder, id), now) : std::nullopt;
}

std::optional<LoadedTile> loadTile(const std::string& folder, const std::string& id, double now) {
  auto doc = loadTileDoc(folder, id, now);
  Bytes bytes;
  if (!doc || !readFileLimited(heightsPath(folder, id), heightsBytes, bytes)) return std::nullopt;
  auto heights = decodeHeights(bytes);
  if (!heights) return std::nullopt;
  return LoadedTile{std::move(*doc), std::move(*heights)};
}

// The heights are written before the document that makes the tile show up in a list. If they fail
// but an older heights file exists, the document is saved all the same and the result is still
// false. Without heights only the document is written.
bool saveTile(const std::string& folder, const TileDoc& doc, const Heights* heights) {
  if (!isPlainId(doc.id)) return false;
  const std::string heightsFile = heightsPath(folder, doc.id);
  bool saved = true;
  if (heights) {
    const Bytes bytes = encodeHeights(*heights);
    saved = writeFileAtomically(heightsFile, bytes.data(), bytes.size());
    // A new tile whose heights a full disk kept out would be listed and never open.
    if (!saved && !isFile(heightsFile)) return false;
  }
  return writeFileAtomically(docPath(folder, doc.id), writeTileDoc(doc).dump(2)) && saved;
}

// The document goes first: if the heights then stay behind, the tile is no longer listed.
void deleteTile(const std::string& folder, const std::string& id) {
  if (!isPlainId(id)) return;
  (void)removeFile(docPath(folder, id));
  (void)removeFile(heightsPath(folder, id));
}

}  // namespace pv::tile
