/*
 * Reads the manifest of each folder, loads the models that pass the filter and sorts them by kind
 * and id. The cheap checks on the manifest come first, so a model that is turned down is never
 * fetched.
 */
#include "model_catalogue.h"

#include <algorithm>

#include "pv/base/file.h"
#include "pv/world/files.h"

namespace pv {
namespace {

constexpr float mostTriangles = 12000;

bool holds(const std::vector<std::string>& texts, const std::string& text) {
  return std::ranges::find(texts, text) != texts.end();
}

std::shared_ptr<const ModelVariant> loadVariant(Files& files, const std::string& folder,
                                                const std::string& id) {
  auto glb = readFetched(files, folder + id + ".glb", false, GLB::load);
  if (!glb) return nullptr;
  auto variant = std::make_shared<ModelVariant>();
  variant->id = id;
  // The meshes must be taken before glb is moved into the variant on the next line.
  variant->meshes = glb->meshes();
  variant->glb = std::move(glb);
  for (const GLB::Mesh& mesh : variant->meshes) {
    variant->triangleCount += static_cast<std::int32_t>(mesh.indices.size() / 3);
  }
  return variant->meshes.empty() ? nullptr : variant;
}

}  // namespace

ModelCatalogue loadModelCatalogue(Files& files, const std::vector<std::string>& folders,
                                  const ModelFilter& filter) {
  ModelCatalogue catalogue;
  for (const std::string& name : folders) {
    const std::string folder = withTrailingSlash(name);
    const Json manifest = readJsonFile(files, folder + "manifest.json", true);
    for (const Json& entry : manifest.items()) {
      const auto id = entry["id"].asString(), kind = entry["kind"].asString();
      // Exactly 12000 triangles still pass, and an entry that gives no number counts as 0.
      if (!id || !kind || entry["tris"].numberOr(0) > mostTriangles) continue;
      // No list of kinds lets all through, while an empty list lets none through.
      if (filter.kinds && !holds(*filter.kinds, *kind)) continue;
      if (holds(filter.exclude, *id) || holds(filter.exclude, jsonStringOr(entry["source"], *id))) continue;
      // The kind's list is made only once a model has loaded, which keeps empty lists out of the
      // catalogue.
      if (auto variant = loadVariant(files, folder, *id)) catalogue[*kind].push_back(std::move(variant));
    }
  }
  for (auto& [kind, variants] : catalogue) {
    // Rows choose a variant by its place in this list, so the order must not hang on that of
    // folders. Equal ids keep the order in which they were loaded.
    std::ranges::stable_sort(variants, {},
                             [](const auto& variant) -> const std::string& { return variant->id; });
  }
  return catalogue;
}

}  // namespace pv
