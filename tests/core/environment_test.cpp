/*
 * Builds small packs in memory, reads an environment from them and looks at what came through. One
 * description and one set of sections serve the tests; the damage table spoils a single thing per
 * row, either in the description before the pack is written or in the pack's list of sections
 * afterwards. The other tests read the intact pack and check the values for the shaders and the
 * light over the skyline.
 */
#include "pv/stage/environment.h"

#include <gtest/gtest.h>

#include "pv/base/text.h"
#include "pv/stage/scene.h"
#include "pv/world/pack.h"
#include "shared/pack_writer.h"
#include "support.h"

namespace {

// The groups reach to plant 15 and plant 14, so a pack that is one plant short loses only the
// first. The numbers of roads and meshes must match the sections written below.
const std::string description = R"({"version": 1, "hides": ["forest"],
  "cover": {"W": 2, "H": 2, "box": [100, 200, 0.5, 0.25]}, "skyline": {"W": 2, "H": 2, "box": [100, 200, 0.5, 0.5]},
  "values": {"tone": [1, 0.5, 2, 1], "floor": [1, 2, 3], "hor": [0.7, 0.8, 0.9, 0]},
  "vergeFade": [50, 90], "treeFade": [400, 900], "species": [{"uv": [0, 0, 1, 1], "mode": 2}],
  "plants": {"groups": [{"box": [0, 0, 0, 9, 9, 9], "start": 10, "count": 5, "kind": "verge"},
                        {"box": [0, 0, 0, 9, 9, 9], "start": 0, "count": 14}]},
  "road": 2, "meshes": 1})";

std::shared_ptr<pv::Pack> packWith(const std::string& meta) {
  using Floats = std::vector<float>;
  tools::PackWriter writer;
  writer.addJson("env/meta", pv::Json::parse(meta));
  // Four bytes for each of the 2 by 2 cells; the skyline has one.
  writer.add("env/cover", std::vector<std::uint8_t>(16));
  // 51 of 255 is 0.2, the share from which the skyline test reckons its slope.
  writer.add("env/skyline", std::vector<std::uint8_t>{51, 51, 51, 51});
  // Four numbers for each of 15 plants.
  writer.add("env/plants/pos", Floats(60));
  writer.add("env/plants/attr", std::vector<std::uint8_t>(60));
  for (const std::string name : {"env/road/0", "env/road/1", "env/mesh/0"}) {
    // Three corners spanning 6 by 8, so the box has a diagonal of 10 and the radius comes out as
    // 5. The sections below are sized for three vertices.
    writer.add(name + "/position", Floats{0, 0, 0, 6, 0, 0, 0, 0, 8});
    writer.add(name + "/normal", Floats(9));
    writer.add(name + "/uv", Floats(6));
    writer.add(name + "/loc", Floats(6));
    writer.add(name + "/color", std::vector<std::uint8_t>(12));
    writer.add(name + "/index", std::vector<std::uint16_t>{0, 1, 2});
  }
  return writer.open();
}

// Pack and tier have to be set before reading, which leaves its result in the same scene.
pv::Environment read(std::shared_ptr<pv::Pack> pack, const std::string& tier = "high") {
  pv::SceneData stage;
  stage.pack = std::move(pack);
  stage.tier = tier;
  pv::readEnvironment(stage);
  return stage.environment;
}

