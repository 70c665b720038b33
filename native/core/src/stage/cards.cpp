/*
 * Turns the plan tables of the package into batches of flat pictures on the stage, and the far
 * bands into drape meshes. Each layer reads its columns, groups its rows by distance bucket and
 * picture name, and hands the groups to addBatches, which looks up the card, fills what all
 * batches share and lets a callback set the rest. The callbacks read stage.look and
 * stage.groundArt while batches are being made, so both must be filled before these functions run.
 * Names without a card end up in stage.missingCards, and their instances are dropped.
 */
#include "cards.h"

#include <algorithm>

#include "card_set.h"
#include "look_values.h"
#include "mesh_sections.h"
#include "plan_table.h"
#include "pv/base/text.h"

namespace pv {
namespace {

constexpr float4 white = {1, 1, 1, 1};

// The same name can come up once for each bucket and layer, so it is looked for in the list first
// and noted a single time.
const Card* findCard(SceneData& stage, const CardSet& cards, const std::string& name, bool lit) {
  const Card* card = cards.find(name, lit);
  if (!card && std::ranges::find(stage.missingCards, name) == stage.missingCards.end()) {
    stage.missingCards.push_back(name);
  }
  return card;
}

// Calls f(card, batch) for each group in the order of bucket and name; f sets the rest of the batch.
template <typename F>
void addBatches(SceneData& stage, const CardSet& cards, bool lit, const std::vector<std::string>& names,
                std::vector<InstanceGroup> groups, F f) {
  // Sorting by the text of the name and not by its code keeps the order of batches independent of
  // how the plan numbered its dictionary. The key indexes names directly, so rows without a name
  // must be left out before grouping.
  std::ranges::sort(groups, {}, [&](const InstanceGroup& group) {
    return std::pair<std::int32_t, std::string_view>(group.key.bucket, names[group.key.what]);
  });
  for (InstanceGroup& group : groups) {
    const std::string& name = names[group.key.what];
    const Card* card = findCard(stage, cards, name, lit);
    // Skips f as well, so instances without a picture are not counted in the statistics.
    if (!card) continue;
    CardBatch batch;
    batch.texture = card->texture;
    batch.light = card->light;
    batch.name = name;
    batch.instances = std::move(group.instances);
    batch.bucket = group.key.bucket;
    batch.draw.tint = white;
    // The instances must be in the batch by now, because the callbacks count them. They may also
    // replace the white tint and the bucket set above.
    f(*card, batch);
    stage.cardBatches.push_back(std::move(batch));
  }
}

void count(SceneData& stage, const std::string& counter, const CardBatch& batch) {
  stage.statistics[counter] += static_cast<std::int32_t>(batch.instances.size());
}

// A word may stand anywhere in the name, so "spruce-full" and "spruce-flat" both match without
// entries of their own. The comparison minds upper and lower case.
bool isConifer(std::string_view name) {
  return std::ranges::any_of(
      std::initializer_list<std::string_view>{"spruce", "fir", "pine", "larch", "cedar", "hemlock",
                                              "krummholz", "conifer", "yew"},
      [&](std::string_view word) { return name.find(word) != std::string_view::npos; });
}

// Where a ground map colours the land, trees take its colours and not the look's.
void tintByArt(const GroundArt& art, CardBatch& batch) {
  // In other modes the batch keeps the tint that the look gave it.
  if (art.mode != 1) return;
  // Takes back the look's colour but keeps the fourth number, so this has to run after the caller
  // has set draw.tint.
  batch.draw.tint = with({1, 1, 1}, batch.draw.tint.w);
  const float3 tint = isConifer(batch.name) ? art.coniferTint : art.broadleafTint;
  batch.draw.c = {1, tint.x, tint.y, tint.z};
}

// --- forest ---

struct TreeSize {
  float scale = 1, sink = 0;  // sink: the share of a picture's height that lies below the ground
};

// One entry for each name of the dictionary, in its order, so that a row finds its size by its
// species code without handling text.
std::vector<TreeSize> treeSizes(const std::vector<std::string>& names, const Json& constants) {
  std::vector<TreeSize> sizes;
  for (const std::string& name : names) {
    // The variants of a tree share one entry in the constants: "larch-full" and "larch-flat" are
    // both looked up as "larch". Without an entry a tree keeps scale 1 and does not sink.
    const std::string base = replaceAll(replaceAll(name, "-full", ""), "-flat", "");
    sizes.push_back(
        {constants["cardScale"].get(base).numberOr(1), constants["extraSink"].get(base).numberOr(0)});
  }
  return sizes;
}

// Of the plants of middle height only the grown ones are pictures.
std::vector<bool> grownRows(const PlanTable& plan) {
  // An empty column gives an empty list, which plantLayer takes as leave to keep each row. In a
  // filled column a row without a kind counts as not grown.
  const DictColumn kinds = plan.optionalNames("kind");
  std::vector<bool> grown(kinds.codes.size());
  for (std::size_t i = 0; i < grown.size(); ++i) {
    grown[i] = kinds.codes[i] != noName && kinds.dict[kinds.codes[i]] != "young";
  }
  return grown;
}

// Adds one layer of the forest. Grouping is done within the layer, so a species that stands in two
// layers gets separate batches for each.
void plantLayer(SceneData& stage, const CardSet& cards, const std::string& layer) {
  PlanTable plan(*stage.pack, "forest/plan/" + layer, stage.notes);
  const auto x = plan.floats("x"), y = plan.floats("y"), z = plan.floats("z");
  const auto scale = plan.floats("scale"), distance = plan.floats("d");
  const DictColumn species = plan.names("species");
  if (plan.rows() == 0) return;
  const auto flip = plan.optionalBytes("flip");
  const auto tint = plan.optionalFloats("tint");
  const auto colours = plan.optionalColours("tintRGB");
  const auto grown = layer == "mid" ? grownRows(plan) : std::vector<bool>();

  const Json forest = stage.look["experience"]["forest"];
  const auto sizes = treeSizes(species.dict, stage.look["constants"]);
  auto groups = groupInstances(
      plan.rows(),
      [&](std::size_t i) -> std::optional<GroupKey> {
        // A row without a key joins no group. This also keeps noName from being used as an index
        // into the species names.
        if (species.codes[i] == noName || (!grown.empty() && !grown[i])) return std::nullopt;
        return GroupKey{bucketOf(distance[i]), species.codes[i]};
      },
      [&](std::size_t i) -> CardInstance {
        const TreeSize& tree = sizes[species.codes[i]];
        // With a cardScale of 1.2 and a row scale of 0.5 the size is 0.6; an extraSink of 0.1 then
        // lowers the foot by 0.06, so large trees sink further than small ones.
        const float size = tree.scale * scale[i], grey = tint.empty() ? 1 : tint[i];
        // A flipped picture is marked by the sign of the fourth number of its place, while the
        // size in the second vector stays positive.
        const bool flipped = !flip.empty() && flip[i] == 1;
        return {{x[i], y[i] - tree.sink * size, z[i], flipped ? -size : size},
                {size, 0, 0, 0},
                with(colourAt(colours, i, {grey, grey, grey}), 1)};
      });

  const float wind = forest["wind"].numberOr(1);
  const Json cardTint = forest["cardTint"];
  addBatches(stage, cards, isOn(forest["lit"]), species.dict, std::move(groups),
             [&](const Card& card, CardBatch& batch) {
               batch.draw.a = {card.frameW, card.frameH, card.footU, 0.0022f};
               batch.draw.b = {0, card.flat ? 1 : 0.62f, wind, 0};
               // If the look gives no list, the white from addBatches stays.
               if (cardTint.type() == Json::Array) batch.draw.tint = with(jsonColor(cardTint, {1, 1, 1}), 1);
               // Comes after the look's tint, since it overrides that colour where the ground map
               // rules.
               tintByArt(stage.groundArt, batch);
               batch.forest = true;
               count(stage, "forestCards", batch);
             });
}

// --- scenery ---

void placeLayer(SceneData& stage, const CardSet& cards, const std::string& layer, const Json& layerTint) {
  // Unlike the forest, these rows carry a yaw and an optional rise, and have neither flip nor
  // distance.
  PlanTable plan(*stage.pack, "scenery/plan/" + layer, stage.notes);
  const auto x = plan.floats("x"), y = plan.floats("y"), z = plan.floats("z");
  const auto scale = plan.floats("scale"), yaw = plan.floats("yaw");
  const DictColumn variants = plan.names("variant");
  if (plan.rows() == 0) return;
  const auto colours = plan.optionalColours("tint");
  const auto rise = plan.optionalFloats("rise");
  auto groups = groupInstances(
      plan.rows(),
      [&](std::size_t i) -> std::optional<GroupKey> {
        if (variants.codes[i] == noName) return std::nullopt;
        // One bucket for all rows, so each variant becomes a single batch however far apart its
        // pieces stand.
        return GroupKey{0, variants.codes[i]};
      },
      [&](std::size_t i) -> CardInstance {
        return {{x[i], y[i], z[i], scale[i]},
                {scale[i], yaw[i], rise.empty() ? 0 : rise[i], 0},
                with(colourAt(colours, i, {1, 1, 1}), 1)};
      });

  const float4 tint = with(jsonColor(layerTint, {1, 1, 1}), 1);
  const bool lit = isOn(stage.look["experience"]["scenery"]["lit"]);
  addBatches(stage, cards, lit, variants.dict, std::move(groups), [&](const Card& card, CardBatch& batch) {
    // The sway goes by the kind of card: least for a stand, most for a kind that is not named
    // here.
    const float sway = card.kind == "stand"   ? 0.0012f
                       : card.kind == "shrub" ? 0.02f
                       : card.kind == "clump" ? 0.06f
                                              : 0.08f;
    batch.draw.a = {card.frameW, card.frameH, 0.5f, sway};
    batch.draw.b = {1, 1, 1, 0};
    batch.draw.tint = tint;
    // Only stands take the colours of the ground map; the other kinds keep the tint of their
    // layer.
    if (card.kind == "stand") tintByArt(stage.groundArt, batch);
    batch.bucket.reset();  // seen from everywhere
    // The name of the layer, "stands" or "strips", doubles as the name of its counter.
    count(stage, layer, batch);
  });
}

// Loads a mesh for each band of each window. Window 3 with band "far" reads "scenery/drape/3/far"
// and, without a midBase, shows "/textures/midground/far.png", so bands of the same id share one
// picture across windows. Entries without a number or an id, and meshes that do not load, are
// passed over.
void hangDrapes(SceneData& stage, const Json& scenery) {
  const std::string folder = jsonStringOr(scenery["midBase"], "/textures/midground/");
  for (const Json& item : stage.pack->meta["sceneryDrapes"].items()) {
    const auto number = item["wi"].asInt();
    if (!number) continue;
    for (const Json& band : item["bands"].items()) {
      const auto id = band["bandId"].asString();
      if (!id) continue;
      auto drape =
          loadDrapeMesh(*stage.pack, "scenery/drape/" + std::to_string(*number) + "/" + *id, stage.notes);
      if (!drape) continue;
      drape->texture = folder + *id + ".png";
      drape->anchorD = item["window"]["anchorD"].numberOr(0);
      stage.drapes.push_back(std::move(*drape));
    }
  }
  stage.drapeTint = with(jsonColor(stage.look["constants"]["drapeTint"], {0.66f, 0.64f, 0.42f}), 1);
}

}  // namespace

// The three layers share one set of cards. Batches are sorted within a layer, and the layers
// follow one another in the order of this list.
void plantForest(SceneData& stage, Files& files) {
  if (!stage.pack->find("forest/plan/meta")) return;
  const CardSet cards(files, stage.look["experience"]["forest"]["assets"], "/textures/forest/cards/");
  for (const char* layer : {"cards", "trees3d", "mid"}) plantLayer(stage, cards, layer);
}

// Works like plantLayer, but takes sizes straight from the plan, with no constants for scale or
// sinking, and leaves the colours of the ground map aside.
void plantMeadow(SceneData& stage, Files& files) {
  if (!stage.pack->find("meadow/plan/meta")) return;
  const Json meadow = stage.look["experience"]["meadow"];
  const CardSet cards(files, meadow["assets"], "/textures/alpine/cards/");
  PlanTable plan(*stage.pack, "meadow/plan/cards", stage.notes);
  const auto x = plan.floats("x"), y = plan.floats("y"), z = plan.floats("z");
  const auto scale = plan.floats("scale"), distance = plan.floats("d");
  const DictColumn plants = plan.names("id");
  if (plan.rows() == 0) return;
  const auto flip = plan.optionalBytes("flip");
  const auto tint = plan.optionalFloats("tint");
  auto groups = groupInstances(
      plan.rows(),
      [&](std::size_t i) -> std::optional<GroupKey> {
        if (plants.codes[i] == noName) return std::nullopt;
        return GroupKey{bucketOf(distance[i]), plants.codes[i]};
      },
      [&](std::size_t i) -> CardInstance {
        const float size = scale[i], grey = tint.empty() ? 1 : tint[i];
        return {{x[i], y[i], z[i], !flip.empty() && flip[i] == 1 ? -size : size},
                {size, 0, 0, 0},
                {grey, grey, grey, 1}};
      });

  const float wind = meadow["wind"].numberOr(1);
  // The meadow's own rock tint goes first, then the one among the constants, then the fixed
  // colour.
  const float3 rockTint = meadow["rockTint"]
                              ? jsonColor(meadow["rockTint"], {1, 1, 1})
                              : jsonColor(stage.look["constants"]["rockTint"], {1.15f, 1.17f, 1.2f});
  addBatches(stage, cards, isOn(meadow["lit"]), plants.dict, std::move(groups),
             [&](const Card& card, CardBatch& batch) {
               batch.draw.a = {card.frameW, card.frameH, 0.5f, 0.02f};
               batch.draw.b = {0, 1, wind, 0};
               // Rocks are counted twice, under their own counter and among all meadow cards
               // below.
               if (card.kind == "rock") {
                 batch.draw.tint = with(rockTint, 1);
                 count(stage, "meadowRockCards", batch);
               }
               count(stage, "meadowCards", batch);
             });
}

void placeScenery(SceneData& stage, Files& files) {
  if (!stage.pack->find("scenery/plan/meta")) return;
  const Json scenery = stage.look["experience"]["scenery"];
  const std::string folder = jsonStringOr(scenery["cards"], "/textures/scenery/cards/");
  // Hands over just the "cards" entry of the assets, wrapped in an object of its own.
  const CardSet cards(files, Json::object().set("cards", scenery["assets"]["cards"]), folder);
  placeLayer(stage, cards, "stands", scenery["standTint"]);
  placeLayer(stage, cards, "strips", scenery["stripTint"]);
  hangDrapes(stage, scenery);
}

}  // namespace pv
