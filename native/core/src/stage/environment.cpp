/*
 * Reads the "env" sections of the package into stage.environment, and answers how much sunlight
 * passes the skyline at a place. The reader checks the version and the sizes of the maps first,
 * and a failure there ends the reading with a note. After that come look, species, plants, roads
 * and masonry, where a bad entry costs just itself. skylineLight depends on the skyline map and on
 * the skyBox and tone uniforms that the reader fills.
 */
#include "pv/stage/environment.h"

#include <algorithm>
#include <cmath>

#include "mesh_sections.h"
#include "pv/stage/scene.h"
#include "pv/world/pack.h"

namespace pv {
namespace {

constexpr std::int64_t largestSide = 16384;

// Entries that are missing or no numbers become 0, as in readFloat4 below.
float3 readFloat3(const Json& list) {
  return {list.at(0).numberOr(0), list.at(1).numberOr(0), list.at(2).numberOr(0)};
}

float4 readFloat4(const Json& list) {
  return {list.at(0).numberOr(0), list.at(1).numberOr(0), list.at(2).numberOr(0), list.at(3).numberOr(0)};
}

// A missing list and an empty one differ: without "parts" the ground and road are on, while an
// empty "parts" list turns both off.
bool namesContain(const Json& names, std::string_view name, bool fallback) {
  if (names.type() != Json::Array) return fallback;
  return std::ranges::any_of(names.items(), [&](const Json& item) { return item.asString() == name; });
}

// Ties a key of the package to the uniform it fills, so that one loop in readLook can copy them
// all.
struct Value {
  const char* key;
  float4 EnvironmentUniforms::*slot;
};
// A key that the package lacks sets its uniform to zeros. The boxes and the fade are not in this
// table, because readLook takes them from other places.
constexpr Value values[] = {{"tone", &EnvironmentUniforms::tone},
                            {"air", &EnvironmentUniforms::air},
                            {"mist", &EnvironmentUniforms::mist},
                            {"zen", &EnvironmentUniforms::zen},
                            {"hor", &EnvironmentUniforms::hor},
                            {"glow", &EnvironmentUniforms::glow},
                            {"sun", &EnvironmentUniforms::sun},
                            {"levels", &EnvironmentUniforms::levels},
                            {"meadowLow", &EnvironmentUniforms::meadowLow},
                            {"meadowHigh", &EnvironmentUniforms::meadowHigh},
                            {"dry", &EnvironmentUniforms::dry},
                            {"forestLow", &EnvironmentUniforms::forestLow},
                            {"forestHigh", &EnvironmentUniforms::forestHigh},
                            {"rockLow", &EnvironmentUniforms::rockLow},
                            {"rockHigh", &EnvironmentUniforms::rockHigh},
                            {"built", &EnvironmentUniforms::built},
                            {"floor", &EnvironmentUniforms::floorC},
                            {"snow", &EnvironmentUniforms::snow},
                            {"road", &EnvironmentUniforms::road},
                            {"roadLow", &EnvironmentUniforms::roadLow},
                            {"roadHigh", &EnvironmentUniforms::roadHigh},
                            {"dirt", &EnvironmentUniforms::dirt},
                            {"line", &EnvironmentUniforms::lineC},
                            {"centre", &EnvironmentUniforms::centre},
                            {"tree", &EnvironmentUniforms::tree},
                            {"cool", &EnvironmentUniforms::cool},
                            {"warm", &EnvironmentUniforms::warm}};

class Reader {
 public:
  explicit Reader(SceneData& stage)
      : pack_(*stage.pack), out_(stage.environment), notes_(stage.notes), low_(stage.tier == "low") {}

