#include "worldgen/test_entries.h"

#include <stdexcept>
#include <vector>

#include "pv/base/file.h"
#include "pv/world/files.h"
#include "pv/world/world_documents.h"
#include "worldgen/documents.h"
#include "worldgen/world.h"

namespace worldgen {
namespace {

using pv::Json;

constexpr const char* notHere = "Not on this PC";

void write(const std::string& path, const Json& document) {
  pv::makeParentDirs(path);
  if (!pv::writeFile(path, document.dump(1))) throw std::runtime_error("cannot write " + path);
}

void copy(const std::string& from, const std::string& to) {
  pv::Bytes bytes;
  pv::makeParentDirs(to);
  if (!pv::readFile(from, bytes) || !pv::writeFile(to, bytes.data(), bytes.size()))
    throw std::runtime_error("cannot copy " + from + " to " + to);
}

double sum(const std::vector<Json>& worlds, const char* key) {
  double all = 0;
  for (const Json& world : worlds) all += world[key].asNumber().value_or(0);
  return all;
}

Json entry(const std::string& id, const std::string& title, const std::string& location) {
  return Json::object().set("id", id).set("title", title).set("location", location);
}

void addPictures(Json& world, const std::string& id) {
  world.set("card", pv::worldPath(id, "card.jpg")).set("cardSmall", pv::worldPath(id, "card-small.jpg"));
}

// The whole of a journey as one road.
Json course(const std::vector<Json>& stages) {
  Json world = entry("marl-valley-all", "Marl Valley: Old Mill to Kestrel Pass", "Marl Valley");
  world.set("blurb", "Both stages in one ride.");
  for (const char* key : {"distanceM", "ascentM"}) world.set(key, sum(stages, key));
  addPictures(world, "marl-valley-2");
  Json ids = Json::array();
  for (const Json& stage : stages) ids.push(stage["id"]);
  return world.set("stages", ids);
}

// Its package is on no server.
Json announced(const std::string& worlds, const std::string& id, const std::string& title,
               const std::string& like) {
  Json packages = Json::array();
  packages.push(Json::object()
                    .set("name", "world.bin")
                    .set("url", pv::worldPath(id, "0/world.bin"))
                    .set("bytes", 48e6));
  write(pv::joinPath(worlds, id, "manifest.json"),
        Json::object().set("id", id).set("name", title).set("version", "0").set("packages", packages));
  for (const char* picture : {"card.jpg", "card-small.jpg"})
    if (pv::isFile(pv::joinPath(worlds, like, picture)))
      copy(pv::joinPath(worlds, like, picture), pv::joinPath(worlds, id, picture));
  Json world = entry(id, title, notHere);
  addPictures(world, id);
  return world.set("distanceM", 42000).set("ascentM", 380).set("summitM", 512);
}

}  // namespace

void addTestEntries(const std::string& content, const std::string& looks, const std::string& programLooks) {
  const std::string worlds = pv::joinPath(content, "worlds"),
                    catalogue = pv::joinPath(worlds, "catalog.json");
  const Json before = pv::readJsonFile(catalogue);
  std::vector<Json> entries, stages;
  for (const Json& world : before["worlds"].items()) {
    if (world["stages"] || pv::jsonStringOr(world["location"], "") == notHere) continue;  // of an earlier run
    entries.push_back(world);
    if (pv::jsonStringOr(world["collectionId"], "") == "marl-valley") stages.push_back(world);
  }
  entries.push_back(course(stages));
  entries.push_back(
      announced(worlds, "paris-roubaix-5", "Paris–Roubaix 5: the last cobbles", "marl-valley-1"));
  entries.push_back(announced(worlds, "six-gap-4", "Six Gap 4: Neels Gap", "six-gap-choestoe"));
  entries.push_back(
      entry("snowed-in", "A road under snow", notHere).set("requires", Json::array().push("snow")));
  for (const std::string& path : {catalogue, pv::joinPath(looks, "catalog.json")})
    write(path, catalogueDocument(entries));

  Options options;
  options.shortRoad = options.outAndBack = true;
  makeWorld("six-gap-choestoe", pv::joinPath(worlds, "there-and-back"), options);
  const Json route = pv::readJsonFile(pv::joinPath(worlds, "there-and-back/route.json"));
  Json native = entry("there-and-back", "There and back", "Southern Appalachians");
  native.set("distanceM", route["totalDistance"]).set("ascentM", route["elevationGain"]);
  native.set("requires", Json::array().push("physical-roads"));
  write(pv::joinPath(looks, "catalog-native.json"), catalogueDocument({native}));
  copy(pv::joinPath(programLooks, "gpx-ribbon.json"), pv::joinPath(looks, "gpx-ribbon.json"));
}

}  // namespace worldgen
