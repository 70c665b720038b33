#pragma once
#include <cstdint>
#include <vector>

#include "pv/math/vector.h"

namespace rider {

// A cross-section: half sizes across and in depth.
struct Ring {
  pv::float3 centre;
  float wide = 0, deep = 0;
};

// A body drawn through rings with a smooth skin.
struct Loft {
  std::vector<Ring> rings;
  pv::float3 across = {0, 0, 1};  // where wide points at the first ring, as far as the path lets it
  pv::float3 normal;              // of all rings; none: each stands across the path
  float exponent = 2;             // 2 an ellipse, more a rounded box
  int round = 32;                 // points a ring
  float spacing = 0.02f;          // between rings; larger than the given ones adds none
};

// Rows of vertices round a body; in each the last lies on the first, where the picture's ends meet.
struct Surface {
  struct Row {
    pv::float3 centre;
    float along = 0;        // 0 to 1
    bool joinsNext = true;  // false at a hard edge, after which the same ring follows with other normals
  };
  int round = 0;
  std::vector<Row> rows;
  std::vector<pv::float3> positions, normals;  // round + 1 a row
  std::vector<float> turns;                    // where round it each column lies, 0 to 1; none: evenly
  bool mirrored = false;

  std::size_t columns() const { return static_cast<std::size_t>(round) + 1; }
  pv::float2 uv(std::size_t row, std::size_t column) const {
    const float even = static_cast<float>(column) / static_cast<float>(round);
    return {turns.empty() ? even : turns[column], rows[row].along};
  }
  float columnAt(float around) const;  // and the share of the way to the next
};

Surface makeLoft(const Loft& loft);
// From a row on; what lies before it is hidden under something else.
Surface fromRow(const Surface& surface, std::size_t row);
// Where two bodies grow out of each other, as an arm from a shoulder: within reach of the other one the
// surface swells and turns towards it, so that no crease shows.
void blendInto(Surface& surface, const Loft& other, float reach);
// How far a surface stands out: by the way round it and the metres along it.
using Relief = float (*)(float around, float metres);
// start: what lies before its first ring, when it is a part of a longer body.
void emboss(Surface& surface, Relief relief, float start = 0);
// Where two surfaces lie on each other light falls on them alike, whichever is seen. reach: metres to the next vertex.
void alignNormals(Surface& a, Surface& b, float reach);
// A closed hoop round the z axis: a tyre, a rim. wide is radial, deep along z.
Surface makeHoop(pv::float3 centre, float radius, float wide, float deep, float exponent, int segments,
                 int round);
// The same on the other side of the bicycle.
Surface mirrored(Surface surface);

// Counter-clockwise from outside.
std::vector<std::uint32_t> trianglesOf(const Surface& surface);

// The rings of a loft with as many between them as the spacing asks for.
std::vector<Ring> smoothRings(const std::vector<Ring>& rings, float spacing);

}  // namespace rider
