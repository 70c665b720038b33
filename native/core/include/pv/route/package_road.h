#pragma once
#include <optional>
#include <string>
#include <vector>

#include "pv/route/route_line.h"
#include "pv/route/traversals.h"

namespace pv {

struct Pack;

// The centre of a physical road as ridden: a sample every step metres, in package coordinates.
struct PhysicalRoad {
  RoadTraversals traversals;
  std::vector<double3> points;  // at least two
  double step = 1;
};

// Empty when the package has none, or the route document does not say how it is ridden.
std::optional<PhysicalRoad> loadPhysicalRoad(const Pack& pack, const Json& document);

// The road that a package is ridden on, with the point that the stage counts from.
struct PackageRoad {
  RouteLine line;
  float3 origin;
  std::optional<RoadTraversals> traversals;
  std::vector<std::string> notes;  // what could not be used, and why
};

enum class PhysicalRoads { use, ignore };

// roadCentre: the middle of the road meshes in package coordinates, as roadMeshCentre gathers it.
PackageRoad buildPackageRoad(const Pack& pack, const Json& document, PhysicalRoads physicalRoads,
                             std::vector<float3> roadCentre);

// The middle of all road meshes in their order, on the crown where there are cobbles. Empty when one of them
// has another layout.
std::vector<float3> roadMeshCentre(const Pack& pack);

}  // namespace pv
