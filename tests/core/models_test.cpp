#include "pv/stage/stage_build.h"
#include "small_package.h"
#include "support.h"

namespace {

// "bucket model" of each batch, in their order.
std::string batchesOf(const pv::SceneData& stage) {
  std::string text;
  for (const pv::ModelBatch& batch : stage.modelBatches) {
    text += std::to_string(batch.bucket) + " " + batch.variant->id + ", ";
  }
  return text;
}

TEST(models, aRowPicksItsModel) {
  const support::TemporaryHome home;
  support::SmallContent content(home.path());
  content.addModels("assets/forest", "c shrub a shrub b shrub fern-a fern");
  struct Row {
    const char* name;
    support::SmallPlan plan;
    const char* batches;
  };
  const std::string under = "forest/plan/under", mid = "forest/plan/mid";
  const Row rows[] = {
      {"the first", {under, "kind", {"shrub"}, {{"pick", {0}}}}, "0 a, "},
      {"the middle", {under, "kind", {"shrub"}, {{"pick", {0.5f}}}}, "0 b, "},
      {"the last", {under, "kind", {"shrub"}, {{"pick", {0.999f}}}}, "0 c, "},
      {"past the last", {under, "kind", {"shrub"}, {{"pick", {1}}}}, "0 a, "},
      {"below the first", {under, "kind", {"shrub"}, {{"pick", {-7}}}}, "0 a, "},
      {"no number", {under, "kind", {"shrub"}, {{"pick", {NAN}}}}, "0 a, "},
      {"buckets sort as texts",
       {under, "kind", {"fern", "fern"}, {{"d", {400, 2000}}}},
       "10 fern-a, 2 fern-a, "},
      {"shrubs stand in for thickets", {mid, "kind", {"thicket", "fern"}, {}}, "0 a, "},
      {"only in the middle layer", {under, "kind", {"thicket"}, {}}, ""},
  };
  support::forEachRow(rows, [&](const Row& row) {
    tools::PackWriter writer;
    support::addPlan(writer, row.plan);
    EXPECT_EQ(batchesOf(*content.build(writer.open())), row.batches);
  });
}

TEST(models, rocksTakeTheLooksTintAndStandStill) {
  const support::TemporaryHome home;
  support::SmallContent content(home.path());
  content.addModels("assets/alpine", "s stone r rock f fern");
  tools::PackWriter writer;
  support::addPlan(writer, {"meadow/plan/near", "kind", {"stone", "rock", "fern"}, {}});
  const auto stage = content.build(writer.open(), R"({"experience": {"meadow": {"rockTint": [1, 2, 3]}},
      "constants": {"nearScale": {"fern": 4}}})");
  ASSERT_EQ(batchesOf(*stage), "0 f, 0 r, 0 s, ");
  const auto& [fern, rock, stone] =
      std::tie(stage->modelBatches[0], stage->modelBatches[1], stage->modelBatches[2]);
  EXPECT_EQ(fern.draw.tint, (pv::float4{1, 1, 1, 1}));
  EXPECT_FLOAT_EQ(fern.draw.a.y, 0.006f);
  EXPECT_EQ(fern.instances[0].position.w, 4);
  EXPECT_TRUE(rock.isRock);
  EXPECT_FALSE(stone.isRock);
  for (const pv::ModelBatch* batch : {&rock, &stone}) {
    EXPECT_EQ(batch->draw.tint, (pv::float4{1, 2, 3, 1}));
    EXPECT_EQ(batch->draw.a.y, 0);
  }
}

}  // namespace
