/*
 * Small packages with a tree plan are built in memory and loaded together with a look and a card
 * set from a temporary home. The first test checks, row by row, which texture, position and
 * distance bucket a planted tree ends up with. The second checks how several trees share one
 * batch, and which of the competing colours win.
 */
#include "small_package.h"
#include "support.h"

namespace {

// One row each: what the look, the card set and the plan say becomes one instance of one batch.
TEST(cards, aRowBecomesAnInstance) {
  const support::TemporaryHome home;
  support::SmallContent content(home.path());
  // "b" exists only as its full version and "a" also as a flat one, so the rows can tell which
  // file is chosen for a name.
  content.addCards("textures/forest/cards",
                   R"({"id": "a", "file": "a.png"}, {"id": "a-flat", "file": "a-flat.png", "flat": true},
      {"id": "fir", "file": "fir.png", "footU": 0.4, "frameW": 2}, {"id": "b-full", "file": "b-full.png"})");
  struct Row {
    const char* name;
    support::SmallPlan plan;
    const char* look;
    const char* texture;  // empty: no batch
    pv::float4 position;
    std::int32_t bucket;
  };
  const std::string plan = "forest/plan/cards", mid = "forest/plan/mid";
  // Positions hold the scale in w, and columns that a row doesn't give come out as 1. Buckets
  // round down, so -0.5 m falls into -1 and not into 0 with the trees after the start. In the sunk
  // row, settings under "b" also apply to "b-full", and the sinking grows with the scale: 1 - 0.5
  // * 3 = -0.5.
  const Row rows[] = {
      {"plain", {plan, "species", {"a"}, {{"x", {4}}, {"scale", {2}}}}, "{}", "a.png", {4, 1, 1, 2}, 0},
      {"far", {plan, "species", {"fir"}, {{"d", {450}}}}, "{}", "fir.png", {1, 1, 1, 1}, 2},
      {"before the start", {plan, "species", {"fir"}, {{"d", {-0.5f}}}}, "{}", "fir.png", {1, 1, 1, 1}, -1},
      {"lit",
       {plan, "species", {"a"}, {}},
       R"({"experience": {"forest": {"lit": true}}})",
       "a-flat.png",
       {1, 1, 1, 1},
       0},
      {"only the full one", {plan, "species", {"b"}, {}}, "{}", "b-full.png", {1, 1, 1, 1}, 0},
      {"scaled and sunk by its plain name",
       {plan, "species", {"b-full"}, {}},
       R"({"constants": {"cardScale": {"b": 3}, "extraSink": {"b": 0.5}}})",
       "b-full.png",
       {1, -0.5f, 1, 3},
       0},
      {"unknown", {plan, "species", {"c"}, {}}, "{}", "", {}, 0},
      {"grown", {mid, "species", {"a"}, {}}, "{}", "a.png", {1, 1, 1, 1}, 0},
  };
  support::forEachRow(rows, [&](const Row& row) {
    tools::PackWriter writer;
    writer.addJson("forest/plan/meta", pv::Json::object());
    support::addPlan(writer, row.plan);
    const auto stage = content.build(writer.open(), row.look);
    // An unknown species gives no batch but is reported by name. The return leaves only this row's
    // function.
    if (!*row.texture) {
      EXPECT_TRUE(stage->cardBatches.empty());
      EXPECT_EQ(stage->missingCards, std::vector<std::string>{"c"});
      return;
    }
    ASSERT_EQ(stage->cardBatches.size(), 1u);
    const pv::CardBatch& batch = stage->cardBatches[0];
    EXPECT_EQ(batch.texture, std::string("/textures/forest/cards/") + row.texture);
    EXPECT_EQ(batch.bucket, row.bucket);
    EXPECT_EQ(batch.instances[0].position, row.position);
    EXPECT_TRUE(batch.forest);
  });
}

TEST(cards, coloursMirroringAndYoungTrees) {
  const support::TemporaryHome home;
  const support::SmallContent content(home.path());
  tools::PackWriter writer;
  writer.addJson("forest/plan/meta", pv::Json::object());
  // Three oaks in one plan, with a grey tint each; the columns added below refine them row by row.
  support::addPlan(writer,
                   {"forest/plan/mid", "species", {"oak", "oak", "oak"}, {{"tint", {0.5f, 0.6f, 0.7f}}}});
  writer.add("forest/plan/mid/flip", std::vector<std::uint8_t>{0, 1, 0});
  writer.add("forest/plan/mid/tintRGB", std::vector<float>{1, 2, 3, 4, 5, 6, 7, 8, 9}, {.width = 3});
  // A 1 marks a row without a value. The second oak therefore ignores its 4, 5, 6 and falls back
  // to its grey tint of 0.6.
  writer.add("forest/plan/mid/tintRGB#null", std::vector<std::uint8_t>{0, 1, 0});
  // Kinds are indices into the dictionary, so the third oak is young and gets no card. That leaves
  // two instances.
  writer.add("forest/plan/mid/kind", std::vector<std::uint16_t>{0, 0, 1}, {.dict = {"grown", "young"}});
  // A ground map brings the colours of trees along.
  writer.add("art/ground", std::vector<std::uint8_t>(64), {.entry = pv::Json::parse(R"({"W": 4, "H": 4})")});
  const auto stage = content.build(writer.open(), R"({"art": {"trees": {"broadleaf": [0.1, 0.2, 0.3]}},
      "experience": {"forest": {"cardTint": [9, 9, 9]}}})");
  ASSERT_EQ(stage->cardBatches.size(), 1u);
  const pv::CardBatch& oaks = stage->cardBatches[0];
  ASSERT_EQ(oaks.instances.size(), 2u);
  EXPECT_EQ(oaks.instances[0].tint, (pv::float4{1, 2, 3, 1}));
  EXPECT_EQ(oaks.instances[1].tint, (pv::float4{0.6f, 0.6f, 0.6f, 1}));
  // A flipped card is mirrored by a negative scale.
  EXPECT_EQ(oaks.instances[1].position.w, -1);
  // With a ground map the look's cardTint of nines isn't used. The broadleaf colour goes along in
  // c instead, behind a leading 1.
  EXPECT_EQ(oaks.draw.tint, (pv::float4{1, 1, 1, 1}));
  EXPECT_EQ(oaks.draw.c, (pv::float4{1, 0.1f, 0.2f, 0.3f}));
}

}  // namespace
