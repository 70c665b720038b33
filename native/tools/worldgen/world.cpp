#include "worldgen/world.h"

#include <cstdio>
#include <optional>
#include <stdexcept>
#include <vector>

#include "pv/base/file.h"
#include "pv/base/parallel.h"
#include "pv/base/sha256.h"
#include "worldgen/crown_cover.h"
#include "worldgen/documents.h"
#include "worldgen/features/animals.h"
#include "worldgen/features/environment.h"
#include "worldgen/features/lake.h"
#include "worldgen/features/stream.h"
#include "worldgen/features/venue.h"
#include "worldgen/ground_maps.h"
#include "worldgen/physical_road.h"
#include "worldgen/pictures.h"
#include "worldgen/planting.h"
#include "worldgen/road_mesh.h"
#include "worldgen/scenery.h"

namespace worldgen {
namespace {
constexpr float lowShare = 0.4f;

void write(const std::string& path, const void* bytes, std::size_t count) {
  pv::makeParentDirs(path);
  if (!pv::writeFile(path, bytes, count)) throw std::runtime_error("cannot write " + path);
}

void writeDocument(const std::string& path, const pv::Json& document) {
  const std::string text = document.dump(1);
  write(path, text.data(), text.size());
}

void addPlans(const Preset& preset, const Planting& planting, const Plan& stands, const Plan& fences,
              float share, tools::PackWriter& pack) {
  // A plan is only read beside a section of this name.
  for (const char* part : {"forest", "meadow", "scenery"}) {
    pack.addJson(std::string(part) + "/plan/meta", pv::Json::object().set("version", 1));
  }
  for (const Plan* plan : planting.plans()) plan->write(preset, share, pack);
  stands.write(preset, share, pack);
  fences.write(preset, 1, pack);
  CrownCover(preset.road, planting.trees.rows).write(preset.shift, pack);
}

// The folder named after a version holds that version's packages; those of older ones go.
void removeOtherVersions(const std::string& folder, const std::string& version) {
  for (const pv::FolderEntry& entry : pv::listFolder(folder)) {
    if (!entry.folder || entry.name == version) continue;
    const std::string old = pv::joinPath(folder, entry.name);
    for (const char* name : {"world.bin", "world-low.bin"}) (void)pv::removeFile(pv::joinPath(old, name));
    (void)pv::removeEmptyFolder(old);
  }
}

// Answers the route document.
pv::Json build(const Preset& preset, const std::string& folder, const Options& options) {
  const Land land(preset);
  checkRoad(preset, land);

  tools::PackWriter pack;
  Preset ridden = preset;
  std::vector<std::string> needs;
  std::optional<Passes> passes;
  if (options.outAndBack) passes = outAndBack(preset.road);
  if (options.laps > 0) passes = inLaps(preset.road, options.laps);
  if (passes) {
    ridden.road = passes->ridden;
    needs.push_back("physical-roads");
    if (passes->laps) needs.push_back("venue");
    addPasses(preset, *passes, pack);
  }
  pv::Json route = routeDocument(ridden);
  if (passes) route.set("physical", passes->traversals);
  pack.addJson("route", route);
  const GroundMesh surface(preset, land);
  std::size_t triangles = surface.write(pack);
  triangles += addRoad(preset, pack);
  Planting planting = plantLand(preset, land, surface);
  if (preset.painted) strewBoulders(preset, land, surface, planting.rocks);
  const Plan stands = plantStands(preset, land, surface);
  const Plan fences = setFences(preset, land, surface, planting.rocks);
  addPlans(preset, planting, stands, fences, 1, pack);
  addTreelines(preset, land, surface, pack);
  addGroundMap(preset, land, pack);
  if (preset.lake) {
    addLake(land, surface, preset.road, preset.shift, pack);
    addJetty(preset, land, pack);
  }
  if (land.stream()) {
    land.stream()->write(preset, pack);
    addBridge(preset, land, pack);
  }
  if (preset.painted) addEnvironment(preset, land, surface, planting, pack);
  if (preset.animals) addAnimals(preset, land, pack);
  if (preset.venue) addVenue(preset, land, passes ? passes->laps : pv::Json(), pack);

  std::vector<PackageFile> files;
  std::vector<pv::Bytes> contents = {pack.bytes()};
  if (options.low) {
    tools::PackWriter low;
    addPlans(preset, planting, stands, fences, lowShare, low);
    contents.push_back(low.bytes());
  }
  for (const pv::Bytes& bytes : contents) {
    files.push_back({files.empty() ? "world.bin" : "world-low.bin", pv::sha256Hex(bytes.data(), bytes.size()),
                     static_cast<std::int64_t>(bytes.size())});
  }
  const std::string version = files[0].sha256.substr(0, 8);
  for (std::size_t i = 0; i < files.size(); ++i) {
    write(pv::joinPath(folder, version, files[i].name), contents[i].data(), contents[i].size());
  }
  writeDocument(pv::joinPath(folder, "manifest.json"), manifestDocument(preset, files, needs));
  writeDocument(pv::joinPath(folder, "route.json"), route);
  writeDocument(pv::joinPath(folder, "look.json"),
                lookDocument(preset, options.art, passes ? passes->traversals : pv::Json()));
  if (!options.shortRoad)
    makePictures(preset, land, pv::joinPath(options.pictures, preset.id + ".jpg"), folder);
  removeOtherVersions(folder, version);

  std::printf(
      "%s: %.1f km, %.0f m up, %zu triangles, %zu trees, %zu tufts, %zu plants and rocks, %zu stands, %.1f "
      "MB\n",
      preset.id.c_str(), preset.road.length() / 1000, route["elevationGain"].asNumber().value_or(0),
      triangles, planting.trees.rows.size(), planting.grass.rows.size(),
      planting.herbs.rows.size() + planting.rocks.rows.size(), stands.rows.size(),
      static_cast<double>(files[0].bytes) / 1e6);
  return route;
}
}  // namespace

void makeWorld(const std::string& presetName, const std::string& folder, const Options& options) {
  auto preset = findPreset(presetName, options.seed);
  if (!preset) throw std::runtime_error("no preset " + presetName);
  preset->id = pv::fileName(folder.ends_with('/') ? folder.substr(0, folder.size() - 1) : folder);
  if (options.laps > 0 && !preset->road.closed) throw std::runtime_error(presetName + " is no loop");
  if (options.shortRoad) makeShort(*preset, options.laps > 0);
  preset->venue |= options.laps > 0;
  for (const std::string& name : options.features) addFeature(*preset, name);
  build(*preset, folder, options);
}

void makeShippedWorlds(const std::string& content, const std::string& looks, const std::string& pictures) {
  const std::vector<std::string> ids = shippedWorlds();
  std::vector<Preset> presets;
  for (const std::string& id : ids) presets.push_back(*findPreset(id));
  std::vector<pv::Json> routes(ids.size()), entries, stageRoutes;
  Options options;
  options.low = true;
  options.pictures = pictures;
  const std::string worlds = pv::joinPath(content, "worlds");
  pv::parallelFor(static_cast<int>(ids.size()), [&](int i) {
    const auto at = static_cast<std::size_t>(i);
    routes[at] = build(presets[at], pv::joinPath(worlds, ids[at]), options);
  });

  std::vector<Preset> stages;
  for (std::size_t i = 0; i < ids.size(); ++i) {
    entries.push_back(catalogueEntry(presets[i], routes[i]));
    if (!presets[i].collection.empty()) stages.push_back(presets[i]), stageRoutes.push_back(routes[i]);
  }
  const pv::Json catalogue = catalogueDocument(entries);
  writeDocument(pv::joinPath(worlds, "catalog.json"), catalogue);
  writeDocument(pv::joinPath(looks, "catalog.json"), catalogue);
  const pv::Json collection = collectionDocument(stages, stageRoutes);
  writeDocument(pv::joinPath(worlds, "collections", stages[0].collection + ".json"), collection);
  writeDocument(pv::joinPath(worlds, "collections/index.json"), collectionsIndex(collection));
}

}  // namespace worldgen
