/*
 * Turns a tile's document into JSON and back, and its heights into bytes and back. Reading is
 * lenient: only the format and the id must be right, and another member without a usable value
 * falls back to a default, or to the present for the time. Members with names unknown here are
 * kept in extra on reading and written out again, so they survive a round trip. The heights travel
 * apart from the JSON, which holds just the name of their file.
 */
#include "pv/tiles/tile_doc.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <utility>

namespace pv::tile {
namespace {

constexpr const char* documentFormat = "pelvantir-tile/1";
// Each name that writeTileDoc sets itself must stand here. One left out would be taken for an
// unknown member by readTileDoc and be kept in extra as well.
constexpr std::string_view reserved[] = {"format", "id",         "name",    "land",     "start",
                                         "size",   "cell",       "heights", "road",     "trees",
                                         "light",  "neighbours", "builds",  "updatedAt"};
// That is 2500 m. As a whole number it fits the signed 16 bits that decodeHeights reads, so no
// encoded height comes back negative.
constexpr float highest = 25000;  // decimetres

bool isReserved(std::string_view name) {
  return std::find(std::begin(reserved), std::end(reserved), name) != std::end(reserved);
}

// Any number but 0 counts as true; a value that gives no number keeps the fallback.
bool flagOr(const Json& value, bool fallback) {
  const auto number = value.asNumber();
  return number ? *number != 0 : fallback;
}

// None unless all of them are objects: half a list would be saved over the whole one.
std::vector<Json> objectsOf(const Json& value) {
  const auto& items = value.items();
  const bool all =
      std::all_of(items.begin(), items.end(), [](const Json& item) { return item.type() == Json::Object; });
  return all ? items : std::vector<Json>();
}

TreeStroke readStroke(const Json& value) {
  TreeStroke stroke;
  stroke.mode = jsonStringOr(value["mode"], stroke.mode);
  stroke.kind = jsonStringOr(value["kind"], stroke.kind);
  stroke.density = value["density"].asNumber().value_or(stroke.density);
  stroke.radius = value["radius"].asNumber().value_or(stroke.radius);
  stroke.path = readPoints(value["path"]);
  return stroke;
}

Json writeStroke(const TreeStroke& stroke) {
  return Json::object()
      .set("density", stroke.density)
      .set("kind", stroke.kind)
      .set("mode", stroke.mode)
      .set("path", writePoints(stroke.path))
      .set("radius", stroke.radius);
}

// To the nearest decimetre: 12.34 goes over 123.4 and 123 to 12.3. A point moves by 5 cm at most
// when it is written.
double tenths(double metres) {
  return std::round(metres * 10) / 10;
}

}  // namespace

TileDoc newTileDoc(std::string id, std::string name, std::string land, std::string start, double now) {
  TileDoc doc;
  doc.id = std::move(id);
  doc.name = std::move(name);
  doc.land = std::move(land);
  doc.start = std::move(start);
  doc.updatedAt = now;
  return doc;
}

std::optional<TileDoc> readTileDoc(const Json& value, double now) {
  const auto id = value["id"].asString();
  // A missing format differs from the expected one too, so it is refused like a wrong one.
  if (value["format"].asString() != documentFormat || !id) return std::nullopt;
  TileDoc doc;
  doc.id = *id;
  doc.name = jsonStringOr(value["name"], doc.name);
  doc.land = jsonStringOr(value["land"], doc.land);
  doc.start = jsonStringOr(value["start"], doc.start);
  doc.light = jsonStringOr(value["light"], doc.light);

  const Json road = value["road"], trees = value["trees"];
  doc.road.loop = flagOr(road["loop"], doc.road.loop);
  doc.road.maxGrade = road["maxGrade"].asNumber().value_or(doc.road.maxGrade);
  doc.road.points = readPoints(road["points"]);
  doc.trees.automatic = flagOr(trees["auto"], doc.trees.automatic);
  for (const Json& stroke : objectsOf(trees["strokes"])) doc.trees.strokes.push_back(readStroke(stroke));
  for (const Json& build : objectsOf(value["builds"])) doc.builds.push(build);

  doc.updatedAt = parseIsoTime(jsonStringOr(value["updatedAt"], "")).value_or(now);
  for (const auto& [name, member] : value.members()) {
    if (!isReserved(name)) doc.extra.set(name, member);
  }
  return doc;
}

Json writeTileDoc(const TileDoc& doc) {
  Json strokes = Json::array();
  for (const TreeStroke& stroke : doc.trees.strokes) strokes.push(writeStroke(stroke));

  Json value = Json::object();
  for (const auto& [name, member] : doc.extra.members()) value.set(name, member);
  value.set("format", documentFormat)
      .set("id", doc.id)
      .set("name", doc.name)
      .set("land", doc.land)
      .set("start", doc.start)
      .set("size", tileSize)
      .set("cell", cellSize)
      .set("heights", doc.id + ".heights.bin")
      .set("road", Json::object()
                       .set("loop", doc.road.loop)
                       .set("maxGrade", doc.road.maxGrade)
                       .set("points", writePoints(doc.road.points)))
      .set("trees", Json::object().set("auto", doc.trees.automatic).set("strokes", strokes))
      .set("light", doc.light)
      .set("neighbours", Json::array())
      .set("builds", doc.builds.type() == Json::Array ? doc.builds : Json::array())
      .set("updatedAt", formatIsoTime(doc.updatedAt));
  return value;
}

// An item that is no point is dropped alone and the others stay, whereas objectsOf gives up its
// whole list. Numbers after the second are allowed and ignored, but anything there that is no
// number spoils the item.
Path readPoints(const Json& value) {
  Path points;
  for (const Json& item : value.items()) {
    const auto& numbers = item.items();
    const bool isPoint =
        numbers.size() >= 2 && std::all_of(numbers.begin(), numbers.end(),
                                           [](const Json& number) { return number.asNumber().has_value(); });
    if (isPoint) points.push_back({*numbers[0].asNumber(), *numbers[1].asNumber()});
  }
  return points;
}

Json writePoints(const Path& points) {
  Json list = Json::array();
  for (const double2& point : points) list.push(Json::array().push(tenths(point.x)).push(tenths(point.y)));
  return list;
}

Json withMember(const Json& object, std::string_view key, const Json& value) {
  Json copy = Json::object();
  for (const auto& [name, member] : object.members()) copy.set(name, member);
  return copy.set(key, value);
}

// Two bytes a sample, the low one first: 123.4 m becomes 1234, which is 0x04D2, and is stored as
// D2 04. Heights below zero become 0 and those above the limit become the limit, so the conversion
// to unsigned stays in range.
Bytes encodeHeights(const Heights& heights) {
  Bytes bytes(heights.size() * 2);
  for (std::size_t i = 0; i < heights.size(); ++i) {
    const float decimetres = std::round(heights[i] * 10);
    const auto value = static_cast<unsigned>(decimetres > 0 ? std::min(decimetres, highest) : 0);  // NaN: 0
    bytes[2 * i] = static_cast<unsigned char>(value & 0xFF);
    bytes[2 * i + 1] = static_cast<unsigned char>(value >> 8);
  }
  return bytes;
}

// Takes exactly one tile's worth of bytes, so a file cut short gives no heights rather than some.
// D2 04 becomes 1234 again and then 123.4 m.
std::optional<Heights> decodeHeights(const Bytes& bytes) {
  if (bytes.size() != heightsBytes) return std::nullopt;
  Heights heights(bytes.size() / 2);
  for (std::size_t i = 0; i < heights.size(); ++i) {
    const auto value = static_cast<std::int16_t>(bytes[2 * i] | bytes[2 * i + 1] << 8);
    heights[i] = static_cast<float>(value) / 10;
  }
  return heights;
}

}  // namespace pv::tile
