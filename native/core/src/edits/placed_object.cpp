/*
 * Reads placed objects from the JSON of an edit document, writes them back, and converts between
 * latitude and longitude and metres around an origin. Reading is lenient: readEditPlacements drops
 * entries that readPlacedObject can't use and sorts the others by id. Writing starts from the
 * earlier JSON, so members this code doesn't know are kept.
 */
#include "pv/edits/placed_object.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "json_copy.h"

namespace pv::edits {
namespace {

constexpr double earthRadiusM = 6371000;
constexpr double radian = std::numbers::pi / 180;

double number(const Json& object, const char* key, double fallback) {
  return object[key].asNumber().value_or(fallback);
}

}  // namespace

std::optional<PlacedObject> readPlacedObject(const Json& value) {
  const Json anchor = value["anchor"];
  const auto asset = value["asset"].asString();
  const auto lat = anchor["lat"].asNumber(), lon = anchor["lon"].asNumber();
  // Without an asset and a finite position there is nothing to place; the other members have
  // defaults.
  if (!asset || !lat || !lon || !std::isfinite(*lat) || !std::isfinite(*lon)) return {};
  PlacedObject object{.asset = *asset, .lat = *lat, .lon = *lon};
  object.mode = anchor["mode"].asString().value_or("terrain");
  object.dy = number(anchor, "dy", 0);
  object.yaw = number(value, "yaw", 0);
  object.tilt = number(value, "tilt", 0);
  object.scale = number(value, "scale", 1);
  // A scale of 0 or one that isn't finite becomes 1. Negative scales pass.
  if (object.scale == 0 || !std::isfinite(object.scale)) object.scale = 1;
  return object;
}

Json writePlacedObject(const PlacedObject& object, const Json& base) {
  Json value = base.type() == Json::Object ? deepCopy(base) : Json::object();
  Json anchor = value["anchor"].type() == Json::Object ? value["anchor"] : Json::object();
  anchor.set("lat", object.lat).set("lon", object.lon).set("mode", object.mode).set("dy", object.dy);
  return value.set("asset", object.asset)
      .set("anchor", anchor)
      .set("yaw", object.yaw)
      .set("scale", object.scale)
      .set("tilt", object.tilt);
}

std::vector<EditPlacement> readEditPlacements(const Json& document) {
  std::vector<EditPlacement> placements;
  if (document["format"].asString() != format) return placements;
  const Json objects = document["objects"];
  for (const auto& [id, value] : objects.members()) {
    const std::optional<PlacedObject> object = readPlacedObject(value);
    if (object && !object->asset.empty()) placements.push_back({id, *object});
  }
  // Makes the order depend on the ids; equal ids keep their document order.
  std::stable_sort(placements.begin(), placements.end(),
                   [](const auto& a, const auto& b) { return a.id < b.id; });
  return placements;
}

// Flat approximation around the origin: x grows eastwards, z southwards. A point 0.001 degrees
// north gives z of about -111.2 m.
GroundPoint latLonToLocal(const LatLon& origin, const LatLon& point) {
  return {.x = std::cos(origin.lat * radian) * (point.lon - origin.lon) * radian * earthRadiusM,
          .z = -(point.lat - origin.lat) * radian * earthRadiusM};
}

LatLon localToLatLon(const LatLon& origin, const GroundPoint& point) {
  // Uses the cosine at the origin's latitude, as latLonToLocal does, so that the two undo each
  // other.
  return {.lat = origin.lat - point.z / earthRadiusM / radian,
          .lon = origin.lon + point.x / (std::cos(origin.lat * radian) * earthRadiusM) / radian};
}

}  // namespace pv::edits