  // The order matters: the rasters set plantPositions, against which readPlants checks its ranges,
  // and the species must be read before present is decided.
  void read() {
    if (!pack_.find("env/meta")) return;
    meta_ = pack_.json("env/meta");
    // A missing version also differs from 1 and is turned away.
    if (meta_["version"].asInt() != 1) return leaveOut("its version is not known");
    if (!readRasters()) return leaveOut("its maps or plants are missing or too short");
    readLook();
    readSpecies();
    readPlants();
    readRoads();
    readMasonry("env/mesh", meta_["meshes"].asInt().value_or(0));
    for (const MeshGroup& group : pack_.meshGroups) readMasonry(group.prefix, group.count);
    // Without species the environment does not count as present, even though the other parts have
    // been filled by now.
    out_.present = !out_.species.empty();
    if (!out_.present) leaveOut("it has no plant species");
  }

 private:
  void leaveOut(const char* why) { notes_.push_back(std::string("the environment was left out: ") + why); }

  // Answers 0 for a side that is missing, below 1 or above the limit. One such side makes the
  // texel count 0, which readRasters refuses.
  static std::int32_t sideOf(const Json& value) {
    const std::int64_t side = value.asInt().value_or(0);
    return side >= 1 && side <= largestSide ? static_cast<std::int32_t>(side) : 0;
  }

  bool readRasters() {
    const PackSection *cover = pack_.find("env/cover"), *skyline = pack_.find("env/skyline"),
                      *positions = pack_.find("env/plants/pos"), *attributes = pack_.find("env/plants/attr");
    out_.coverWidth = sideOf(meta_["cover"]["W"]), out_.coverHeight = sideOf(meta_["cover"]["H"]);
    out_.skylineWidth = sideOf(meta_["skyline"]["W"]), out_.skylineHeight = sideOf(meta_["skyline"]["H"]);
    // Multiplies in 64 bits; with both sides at the limit the cover's bytes would come to 2 to the
    // power of 30.
    const auto texels = [](std::int32_t width, std::int32_t height) {
      return static_cast<std::uint64_t>(width) * static_cast<std::uint64_t>(height);
    };
    const std::uint64_t coverTexels = texels(out_.coverWidth, out_.coverHeight),
                        skylineTexels = texels(out_.skylineWidth, out_.skylineHeight);
    if (!cover || !skyline || !positions || !attributes || coverTexels == 0 || skylineTexels == 0)
      return false;
    // The cover takes four bytes a texel and the skyline one: at 512 by 256 they need 524288 and
    // 131072 bytes. Longer sections pass.
    if (cover->byteCount() < coverTexels * 4 || skyline->byteCount() < skylineTexels) return false;
    if (positions->type != "f32" || attributes->byteCount() < static_cast<std::uint64_t>(positions->count))
      return false;
    // The views are set only once all checks have passed, whereas the widths and heights above are
    // already written when a check fails.
    out_.cover = sectionView(*cover);
    out_.skyline = sectionView(*skyline);
    out_.plantPositions = sectionView(*positions);
    out_.plantAttributes = sectionView(*attributes);
    return true;
  }

