/*
 * Builds stages from the small package of the test support and checks what comes out. One test
 * takes the sound package, the next damages one section at a time and counts what is left, and the
 * last two look at a missing card set and at a stage that was copied and moved. Package and
 * settings go in through build of the support content; the stage comes back with its meshes,
 * statistics and notes, or an exception ends the build. Every test has a temporary home of its
 * own.
 */
#include "pv/stage/stage_build.h"

#include "pv/world/pack.h"
#include "small_package.h"
#include "support.h"

namespace {

using pv::SceneData;

// The home has to be declared first: members are initialised in the order of their declaration,
// and content takes its path from home. They are destroyed the other way round, so home outlives
// content.
struct World {
  support::TemporaryHome home;
  support::SmallContent content{home.path()};
};

TEST(stage_build, aPackageBecomesAPlace) {
  const World world;
  std::vector<std::string> progress;
  pv::StageBuildOptions options;
  options.progress = [&](const std::string& text) { progress.push_back(text); };
  const auto stage = world.content.build(support::smallPackage(), "{}", options);
  // Lists are compared whole here and below: a step that is added, dropped, renamed or moved fails
  // the test, and so does a new key in the statistics.
  EXPECT_EQ(progress, (std::vector<std::string>{"Building terrain…", "Loading ground textures…",
                                                "Planting the forest…", "Growing the meadow…",
                                                "Placing the scenery…", "Scattering the undergrowth…"}));
  EXPECT_EQ(stage->statistics, (std::map<std::string, std::int32_t>{{"animals", 1},
                                                                    {"forestCards", 3},
                                                                    {"meadowCards", 1},
                                                                    {"meadowRockCards", 1},
                                                                    {"modelBatches", 2},
                                                                    {"plants", 1},
                                                                    {"stands", 1},
                                                                    {"under", 2}}));
  EXPECT_EQ(stage->triangleCount, 14u);  // two tiles, road, shoulder, cobbles, two of water
  EXPECT_EQ(stage->roadLine.length(), 20);
  EXPECT_EQ(stage->refLat, 47.5);
  EXPECT_FALSE(stage->shoulderMeshes[0].withoutCobble);
  EXPECT_EQ(stage->drapes[0].texture, "/textures/midground/ridge.png");
  EXPECT_EQ(stage->drapes[0].anchorD, 7);
  EXPECT_EQ(stage->forestField.texelsPerMetre, 100);
  EXPECT_EQ(stage->waterMeshes.back().kind, "mist");
  // The three lowest coordinates, then the three highest: 20 m along x, 6 m along z, and flat at
  // height 5.
  EXPECT_EQ(stage->waterMeshes.back().bbox, (std::array<float, 6>{0, 5, -3, 20, 5, 3}));
  // The sound package already gives this note, so the next test has to leave it out of its
  // comparison.
  EXPECT_EQ(stage->notes, std::vector<std::string>{"no model of the animal goat in /assets/wildlife/"});

  // What is seen from everywhere comes first, then the road's stretches in their order.
  std::string order;
  // A batch without a bucket adds its name alone. The oak comes twice because it has a batch in
  // bucket 0 and another in bucket 2.
  for (const pv::CardBatch& batch : stage->cardBatches) {
    order += batch.name + (batch.bucket ? " " + std::to_string(*batch.bucket) : "") + ", ";
  }
  EXPECT_EQ(order, "stand, elm 0, oak 0, daisy 0, oak 2, ");
}

// What is left when a section is taken away, cut to half of its elements, or says another type.
TEST(stage_build, aDamagedSectionCostsOnlyItsFeature) {
  const World world;
  // gone erases the section, half lowers its element count, and doubles renames its type to f64.
  // The bytes themselves stay as they are in the last two.
  enum Damage { gone, half, doubles };
  struct Row {
    const char* name;
    Damage damage;
    // A plain function pointer, so the lambdas below may not capture anything.
    std::size_t (*left)(const SceneData&);
    std::size_t count;  // what left answers
    const char* note;   // a part of the one that is added; empty: none
  };
  const auto tiles = [](const SceneData& s) { return s.backdropTiles.size(); };
  const auto macro = [](const SceneData& s) { return s.backdropTiles.at(0).macro.texels.bytes; };
  const auto normals = [](const SceneData& s) { return s.ribbonTiles.at(0).normals.bytes; };
  // Two counts in one number: 0 says that both the road and its cobbles are gone, while 10 would
  // be a road alone and 1 cobbles alone.
  const auto roads = [](const SceneData& s) { return 10 * s.roadMeshes.size() + s.cobbleMeshes.size(); };
  const auto shoulders = [](const SceneData& s) { return s.shoulderMeshes.size(); };
  const auto cobbles = [](const SceneData& s) { return s.cobbleMeshes.size(); };
  const auto batches = [](const SceneData& s) { return s.cardBatches.size(); };
  const auto models = [](const SceneData& s) { return s.modelBatches.size(); };
  const auto drapes = [](const SceneData& s) { return s.drapes.size(); };
  const auto field = [](const SceneData& s) { return s.forestField.texture.texels.bytes; };
  const auto art = [](const SceneData& s) { return static_cast<std::size_t>(s.groundArt.mode); };
  const auto water = [](const SceneData& s) { return s.waterMeshes.size(); };
  const auto animals = [](const SceneData& s) { return s.animals.size(); };
  const Row rows[] = {
      {"bt/a/position", doubles, tiles, 0, "bt/a was left out"},
      {"bt/a/color", half, tiles, 0, "\"color\""},
      {"bt/a/macro", half, macro, 0, "macro"},
      {"rb/-3/index", half, normals, 48, ""},  // half of the triangles are land too
      {"rd/0/road/normal", gone, roads, 0, "rd/0/road"},
      {"rd/0/shoulder/position", gone, shoulders, 0, ""},
      {"rd/0/cobble/surf", half, cobbles, 0, "rd/0/cobble"},
      {"forest/plan/meta", gone, batches, 2, ""},
      {"forest/plan/cards/d", gone, batches, 2, "0 of 3 rows"},
      {"forest/plan/cards/x", half, batches, 3, "1 of 3 rows"},
      {"forest/plan/under/pick", half, models, 2, "1 of 2 rows"},
      {"scenery/drape/0/ridge/weights", half, drapes, 0, "ridge"},
      {"forest/field", half, field, 0, "forest/field"},
      {"art/ground", half, art, 0, "art/ground"},
      {"water/meta", gone, water, 0, ""},
      {"water/1/flow", half, water, 1, "water/1"},
      {"animals/meta", gone, animals, 0, "animals"},
      {"route", gone, tiles, 1, ""},
  };
  support::forEachRow(rows, [&](const Row& row) {
    // Each row needs a fresh package, since the damage is done to its sections in place.
    const auto pack = support::smallPackage();
    const auto at = pack->sections.find(row.name);
    // A misspelt section name ends this row here instead of passing as a section without effect.
    ASSERT_NE(at, pack->sections.end());
    if (row.damage == gone) pack->sections.erase(at);
    // The division drops the rest: three cards become one, which is where "1 of 3 rows" comes
    // from.
    if (row.damage == half) at->second.count /= 2;
    // An f64 takes the room of two four-byte numbers, so with half the count the size still fits
    // and the type alone is wrong.
    if (row.damage == doubles) at->second.type = "f64", at->second.count /= 2;
    const auto stage = world.content.build(pack, R"({"art": {}})");
    EXPECT_EQ(row.left(*stage), row.count);
    std::string notes;
    for (const std::string& note : stage->notes) {
      if (note.find("goat") == std::string::npos) notes += note + "\n";
    }
    // A row with an empty note demands that nothing was added. The search below then passes by
    // itself, because an empty text is found in every string.
    EXPECT_EQ(notes.empty(), *row.note == 0) << notes;
    EXPECT_NE(notes.find(row.note), std::string::npos) << notes;
  });
}

TEST(stage_build, withoutItsMainCardsAWorldSaysSo) {
  const support::TemporaryHome home;
  const support::SmallContent content(home.path());
  const char* look = R"({"experience": {"forest": {"assets": {"cards": "/textures/none"}}}})";
  try {
    (void)content.build(support::smallPackage(), look);
    // Reached when build returns without throwing. An exception of another type gets past the
    // catch below and fails the test as well.
    FAIL();
  } catch (const std::runtime_error& error) {
    EXPECT_STREQ(error.what(), "card set missing: /textures/none/cards.json");
  }
}

TEST(stage_build, aCopiedStageReadsTheSameBytes) {
  const World world;
  auto stage = world.content.build(support::smallPackage());
  // The copy has to come before the move, which may leave the stage without its contents.
  const SceneData copy = *stage;
  const SceneData moved = std::move(*stage);
  // With the stage destroyed, and the package passed as a temporary that the test does not keep,
  // the two scenes must hold on to the bytes themselves. The three reads below take one buffer of
  // each origin.
  stage.reset();
  for (const SceneData* scene : {&copy, &moved}) {
    const pv::TileMesh& tile = scene->backdropTiles.at(0);
    EXPECT_EQ(pv::readAt<pv::float3>(tile.positions, 3), (pv::float3{20, 5, 3}));  // the package's own
    EXPECT_EQ(pv::readAt<pv::float3>(tile.normals, 3), (pv::float3{0, 1, 0}));     // computed
    EXPECT_EQ(pv::readAt<std::uint32_t>(tile.colours, 3), 0xff646464u);            // converted
  }
}

}  // namespace
