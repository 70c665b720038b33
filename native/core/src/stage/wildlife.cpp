/*
 * Fills the scene with the animals of a pack and the models they need, and reads the field of tree
 * shade beside them. readWildlife takes the animals first, since the species found among them
 * decide which models are fetched. A species without a usable model leaves a note, and the rest
 * are still loaded.
 */
#include "wildlife.h"

#include <algorithm>
#include <set>

#include "look_values.h"
#include "mesh_sections.h"
#include "pv/base/file.h"
#include "pv/base/number.h"
#include "pv/world/files.h"
#include "pv/world/pack.h"

namespace pv {
namespace {

// Bounds the count from the manifest, which would otherwise set the length of the loop in
// readClip.
constexpr std::int32_t mostFrames = 1000;

// A frame without a node stays empty, so that the others keep their numbers.
std::vector<std::vector<GLB::Mesh>> readClip(const GLB& model, const std::string& name, const Json& frames) {
  // A missing count gives no frames, and 5000 gives 1000.
  const std::int32_t count = std::clamp(toInt32(frames.asNumber().value_or(0)), 0, mostFrames);
  std::vector<std::vector<GLB::Mesh>> clip;
  for (std::int32_t i = 0; i < count; ++i) clip.push_back(model.meshes(name + "-" + std::to_string(i)));
  return clip;
}

std::vector<AnimalLod> readLods(Files& files, const std::string& folder, const Json& kind) {
  std::vector<AnimalLod> lods;
  for (const Json& item : kind["lods"].items()) {
    const auto url = item["url"].asString();
    // A level without an address or with a model that can't be read is skipped; the other levels
    // still serve.
    auto model = url ? readFetched(files, folder + *url, false, GLB::load) : nullptr;
    if (!model) continue;
    AnimalLod lod;
    lod.maxM = item["maxM"].numberOr(600);
    // The numbers of frames belong to the kind, so they hold for all its levels.
    lod.walk = readClip(*model, "walk", kind["clips"]["walk"]);
    lod.graze = readClip(*model, "graze", kind["clips"]["graze"]);
    // The model is handed over last, as both clips are read through it.
    lod.model = std::move(model);
    lods.push_back(std::move(lod));
  }
  return lods;
}

}  // namespace

void readWildlife(SceneData& stage, Files& files) {
  const PackSection* rows = stage.pack->find("animals/rows");
  // A pack without animals is common enough to need no note.
  if (!rows) return;
  const Json meta = stage.pack->json("animals/meta");
  // A missing stride counts as 16, while a missing format is refused.
  if (jsonStringOr(meta["format"], "") != "pelvantir-animals/1" ||
      meta["stride"].asInt().value_or(16) != 16) {
    stage.notes.push_back("the animals were left out: their format is not known");
    return;
  }
  stage.animals = animals::readRows(rows->toFloats());
  stage.statistics["animals"] = static_cast<std::int32_t>(stage.animals.size());
  if (stage.animals.empty()) return;

  const std::string folder = withTrailingSlash(jsonStringOr(meta["assets"], "/assets/wildlife/"));
  const Json kinds = readJsonFile(files, folder + "manifest.json", true)["kinds"];
  // The set makes sure that a species is fetched once, however many of its animals there are.
  std::set<std::int32_t> present;
  for (const animals::Animal& animal : stage.animals) present.insert(animal.species);
  for (const std::int32_t species : present) {
    const std::string_view name = animals::species()[static_cast<std::size_t>(species)].name;
    auto lods = readLods(files, folder, kinds.get(name));
    if (lods.empty())
      stage.notes.push_back("no model of the animal " + std::string(name) + " in " + folder);
    else
      stage.animalModels[species] = std::move(lods);
  }
}

ForestField readForestField(const Pack& pack, std::vector<std::string>& notes) {
  // This is returned unchanged when the section or its picture is missing.
  ForestField field;
  const PackSection* section = pack.find("forest/field");
  if (!section) return field;
  const Json& entry = section->entry;
  const bool paged = isOn(entry["paged"]);
  // A paged field gives the size of its picture under other names than a plain one.
  const auto texture = pictureView(pack, "forest/field", paged ? "aW" : "W", paged ? "aH" : "H", notes);
  if (!texture) return field;
  const float width = static_cast<float>(texture->width), height = static_cast<float>(texture->height);
  const float pageSize = entry["T"].numberOr(64);
  field.texture = *texture;
  field.x0 = entry["x0"].numberOr(0);
  field.z0 = entry["z0"].numberOr(0);
  // Cells are held to at least 1 cm, which rules out a division by zero. The usual 2 m give 0.5
  // texels per metre.
  field.texelsPerMetre = 1 / std::max(0.01f, entry["cell"].numberOr(2));
  // A page size of 0 tells that the field has no pages. The two values below then hold the size in
  // texels instead of counts of pages.
  field.pageT = paged ? pageSize : 0;
  field.pagesAcross = paged ? entry["pw"].numberOr(1) : width;
  field.pagesDown = paged ? entry["ph"].numberOr(1) : height;
  field.invWidth = 1 / width;
  field.invHeight = 1 / height;
  field.rT = entry["rT"].numberOr(0);
  // Pages lie two texels farther apart than they are wide: 66 for a page of 64.
  field.pageStride = pageSize + 2;
  return field;
}

}  // namespace pv
