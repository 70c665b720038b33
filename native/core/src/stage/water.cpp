/*
 * Reads the water of a pack into the scene: first the palette and the names of the textures, then
 * the meshes. A mesh that can't be read in full is left out while the others go on. Sorting comes
 * last, as it needs the finished list.
 */
#include "water.h"

#include <algorithm>

#include "mesh_sections.h"
#include "pv/world/pack.h"

namespace pv {
namespace {

// A palette object wins over a plain colour, and without either the style alone decides. A channel
// that is no number becomes NAN, which makes paletteForStyle ignore the whole tint.
water::Palette paletteOf(const Json& meta) {
  const std::string style = jsonStringOr(meta["style"], "clear");
  if (meta["palette"].type() == Json::Object) return water::readPalette(meta["palette"], style);
  const Json colour = meta["color"];
  if (colour.size() < 3) return water::paletteForStyle(style);
  const auto channel = [&](std::size_t i) { return colour.at(i).asNumber().value_or(NAN); };
  return water::paletteForStyle(style, double3{channel(0), channel(1), channel(2)});
}

// Three minima and then three maxima, in the order x, y, z. The given box is used if it has six
// values; otherwise it is measured from the positions.
std::array<float, 6> boxOf(const Json& given, const WaterMesh& mesh) {
  std::array<float, 6> box;
  if (given.size() >= box.size()) {
    for (std::size_t i = 0; i < box.size(); ++i) box[i] = given.at(i).numberOr(0);
    return box;
  }
  for (std::size_t i = 0; i < 3; ++i) box[i] = box[i + 3] = readAt<float>(mesh.positions, i);
  for (std::size_t i = 0; i < 3 * mesh.vertexCount; ++i) {
    const float value = readAt<float>(mesh.positions, i);
    // Positions lie one after the other, so i % 3 is the axis: value 7 is the y of the third
    // vertex.
    box[i % 3] = std::min(box[i % 3], value);
    box[i % 3 + 3] = std::max(box[i % 3 + 3], value);
  }
  return box;
}

std::optional<WaterMesh> readMesh(const Pack& pack, const Json& item, std::vector<std::string>& notes) {
  const auto number = item["i"].asInt();
  if (!number) return std::nullopt;
  // Sections are named by number: an item with i = 3 is read from "water/3".
  MeshSections sections(pack, "water/" + std::to_string(*number));
  WaterMesh mesh;
  mesh.positions = sections.positions("position");
  mesh.vertexCount = sections.vertexCount();
  mesh.normals = sections.floats("normal", 3);
  mesh.uvs = sections.floats("uv", 2);
  mesh.flows = sections.floats("flow", 2);
  mesh.waterAttributes = sections.floats("water", 4);
  mesh.indices = sections.indices("index");
  if (!sections.complete(notes)) return std::nullopt;
  mesh.kind = jsonStringOr(item["kind"], "lake");
  mesh.body = jsonStringOr(item["body"], "");
  mesh.bbox = boxOf(item["bbox"], mesh);
  return mesh;
}

// Kinds other than mist and fall come first.
int drawingRank(const WaterMesh& mesh) {
  return mesh.kind == "mist" ? 2 : mesh.kind == "fall" ? 1 : 0;
}

}  // namespace

void readWater(SceneData& stage) {
  const Json meta = stage.pack->json("water/meta");
  if (meta["version"].asInt() != 1) {
    // A pack without water is no error and leaves no note.
    if (stage.pack->find("water/meta"))
      stage.notes.push_back("the water was left out: its version is not known");
    return;
  }
  stage.waterPalette = paletteOf(meta);
  const Json textures = meta["textures"];
  stage.waterNormalTexture = jsonStringOr(textures["normal"], stage.waterNormalTexture);
  stage.waterFoamTexture = jsonStringOr(textures["foam"], stage.waterFoamTexture);
  for (const Json& item : meta["meshes"].items()) {
    if (auto mesh = readMesh(*stage.pack, item, stage.notes)) stage.waterMeshes.push_back(std::move(*mesh));
  }
  // Stable, so that meshes of the same rank keep the order of the pack.
  std::ranges::stable_sort(stage.waterMeshes, {}, drawingRank);
}

}  // namespace pv