  void readLook() {
    const Json textures = meta_["textures"], given = meta_["values"];
    out_.grassTexture = jsonStringOr(textures["grass"], "");
    out_.rockTexture = jsonStringOr(textures["rock"], "");
    out_.stoneTexture = jsonStringOr(textures["stone"], "");
    out_.plantsTexture = jsonStringOr(textures["plants"], "");
    EnvironmentUniforms& e = out_.uniforms;
    for (const Value& value : values) e.*value.slot = readFloat4(given[value.key]);
    e.coverBox = readFloat4(meta_["cover"]["box"]);
    e.skyBox = readFloat4(meta_["skyline"]["box"]);
    // Has to follow the loop over the values, which fills hor from the package and would overwrite
    // this.
    e.hor.w = 1;  // each frame asks the skyline
    const Json verge = meta_["vergeFade"], trees = meta_["treeFade"];
    e.fade = {verge.at(0).numberOr(0), verge.at(1).numberOr(0), trees.at(0).numberOr(0),
              trees.at(1).numberOr(0)};
    // On the low tier the verge distances are capped and the tree distances shortened: {60, 90,
    // 200, 300} becomes {38, 70, 120, 180}. A verge that already ends nearer stays as it is.
    if (low_)
      e.fade = {std::min(38.0f, e.fade.x), std::min(70.0f, e.fade.y), e.fade.z * 0.6f, e.fade.w * 0.6f};

    const Json parts = meta_["parts"], hides = meta_["hides"];
    out_.groundPart = namesContain(parts, "ground", true);
    out_.roadPart = namesContain(parts, "road", true);
    out_.hidesForest = namesContain(hides, "forest", false);
    out_.hidesMeadow = namesContain(hides, "meadow", false);
    out_.hidesScenery = namesContain(hides, "scenery", false);
    out_.sunDir = readFloat3(given["sunDir"]);
    out_.sunColor = readFloat3(given["sunColor"]);
    out_.hemiSky = readFloat3(given["hemiSky"]);
    out_.hemiGround = readFloat3(given["hemiGround"]);
    // Without a list the tint keeps the value it had, where readFloat3 would have made it black.
    if (meta_["rockTint"].type() == Json::Array) out_.rockTint = readFloat3(meta_["rockTint"]);
    out_.shadowBox = meta_["shadow"]["box"].numberOr(62);
    out_.shadowStrength = meta_["shadow"]["strength"].numberOr(1);
  }

  // Each species takes four entries in a row: the uv, then tint with aspect, lo with mode, and hi
  // with amount. Species k therefore begins at index 4k, and missing fields must still add their
  // entry or all later species would shift.
  void readSpecies() {
    for (const Json& item : meta_["species"].items()) {
      const auto with = [&](const char* colour, const char* key, float fallback) {
        const float3 c = readFloat3(item[colour]);
        out_.species.push_back({c.x, c.y, c.z, item[key].numberOr(fallback)});
      };
      out_.species.push_back(readFloat4(item["uv"]));
      with("tint", "aspect", 1);
      with("lo", "mode", 0);
      with("hi", "amount", 0);
    }
  }

  void readPlants() {
    const auto plants = static_cast<std::int64_t>(out_.plantPositions.bytes / sizeof(float4));
    for (const Json& item : meta_["plants"]["groups"].items()) {
      const Json box = item["box"];
      // A missing start becomes -1 and a missing count 0, and both fail the test below.
      const std::int64_t first = item["start"].asInt().value_or(-1),
                         count = item["count"].asInt().value_or(0);
      // Subtracting instead of adding start and count avoids an overflow with huge numbers, and
      // first is known to lie within the plants by then. Of 100 plants, a group from 90 may hold
      // 10 but not 11.
      if (box.size() != 6 || first < 0 || count <= 0 || first > plants || count > plants - first) {
        notes_.push_back("a group of plants was left out: its box or its range makes no sense");
        continue;
      }
      out_.plantChunks.push_back(
          {.first = static_cast<std::uint32_t>(first),
           .count = static_cast<std::uint32_t>(count),
           .min = readFloat3(box),
           .max = {box.at(3).numberOr(0), box.at(4).numberOr(0), box.at(5).numberOr(0)},
           .verge = item["kind"].asString() == "verge"});
    }
  }

  void readRoads() {
    for (std::int64_t i = 0; i < meta_["road"].asInt().value_or(0); ++i) {
      const std::string prefix = "env/road/" + std::to_string(i);
      if (!pack_.find(prefix + "/position")) break;  // a made-up number must not keep the loader busy
      // A road that does not load is passed over and the next number is tried; a missing position
      // section ends the loop instead.
      if (auto road = loadRoadMesh(pack_, prefix, notes_)) out_.roads.push_back(std::move(*road));
    }
  }

