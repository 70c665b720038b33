#pragma once
#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "pv/base/json.h"
#include "pv/math/vector.h"
#include "pv/route/route_line.h"

namespace pv {
struct SceneData;
}

// Two stages that are ridden one after the other, joined where the road of the earlier one ends.
namespace pv::stage {

// Geometry that fills what is left open at the joint, in the vertex frame. The wedge has uvs, the curtains
// have what land is drawn with.
struct JointMesh {
  std::vector<float3> positions;
  std::vector<float2> uvs;
  std::vector<float3> normals;
  std::vector<std::uint16_t> landUvs;        // 2 a vertex
  std::vector<std::uint8_t> colours, splat;  // 4 a vertex
  std::vector<std::uint32_t> indices;
};

// The items of a stage whose data the joint has changed, by their places in the stage's lists.
struct ChangedLists {
  std::vector<std::int32_t> ribbon, roads, shoulders, gates, cards, models;
};

// What of a stage is drawn while the other one is ridden: a bit for each item of its lists.
struct KeepSets {
  std::vector<bool> ribbon, roads, shoulders, backdrop;
};

// Bits of a cell of the mask, as the shaders read them.
namespace joint {
inline constexpr std::uint8_t earlierCovers = 1, laterCovers = 2;  // a strip along the road lies over it
inline constexpr std::uint8_t earlierInside = 4, laterInside = 8;  // one that lies in the zone with all of it
inline constexpr std::uint8_t laterOwns = 16;                      // the later stage's road is the nearer one
inline constexpr std::uint8_t seam = 32;                           // beside a cell of the other owner
inline constexpr int cells = 2048;                                 // across the zone
inline constexpr float cellM = 2;
}  // namespace joint

// Plain data that two renderers share.
struct StageLink {
  float3 joint;    // where the roads meet, in the road frame
  float step = 0;  // metres from the earlier road's end up to the later one's start, before the lift
  float ramp = 0;  // metres of road on each side over which half of the step is closed
  std::vector<std::uint8_t> mask;  // rows by z, columns by x
  float4 zone;                     // x0, z0 in the road frame, cells a metre, cells across
  KeepSets keepEarlier, keepLater;
  std::optional<JointMesh> wedge;                    // where the roads meet at an angle
  std::array<std::optional<JointMesh>, 2> curtains;  // while the earlier stage is ridden, while the later is
  RouteLine road;                                    // the earlier stage's, lifted
  ChangedLists changedEarlier, changedLater;
  Json stats;
};

// Changes both stages near the joint so that road and land meet, the later one's road line included; the
// earlier one's lifted line is in the link. Nothing when the two cannot be joined: then neither was changed,
// and why (may be null) says the reason. Takes about a second. nowSeconds is a steady clock for the
// statistics.
std::optional<StageLink> linkStages(SceneData& earlier, SceneData& later, std::string* why,
                                    double (*nowSeconds)());

}  // namespace pv::stage
