/*
 * Writes a tiny world package and a matching folder of cards and models, from which tests can
 * build a stage. The package holds at least one small table or mesh for each kind of thing written
 * here, and its JSON lists name the sections that follow. SmallContent then provides files for the
 * names used in the plans, such as oak, shrub and rock. Names must agree on both sides: a change
 * in one place usually needs the same change in the other.
 */
#include "small_package.h"

#include <sstream>

#include "pv/base/file.h"
#include "pv/world/files.h"
#include "pv/world/pack.h"
#include "shared/glb_writer.h"

namespace support {
namespace {

using Floats = std::vector<float>;
using Bytes = std::vector<std::uint8_t>;
using Indices = std::vector<std::uint16_t>;

// Four corners of 20 by 6 m, in pairs across the road; two triangles.
const Floats corners = {0, 5, -3, 0, 5, 3, 20, 5, -3, 20, 5, 3};
// One normal for each of the four corners, straight up.
const Floats up = {0, 1, 0, 0, 1, 0, 0, 1, 0, 0, 1, 0};
// The first coordinate goes from 0 to 1 across the road, the second from 0 to 2.5 along its 20 m,
// which makes 8 m for one repeat.
const Floats across = {0, 0, 1, 0, 0, 2.5f, 1, 2.5f};
// Both triangles share the edge from 1 to 2 and turn the same way, so their faces look up like the
// normals.
const Indices quad = {0, 1, 2, 2, 1, 3};

pv::Json list(const char* text) {
  return pv::Json::parse(std::string_view(text));
}

void addTile(tools::PackWriter& writer, const std::string& prefix) {
  writer.add(prefix + "/position", corners);
  // The sizes follow from four corners: two values each here, three for the colour and four for
  // the splat. Another shape needs all of them changed.
  writer.add(prefix + "/uv", Indices(8, 65535));
  writer.add(prefix + "/color", Bytes(12, 100));
  writer.add(prefix + "/splat", Bytes(16, 255));
  writer.add(prefix + "/index", quad);
}

void addRoad(tools::PackWriter& writer, const std::string& prefix) {
  writer.add(prefix + "/position", corners);
  writer.add(prefix + "/uv", across);
  writer.add(prefix + "/normal", up);
  writer.add(prefix + "/index", quad);
}

void addWater(tools::PackWriter& writer, const std::string& prefix) {
  addRoad(writer, prefix);
  // Two values of flow for each corner, all zero, and four of water, all 1.
  writer.add(prefix + "/flow", Floats(8));
  writer.add(prefix + "/water", Floats(16, 1));
}

tools::SectionOptions picture(const char* entry) {
  // The entry carries the picture's size, since the bytes alone do not tell width from height.
  return {.entry = list(entry)};
}

}  // namespace

void addPlan(tools::PackWriter& writer, const SmallPlan& plan) {
  std::vector<std::string> dict;
  Indices codes;
  for (const std::string& name : plan.names) {
    // The code is the place the name is about to take in the dictionary. Names are not merged:
    // oak, elm, oak gives codes 0, 1, 2 and a dictionary with oak twice. Codes have 16 bits.
    codes.push_back(static_cast<std::uint16_t>(dict.size()));
    dict.push_back(name);
  }
  writer.add(plan.table + "/" + plan.nameColumn, codes, {.dict = dict});
  // A copy, as the defaults are added to it and the plan is const.
  auto columns = plan.columns;
  for (const char* column : {"x", "y", "z", "scale", "d", "yaw", "pick"}) {
    // Leaves a column that the plan gave untouched, and otherwise makes one filled with 1.
    columns.try_emplace(column, plan.names.size(), 1.0f);
  }
  for (const auto& [column, values] : columns) writer.add(plan.table + "/" + column, values);
  writer.addRowCount(plan.table, plan.names.size());
}

std::shared_ptr<pv::Pack> smallPackage() {
  tools::PackWriter writer;
  // The keys here form the section names below: "a" leads to bt/a, -3 to rb/-3, and the drape's wi
  // and bandId to scenery/drape/0/ridge. The second tile has no key and gets no section.
  writer.meta().set("backdropTiles", list(R"([{"key": "a"}, {}])"));
  writer.meta().set("ribbonChunks", list(R"([{"i": -3}])"));
  writer.meta().set("roadChunks", list(R"([{"i": 0}])"));
  writer.meta().set("sceneryDrapes",
                    list(R"([{"wi": 0, "bands": [{"bandId": "ridge"}], "window": {"anchorD": 7}}])"));
  writer.addJson("route", list(R"({"totalDistance": 20, "refLat": 47.5})"));
  addTile(writer, "bt/a");
  // Two by two pixels of four bytes make 16; the ground picture below needs 4 * 4 * 4 = 64.
  writer.add("bt/a/macro", Bytes(16, 128), picture(R"({"width": 2, "height": 2})"));
  addTile(writer, "rb/-3");
  addRoad(writer, "rd/0/road");
  addRoad(writer, "rd/0/shoulder");
  addRoad(writer, "rd/0/cobble");
  writer.add("rd/0/cobble/surf", Floats(4, 1));

  for (const char* part : {"forest", "meadow", "scenery"}) {
    writer.addJson(std::string(part) + "/plan/meta", pv::Json::object());
  }
  // Only the distances are given. The third card, at 450, lies far beyond the 20 m of road.
  addPlan(writer, {"forest/plan/cards", "species", {"oak", "elm", "oak"}, {{"d", {10, 10, 450}}}});
  addPlan(writer, {"forest/plan/under", "kind", {"shrub", "shrub"}, {}});
  addPlan(writer, {"meadow/plan/cards", "id", {"daisy"}, {}});
  addPlan(writer, {"meadow/plan/rocks", "kind", {"rock"}, {}});
  addPlan(writer, {"scenery/plan/stands", "variant", {"stand"}, {}});
  writer.add("scenery/drape/0/ridge/positions", corners);
  writer.add("scenery/drape/0/ridge/uvs", across);
  writer.add("scenery/drape/0/ridge/weights", Floats(4, 1));
  writer.add("scenery/drape/0/ridge/indices", quad);
  writer.add("forest/field", Bytes(16), picture(R"({"W": 2, "H": 2, "cell": 0})"));
  writer.add("art/ground", Bytes(64), picture(R"({"W": 4, "H": 4})"));

  // The first mesh is named as mist and the second has no kind, so both forms are present. Each
  // still needs its own water section.
  writer.addJson("water/meta", list(R"({"version": 1, "style": "river",
      "meshes": [{"i": 0, "kind": "mist"}, {"i": 1}]})"));
  addWater(writer, "water/0");
  addWater(writer, "water/1");
  Floats goat(17);  // a row and the beginning of another
  goat[0] = 2;
  writer.add("animals/rows", goat);
  writer.addJson("animals/meta", list(R"({"format": "pelvantir-animals/1"})"));
  return writer.open();
}

// --- content ---

SmallContent::SmallContent(const std::string& folder) : folder_(folder) {
  addCards("textures/forest/cards", R"({"id": "oak", "file": "oak.png"}, {"id": "elm", "file": "elm.png"})");
  addCards("textures/alpine/cards", R"({"id": "daisy", "file": "daisy.png", "kind": "rock"})");
  addCards("textures/scenery/cards", R"({"id": "stand", "file": "stand.png", "kind": "stand"})");
  addModels("assets/forest", "shrub-a shrub");
  addModels("assets/alpine", "rock-a rock");
}

void SmallContent::addCards(const std::string& folder, const std::string& cards) {
  const std::string path = pv::joinPath(folder_, folder, "cards.json");
  // The home starts without these folders, so they must exist before the file can be written.
  pv::makeParentDirs(path);
  if (!pv::writeFile(path, "{\"cards\": [" + cards + "]}")) throw std::runtime_error("cannot write " + path);
}

void SmallContent::addModels(const std::string& folder, const std::string& kinds) {
  tools::GlbModel model;
  model.nodes.push_back({"plant", -1, {}, 0, -1});
  tools::GlbPrimitive triangle;
  triangle.positions = {{0, 0, 0}, {1, 0, 0}, {0, 1, 0}};
  triangle.normals.assign(3, {0, 0, 1});
  triangle.indices = {0, 1, 2};
  model.meshes.push_back({"plant", {triangle}});

  pv::Json manifest = pv::Json::array();
  std::istringstream words(kinds);
  // Words are taken in pairs. A last id without a kind ends the loop and is dropped.
  for (std::string id, kind; words >> id >> kind;) {
    manifest.push(pv::Json::object().set("id", id).set("kind", kind));
    // The same triangle serves each id; only the file's name differs, and it must match the id in
    // the manifest.
    tools::writeGlb(pv::joinPath(folder_, folder, id + ".glb"), model);
  }
  if (!pv::writeFile(pv::joinPath(folder_, folder, "manifest.json"), manifest.dump())) {
    throw std::runtime_error("cannot write the manifest");
  }
}

std::unique_ptr<pv::SceneData> SmallContent::build(std::shared_ptr<pv::Pack> pack, const char* look,
                                                   const pv::StageBuildOptions& options) const {
  // Lives only for this call, so buildStage must have what it needs from the folder by the time it
  // returns.
  pv::FolderFiles files(folder_);
  return pv::buildStage("small", std::move(pack), pv::Json::parse(std::string_view(look)), files, options);
}

}  // namespace support
