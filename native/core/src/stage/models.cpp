/*
 * Turns the rows of the forest and meadow plans into batches of model instances in the stage.
 * placeUndergrowth and placePlants each load a catalogue, describe their two tables as ModelPlans
 * and call placePlan for both. placePlan matches the kinds of a table with the catalogue, groups
 * rows by distance bucket, kind and variant, and appends one batch a group. keepRocks can only
 * thin out the batches once both have run.
 */
#include "models.h"

#include <algorithm>

#include "look_values.h"
#include "model_catalogue.h"
#include "plan_table.h"

namespace pv {
namespace {

// How the rows of one plan become models.
struct ModelPlan {
  std::string table;
  // Only a reference: the catalogue must outlive the plan. The batches hold their variants by
  // shared pointer and do not need it.
  const ModelCatalogue& catalogue;
  Json scales;  // kind to factor
  float wind = 0;
  std::optional<float3> rockTint;
  std::string onlyKind;    // empty: all
  std::string substitute;  // the kind that gives its models where onlyKind has none
};

const std::vector<std::shared_ptr<const ModelVariant>>* variantsOf(const ModelPlan& plan,
                                                                   const std::string& kind) {
  if (!plan.onlyKind.empty() && kind != plan.onlyKind) return nullptr;
  auto found = plan.catalogue.find(kind);
  // The substitute steps in only for onlyKind itself. With onlyKind "thicket" and no thickets in
  // the catalogue, thicket rows take shrubs, while shrub rows are still skipped above.
  if (found == plan.catalogue.end() && !plan.onlyKind.empty()) found = plan.catalogue.find(plan.substitute);
  return found == plan.catalogue.end() ? nullptr : &found->second;
}

// pick lies from 0 to 1; its end is the first again.
std::size_t chooseVariant(float pick, std::size_t count) {
  if (!std::isfinite(pick) || pick < 0) return 0;
  // With 3 variants a pick of 0.5 gives floor(1.5) = 1, and a pick of 1 gives 3 % 3 = 0. count
  // must not be 0, which holds for lists from the catalogue.
  return static_cast<std::size_t>(toInt64(std::floor(static_cast<float>(count) * pick))) % count;
}

// Everything of one model, as one number: its kind and which of the kind's variants it is.
constexpr std::uint32_t variantBits = 16;
std::uint32_t kindOf(const InstanceGroup& group) {
  // Kind 2 with variant 5 is packed as 2 x 65536 + 5 = 131077; the shift gives back 2 and the mask
  // in variantOf gives 5. A variant number of 65536 or more would spill into the kind.
  return group.key.what >> variantBits;
}
std::size_t variantOf(const InstanceGroup& group) {
  return group.key.what & ((1u << variantBits) - 1);
}

std::int32_t placePlan(SceneData& stage, const ModelPlan& plan) {
  PlanTable table(*stage.pack, plan.table, stage.notes);
  const auto x = table.floats("x"), y = table.floats("y"), z = table.floats("z");
  const auto scale = table.floats("scale"), distance = table.floats("d"), pick = table.floats("pick");
  const DictColumn kinds = table.names("kind");
  // Checked after all required columns, since each of them may lower the row count. The optional
  // ones follow because they are measured against the final count.
  if (table.rows() == 0) return 0;
  const auto yaw = table.optionalFloats("yaw"), tilt = table.optionalFloats("tilt");

  // Both lists run parallel to kinds.dict, so that a row's code finds its variants and its factor
  // without a search by name.
  std::vector<const std::vector<std::shared_ptr<const ModelVariant>>*> variants;
  std::vector<float> factors;
  for (const std::string& kind : kinds.dict) {
    variants.push_back(variantsOf(plan, kind));
    factors.push_back(plan.scales.get(kind).numberOr(1));
  }
  auto groups = groupInstances(
      table.rows(),
      [&](std::size_t i) -> std::optional<GroupKey> {
        const std::uint32_t kind = kinds.codes[i];
        // Rows without a known kind, or whose kind has no models here, are left out.
        if (kind == noName || !variants[kind]) return std::nullopt;
        const auto variant = static_cast<std::uint32_t>(chooseVariant(pick[i], variants[kind]->size()));
        return GroupKey{bucketOf(distance[i]), kind << variantBits | variant};
      },
      [&](std::size_t i) -> CardInstance {
        // The row's scale is multiplied by that of its kind: 0.8 with a factor of 1.5 gives 1.2. A
        // row without a kind has no factor, so this must run only for rows that were given a key.
        return {{x[i], y[i], z[i], factors[kinds.codes[i]] * scale[i]},
                {yaw.empty() ? 0 : yaw[i], tilt.empty() ? 0 : tilt[i], 0, 0}};
      });

  // By text: bucket 10 comes before bucket 2.
  const auto model = [&](const InstanceGroup& group) { return (*variants[kindOf(group)])[variantOf(group)]; };
  std::ranges::stable_sort(groups, {}, [&](const InstanceGroup& group) {
    return std::to_string(group.key.bucket) + "|" + model(group)->id + "|" + kinds.dict[kindOf(group)];
  });
  std::int32_t placed = 0;
  for (InstanceGroup& group : groups) {
    const std::string& kind = kinds.dict[kindOf(group)];
    ModelBatch batch;
    batch.isRock = kind == "rock" || kind == "boulder";
    // Stones stand still and take the rock tint like rocks, but do not count as isRock, so
    // keepRocks removes them.
    const bool stony = batch.isRock || kind == "stone";
    batch.draw.a.y = stony ? 0 : plan.wind;
    batch.draw.tint = with(stony ? plan.rockTint.value_or(float3{1, 1, 1}) : float3{1, 1, 1}, 1);
    batch.bucket = group.key.bucket;
    batch.variant = model(group);
    batch.instances = std::move(group.instances);
    // Counted before the batch is moved into the stage.
    placed += static_cast<std::int32_t>(batch.instances.size());
    stage.modelBatches.push_back(std::move(batch));
  }
  return placed;
}

// None when this is no list, or holds anything but texts.
std::optional<std::vector<std::string>> textsOf(const Json& list) {
  if (list.type() != Json::Array) return std::nullopt;
  std::vector<std::string> texts;
  for (const Json& item : list.items()) {
    const auto text = item.asString();
    // One item of another type spoils the whole list, and the callers then use their default. An
    // empty list is a valid answer and stays empty.
    if (!text) return std::nullopt;
    texts.push_back(*text);
  }
  return texts;
}

void placeUndergrowth(SceneData& stage, Files& files) {
  const Json forest = stage.look["experience"]["forest"];
  const std::string folder = jsonStringOr(forest["assets"]["under"], "/assets/forest/");
  const ModelCatalogue catalogue = loadModelCatalogue(files, {folder}, {});
  // Of the mid table only thickets are placed here, with shrubs in their stead where the catalogue
  // has none.
  ModelPlan mid{.table = "forest/plan/mid",
                .catalogue = catalogue,
                .scales = stage.look["constants"]["underScale"],
                .wind = forest["wind"].numberOr(1) * 0.004f,
                .rockTint = {},
                .onlyKind = "thicket",
                .substitute = "shrub"};
  ModelPlan under = mid;
  under.table = "forest/plan/under";
  // Now all kinds pass. The substitute stays set but has no effect while onlyKind is empty.
  under.onlyKind.clear();
  const std::int32_t thickets = placePlan(stage, mid);
  stage.statistics["under"] = thickets + placePlan(stage, under);
}

void placePlants(SceneData& stage, Files& files) {
  const Json meadow = stage.look["experience"]["meadow"], assets = meadow["assets"];
  ModelFilter filter;
  filter.exclude = textsOf(assets["exclude"]).value_or(std::vector<std::string>());
  // Sets an empty list in place of none, which would mean all kinds. Only kinds named by the two
  // tables are then loaded; names that occur twice do no harm.
  filter.kinds.emplace();
  for (const char* table : {"meadow/plan/near", "meadow/plan/rocks"}) {
    const auto kinds = stage.pack->dictColumn(table, "kind");
    if (kinds) filter.kinds->insert(filter.kinds->end(), kinds->dict.begin(), kinds->dict.end());
  }
  const auto folders = textsOf(assets["models"]).value_or(std::vector<std::string>{"/assets/alpine/"});
  const ModelCatalogue catalogue = loadModelCatalogue(files, folders, filter);

  const Json rockTint = assets["rockTint"] ? assets["rockTint"] : meadow["rockTint"];
  ModelPlan near{.table = "meadow/plan/near",
                 .catalogue = catalogue,
                 .scales = stage.look["constants"]["nearScale"],
                 .wind = meadow["wind"].numberOr(1) * 0.006f,
                 .rockTint = {},
                 .onlyKind = {},
                 .substitute = {}};
  // Must come before the copy for the rocks, which takes the tint along.
  if (rockTint) near.rockTint = jsonColor(rockTint, {1, 1, 1});
  ModelPlan rocks = near;
  rocks.table = "meadow/plan/rocks";
  // Whatever kind stands in the rocks table, it does not sway.
  rocks.wind = 0;
  const std::int32_t plants = placePlan(stage, near);
  stage.statistics["plants"] = plants + placePlan(stage, rocks);
}

// Where the environment grows its own plants, only the rocks stay, in its colour.
void keepRocks(SceneData& stage) {
  // Goes over the batches of the whole stage, undergrowth included.
  std::erase_if(stage.modelBatches, [](const ModelBatch& batch) { return !batch.isRock; });
  for (ModelBatch& batch : stage.modelBatches) {
    const float4& tint = batch.draw.tint;
    // Multiplies the tint from the look instead of replacing it, and leaves w as it was.
    batch.draw.tint = with(float3{tint.x, tint.y, tint.z} * stage.environment.rockTint, tint.w);
  }
}

}  // namespace

void placeModels(SceneData& stage, Files& files) {
  const auto has = [&](const char* table) { return stage.pack->rowCount(table) > 0; };
  // A catalogue is loaded only if one of its tables has rows.
  if (has("forest/plan/under") || has("forest/plan/mid")) placeUndergrowth(stage, files);
  if (has("meadow/plan/near") || has("meadow/plan/rocks")) placePlants(stage, files);
  if (stage.environment.hidesForest && stage.environment.hidesMeadow) keepRocks(stage);
  // Counted last, so that batches removed by keepRocks are not included.
  stage.statistics["modelBatches"] = static_cast<std::int32_t>(stage.modelBatches.size());
}

}  // namespace pv