TEST(environment, whatIsDamagedIsLeftOutAndTheRestStays) {
  // The defaults are what the intact pack yields, so a row names values only up to the last that
  // differs: {true, 2, 1} loses one group of plants and keeps the roads and the mesh.
  struct Left {
    bool present = true;
    int coverWidth = 2;
    std::size_t chunks = 2, roads = 2, masonry = 1;
  };
  const struct {
    const char* name;
    // Two rows try 32-bit arithmetic: 1073741824 * 4 wraps to 0, and a start of 10 with a count of
    // 4294967295 wraps to 9, which would seem to fit among the 15 plants.
    const char *from, *to;  // in the description
    // Changes only what the pack says of a section, its count or type; the bytes stay as they
    // were.
    void (*damage)(pv::Pack&);
    Left left;
  } rows[] = {
      {"nothing", "", "", [](pv::Pack&) {}, {}},
      {"version", "\"version\": 1", "\"version\": 2", [](pv::Pack&) {}, {false, 0, 0, 0, 0}},
      {"cut cover", "", "", [](pv::Pack& p) { p.sections["env/cover"].count = 15; }, {false, 2, 0, 0, 0}},
      {"sides whose product wraps",
       "\"W\": 2, \"H\": 2, \"box\": [100, 200, 0.5, 0.25]",
       "\"W\": 1073741824, \"H\": 4",
       [](pv::Pack&) {},
       {false, 0, 0, 0, 0}},
      {"plants of another type",
       "",
       "",
       [](pv::Pack& p) { p.sections["env/plants/pos"].type = "u16"; },
       {false, 2, 0, 0, 0}},
      {"one plant too few",
       "",
       "",
       [](pv::Pack& p) { p.sections["env/plants/pos"].count = 56; },
       {true, 2, 1}},
      {"a count that wraps", "\"count\": 5", "\"count\": 4294967295", [](pv::Pack&) {}, {true, 2, 1}},
      {"short normals",
       "",
       "",
       [](pv::Pack& p) { p.sections["env/road/0/normal"].count = 8; },
       {true, 2, 2, 1}},
      {"short colours",
       "",
       "",
       [](pv::Pack& p) { p.sections["env/mesh/0/color"].count = 11; },
       {true, 2, 2, 2, 0}},
      {"no species", "{\"uv\": [0, 0, 1, 1], \"mode\": 2}", "", [](pv::Pack&) {}, {false, 2}},
  };
  support::forEachRow(rows, [](const auto& row) {
    // An empty "from" means the description is used as it stands.
    const auto pack = packWith(*row.from ? pv::replaceAll(description, row.from, row.to) : description);
    row.damage(*pack);
    const pv::Environment environment = read(pack);
    // A bad cover or plants of a wrong type cost the whole environment, whereas a bad group, road
    // or mesh costs only itself. The width of the cover may remain even when nothing is present.
    EXPECT_EQ(environment.present, row.left.present);
    EXPECT_EQ(environment.coverWidth, row.left.coverWidth);
    EXPECT_EQ(environment.plantChunks.size(), row.left.chunks);
    EXPECT_EQ(environment.roads.size(), row.left.roads);
    EXPECT_EQ(environment.meshes.size(), row.left.masonry);
  });
}

TEST(environment, valuesReachTheShadersBlock) {
  const pv::Environment environment = read(packWith(description), "low");
  const pv::EnvironmentUniforms& e = environment.uniforms;
  EXPECT_EQ(e.floorC.z, 3);
  EXPECT_EQ(e.hor.w, 1);  // full light until a frame asks the skyline
  EXPECT_EQ(e.coverBox.w, 0.25f);
  EXPECT_EQ(environment.species[2].w, 2);
  EXPECT_EQ(environment.meshes[0].radius, 5);
  EXPECT_TRUE(environment.groundPart && environment.roadPart && environment.hidesForest);
  EXPECT_FALSE(environment.hidesMeadow);
  // On the low tier the trees' 400 and 900 shrink to 0.6 of that, 240 and 540, and the verge's 50
  // and 90 become 38 and 70.
  for (const auto& [value, expected] : {std::pair(e.fade.x, 38.0f), std::pair(e.fade.y, 70.0f),
                                        std::pair(e.fade.z, 240.0f), std::pair(e.fade.w, 540.0f)})
    EXPECT_FLOAT_EQ(value, expected);
}

// Everywhere the mountains reach up to a slope of 0.2 * 2 - 0.02.
TEST(environment, theSunClearsTheSkylineWithinARamp) {
  const pv::Environment environment = read(packWith(description));
  // The ramp runs from 0.012 below the slope to 0.022 above it, so half the light is reached at
  // 0.005 above.
  EXPECT_NEAR(environment.skylineLight(101, 201, 0.38f - 0.012f), 0, 1e-4f);
  EXPECT_NEAR(environment.skylineLight(101, 201, 0.38f + 0.005f), 0.5f, 0.01f);
  // A place far outside the box still gets an answer from the skyline, and without a skyline, as
  // below, the light is full.
  EXPECT_FLOAT_EQ(environment.skylineLight(-1e9f, 1e9f, 0.38f + 0.0221f), 1);
  EXPECT_EQ(pv::Environment().skylineLight(0, 0, 0), 1);
}

}  // namespace
