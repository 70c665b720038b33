#pragma once
#include <optional>
#include <string>
#include <vector>

#include "pv/base/file.h"
#include "pv/base/json.h"
#include "pv/math/vector.h"

// A tile: a square of land of 10 by 10 km that a rider shapes. Places in it are metres: x to the east, y to
// the north, both from 0 to tileSize. Views put (x, y) at x and z = -y.
namespace pv::tile {

inline constexpr double tileSize = 10000;  // metres
inline constexpr int cellSize = 4;         // metres between two heights
inline constexpr int gridSize = 2501;      // heights a row

using Heights = std::vector<float>;  // metres, gridSize rows from the south, each from the west
using Path = std::vector<double2>;

constexpr std::size_t gridIndex(int column, int row) {
  return static_cast<std::size_t>(row) * gridSize + static_cast<std::size_t>(column);
}

// One pull of the tree brush.
struct TreeStroke {
  std::string mode = "paint";  // or "erase"
  std::string kind = "mixed";  // "broadleaf", "conifer", "mixed" or "shrubs"
  double density = 0.8;        // 0 to 1
  double radius = 150;         // metres
  Path path;
};

// What a tile's file says, but for its heights. Copies share builds and extra: give them a new object instead
// of changing the one they hold.
struct TileDoc {
  std::string id;  // also the stem of both file names
  std::string name = "Tile";
  std::string land = "temperate";  // a land preset
  std::string start = "flat";      // the ground it began with: "flat", "hills" or "valley"

  struct Road {
    bool loop = false;
    double maxGrade = 0.2;  // rise over run
    Path points;
  } road;
  struct Trees {
    bool automatic = true;  // grow by themselves before the strokes are painted
    std::vector<TreeStroke> strokes;
  } trees;

  std::string light = "afternoon";
  Json builds = Json::array();  // records of the studio
  double updatedAt = 0;         // seconds since 1970
  Json extra = Json::object();  // members that others keep in the document
};

TileDoc newTileDoc(std::string id, std::string name, std::string land, std::string start, double now);

// None when the value is no tile document. now: what a document without a time gets.
std::optional<TileDoc> readTileDoc(const Json& value, double now);
Json writeTileDoc(const TileDoc& doc);

Path readPoints(const Json& value);  // [[x, y], …]; what is no point is left out
Json writePoints(const Path& points);

// A new object with the members of another one and this member set.
Json withMember(const Json& object, std::string_view key, const Json& value);

// --- the file of heights: decimetres ---

inline constexpr std::size_t heightsBytes = std::size_t{gridSize} * gridSize * 2;
Bytes encodeHeights(const Heights& heights);
std::optional<Heights> decodeHeights(const Bytes& bytes);  // none for any other size

// --- times in documents ---

std::string formatIsoTime(double seconds);                  // "2024-05-01T10:00:00Z"
std::optional<double> parseIsoTime(std::string_view text);  // needs its time zone

}  // namespace pv::tile
