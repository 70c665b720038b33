/*
 * Reads bridges and venues from a world pack into boxes, materials and ready meshes. Both go
 * through readStructures, which checks the form before it writes anything, and hands back the
 * metadata so that each caller can pick out its own extras: spans for bridges; name, groups and
 * lap plan for venues. A pack without the sections gives empty data, not an error.
 */
#include "pv/stage/structures.h"
#include "pv/world/pack.h"

namespace pv {
namespace {

// With always, the pack's "cutout" and "casts" are ignored and the material's defaults stand.
enum class Casts { always, asGiven };

StructureMaterial readMaterial(const Json& item, Casts casts) {
  StructureMaterial material;
  material.id = jsonStringOr(item["id"], "");
  material.diff = jsonStringOr(item["diff"], "");
  material.nor = jsonStringOr(item["nor"], "");
  // A missing, zero or negative tile size leaves the default in place.
  if (const double tile = item["tileM"].asNumber().value_or(0); tile > 0) material.tileM = tile;
  material.tint = jsonColor(item["tint"], material.tint);
  material.roughness = item["roughness"].numberOr(material.roughness);
  material.metalness = item["metalness"].numberOr(material.metalness);
  if (casts == Casts::asGiven) {
    material.cutout = item["cutout"].asBool().value_or(material.cutout);
    material.casts = item["casts"].asBool().value_or(material.casts);
  }
  return material;
}

// What bridges and venues have in common: sections "NAME/boxes" and "NAME/meta". Null when there are none, or
// of a form that is not known.
template <typename Structures>
Json readStructures(const Pack& pack, const std::string& name, Casts casts, Structures& out) {
  const PackSection* boxes = pack.find(name + "/boxes");
  if (!boxes) return {};
  const Json meta = pack.json(name + "/meta");
  const std::string format = jsonStringOr(meta["format"], "");
  if (format != "pelvantir-" + name + "/1") return {};
  // A missing stride passes as the expected one; a different one would put the box floats out of
  // step.
  if (meta["stride"].asInt().value_or(structureBoxFloats) != structureBoxFloats) return {};
  out.format = format;
  out.boxes = boxes->toFloats();
  std::vector<double> tileSizes;
  for (const Json& item : meta["materials"].items()) {
    out.materials.push_back(readMaterial(item, casts));
    // Same order as out.materials, so one index serves both lists, with the defaults already
    // applied.
    tileSizes.push_back(out.materials.back().tileM);
  }
  out.meshes = buildStructureMeshes(out.boxes, tileSizes);
  return meta;
}

}  // namespace

BridgeData readBridges(const Pack& pack) {
  BridgeData bridges;
  const Json meta = readStructures(pack, "bridges", Casts::always, bridges);
  for (const Json& span : meta["spans"].items()) {
    bridges.spans.emplace_back(span["d0"].asNumber().value_or(0), span["d1"].asNumber().value_or(0));
  }
  return bridges;
}

VenueData readVenue(const Pack& pack) {
  VenueData venue;
  const Json meta = readStructures(pack, "venue", Casts::asGiven, venue);
  // Null metadata means that nothing was read, so the venue goes back as it was made.
  if (!meta) return venue;
  venue.kind = jsonStringOr(meta["kind"], "");
  venue.name = jsonStringOr(meta["name"], "");
  for (const Json& group : meta["groups"].items()) {
    venue.groups.push_back(group["d"].asNumber().value_or(0));
  }
  venue.laps = parseLapPlan(meta["route"]["laps"]);
  return venue;
}

}  // namespace pv