  // Reads numbered pieces below the prefix, stops at the first number without positions, and gives
  // each piece a circle seen from above that encloses it.
  void readMasonry(const std::string& prefix, std::int64_t count) {
    for (std::int64_t i = 0; i < count; ++i) {
      const std::string name = prefix + "/" + std::to_string(i);
      if (!pack_.find(name + "/position")) break;
      MeshSections sections(pack_, name);
      Environment::Masonry piece;
      piece.positions = sections.positions("position");
      piece.normals = sections.view("normal", "f32", 3);
      piece.colours = sections.view("color", "u8", 4);
      piece.loc = sections.view("loc", "f32", 2);
      piece.indices = sections.indices("index");
      // Must come before the vertices are read below, beginning with vertex 0.
      if (!sections.complete(notes_)) continue;
      // The box starts at the first vertex, not at the origin, which would stretch it for pieces
      // that stand far away. Height plays no part.
      float3 low = readAt<float3>(piece.positions, 0), high = low;
      for (std::size_t v = 1; v < sections.vertexCount(); ++v) {
        const float3 p = readAt<float3>(piece.positions, v);
        low = {std::min(low.x, p.x), 0, std::min(low.z, p.z)};
        high = {std::max(high.x, p.x), 0, std::max(high.z, p.z)};
      }
      // A piece from 0 to 6 along x and 0 to 8 along z gets its centre at 3, 4 and a radius of 5,
      // half the diagonal.
      piece.centreX = (low.x + high.x) / 2;
      piece.centreZ = (low.z + high.z) / 2;
      piece.radius = std::hypot(high.x - low.x, high.z - low.z) / 2;
      out_.meshes.push_back(std::move(piece));
    }
  }

  const Pack& pack_;
  Environment& out_;
  std::vector<std::string>& notes_;
  bool low_;
  Json meta_;
};

}  // namespace

void readEnvironment(SceneData& stage) {
  Reader(stage).read();
}

// Blends the four texels around the place into the slope of the skyline and compares it with the
// tangent of the sun's height. The result runs from 0 in shadow to 1 in full sun.
float Environment::skylineLight(float x, float z, float tanSun) const {
  // Blending needs two texels each way; without them nothing blocks the sun.
  if (skyline.empty() || skylineWidth < 2 || skylineHeight < 2) return 1;
  const auto place = [](float at, std::int32_t size) {
    // Texel centres lie at halves: with 256 texels a share of 0.5 gives 127.5, midway between
    // texels 127 and 128.
    const float cell = at * static_cast<float>(size) - 0.5f;
    // The upper limit keeps the right neighbour inside the map: with 256 texels it is 254.999, so
    // i is at most 254 and i + 1 at most 255. Places outside the box take the value at its edge.
    return cell > 0 ? std::min(cell, static_cast<float>(size) - 1.001f) : 0;  // 0 also when it is no number
  };
  // skyBox holds the first corner in x and y, and in z and w the factors that turn metres into
  // shares of the box.
  const float u = place((x - uniforms.skyBox.x) * uniforms.skyBox.z, skylineWidth);
  const float v = place((z - uniforms.skyBox.y) * uniforms.skyBox.w, skylineHeight);
  const auto i = static_cast<std::size_t>(u), j = static_cast<std::size_t>(v);
  const auto width = static_cast<std::size_t>(skylineWidth);
  const auto texel = [&](std::size_t column, std::size_t row) {
    return static_cast<float>(readAt<std::uint8_t>(skyline, row * width + column)) / 255;
  };
  const float s = u - static_cast<float>(i), t = v - static_cast<float>(j);
  const float slope =
      mix(mix(texel(i, j), texel(i + 1, j), s), mix(texel(i, j + 1), texel(i + 1, j + 1), s), t) *
          uniforms.tone.z -
      0.02f;
  // A soft edge and not a hard one: for a slope of 0.1 the light begins at a tangent of 0.088 and
  // is full at 0.122.
  return smoothstep01((tanSun - slope + 0.012f) / 0.034f);
}

}  // namespace pv
