#pragma once
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <utility>
#include <vector>

#include "pv/math/vector.h"
#include "pv/route/laps.h"

// What was built beside or under the road: bridges and finish venues, made of boxes, walls and panels.
namespace pv {

struct Pack;

// All boxes of one group and material. Positions are relative to origin.
struct StructureMesh {
  std::int32_t group = 0, material = 0;
  double3 origin;
  std::vector<double> positions, normals, uvs;  // 3, 3 and 2 a vertex
  std::vector<std::uint32_t> indices;
};

struct StructureMaterial {
  std::string id, diff, nor;
  double tileM = 2;
  float3 tint = {1, 1, 1};
  float roughness = 0.9f, metalness = 0;
  bool cutout = false, casts = true;
};

struct BridgeData {
  std::string format;                            // empty: the package has no bridges
  std::vector<std::pair<double, double>> spans;  // route distances of begin and end; a box's group is one
  std::vector<float> boxes;
  std::vector<StructureMaterial> materials;
  std::vector<StructureMesh> meshes;
};

struct VenueData {
  std::string format;  // empty: the package has no venue
  std::string kind, name;
  std::vector<double> groups;  // the route distance of each
  std::vector<float> boxes;
  std::vector<StructureMaterial> materials;
  std::vector<StructureMesh> meshes;
  std::optional<LapPlan> laps;
};

// A box, cylinder, wall or panel of a package takes so many floats.
inline constexpr std::size_t structureBoxFloats = 16;
// Sorted by group, then material. tileSizes: metres a texture covers, by material. Records that make no sense
// are left out.
std::vector<StructureMesh> buildStructureMeshes(std::span<const float> boxes,
                                                std::span<const double> tileSizes);

// Empty when the package has none, or of a form that is not known.
BridgeData readBridges(const Pack& pack);
VenueData readVenue(const Pack& pack);

}  // namespace pv
