#pragma once
#include <optional>
#include <string>
#include <vector>

#include "pv/base/json.h"

// Objects that builders have put into a world, as their documents hold them.
namespace pv::edits {

inline constexpr const char* format = "pelvantir-edits/1";

struct PlacedObject {
  std::string asset;
  double lat = 0, lon = 0;       // degrees
  std::string mode = "terrain";  // stands on the ground; "absolute": at the height dy, whatever the ground
  double dy = 0;                 // metres
  double yaw = 0, tilt = 0;      // radians
  double scale = 1;

  bool onGround() const { return mode != "absolute"; }
};
std::optional<PlacedObject> readPlacedObject(const Json& value);
// base: the object before the change, whose other members stay; or null.
Json writePlacedObject(const PlacedObject& object, const Json& base);

struct EditPlacement {
  std::string id;
  PlacedObject object;
};
// Those of a document that can be shown, sorted by id.
std::vector<EditPlacement> readEditPlacements(const Json& document);

// --- where on the earth ---

// Metres from a world's origin: x to the east, z to the south.
struct GroundPoint {
  double x = 0, z = 0;
};
struct LatLon {
  double lat = 0, lon = 0;
};
GroundPoint latLonToLocal(const LatLon& origin, const LatLon& point);
LatLon localToLatLon(const LatLon& origin, const GroundPoint& point);

}  // namespace pv::edits
