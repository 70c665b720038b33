/*
 * Turns a path into a Road, whichever of four things it names. openRoad tells them apart: a folder
 * leads through its manifest to a package, ".gpx" is imported, ".json" is read as a route
 * document, and anything else is opened as a package. Failures to find or read these are thrown as
 * std::runtime_error.
 */
#include "road.h"

#include <stdexcept>

#include "pv/base/file.h"
#include "pv/route/gpx_document.h"
#include "pv/world/files.h"
#include "pv/world/pack.h"
#include "pv/world/package_tiers.h"
#include "pv/world/world_documents.h"

// A world's folder may stand anywhere, so the part of the URL behind the world's own folder counts.
std::string packageInFolder(const std::string& folder, int pass) {
  const auto manifest = pv::readManifest(pv::readJsonFile(pv::joinPath(folder, "manifest.json")));
  const std::string prefix = pv::worldPath(manifest.id, "");
  for (const pv::PackageEntry& entry : manifest.packages) {
    // The first entry whose tier equals the pass wins. Pass 1 asks with the low tier, other passes
    // with the high one.
    if (pv::packageTier(entry, pass == 1 ? pv::DetailTier::low : pv::DetailTier::high) != pass) continue;
    // A URL under the world's own path loses that prefix and the rest is looked up in the folder;
    // for another URL the entry's name serves.
    return pv::joinPath(folder, entry.url.starts_with(prefix) ? entry.url.substr(prefix.size()) : entry.name);
  }
  throw std::runtime_error(folder + ": no manifest.json that names a package");
}

namespace {

Road roadOfPackage(const std::string& path) {
  Road road;
  road.pack = pv::Pack::open(path);
  road.document = road.pack->json("route");
  road.road =
      pv::buildPackageRoad(*road.pack, road.document, pv::PhysicalRoads::use, pv::roadMeshCentre(*road.pack));
  return road;
}

}  // namespace

pv::ImportedRoute importGpxFile(const std::string& path) {
  pv::Bytes bytes;
  if (!pv::readFile(path, bytes)) throw std::runtime_error("cannot read " + path);
  return pv::importGpxRoute({reinterpret_cast<const char*>(bytes.data()), bytes.size()}, pv::fileName(path));
}

Road openRoad(const std::string& path) {
  if (pv::isFolder(path)) {
    Road road = roadOfPackage(packageInFolder(path));
    // The surfaces stand in the folder's look.json, so a package opened by itself goes without
    // this step.
    const pv::Json look = pv::readJsonFile(pv::joinPath(path, "look.json"));
    road.road.line.surfaces = pv::roadSurfaces(look.get("experience").get("road").get("surfaces"));
    return road;
  }
  Road road;
  if (pv::fileExtension(path) == ".gpx") {
    road.imported = importGpxFile(path);
    road.document = pv::routeDocument(*road.imported);
    road.road.line = pv::routeLineFromDocument(road.imported->samples, pv::Json::object(), {});
    return road;
  }
  if (pv::fileExtension(path) != ".json") return roadOfPackage(path);

  road.document = pv::readJsonFile(path);
  if (!road.document) throw std::runtime_error("cannot read " + path);
  // The origin comes first because the line is laid out relative to it.
  road.road.origin = pv::originForRoute({}, road.document);
  road.road.line = pv::routeLineFromDocument({}, road.document, road.road.origin);
  return road;
}
