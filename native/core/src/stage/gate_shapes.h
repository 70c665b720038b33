#pragma once
#include "pv/math/vector.h"
#include "pv/route/route_line.h"
#include "pv/stage/mesh_builder.h"

// The shapes that gates are made of.
namespace pv {

// A place on the road with its directions; both are level and of length 1.
struct RoadFrame {
  float3 position;
  float3 forward = {1, 0, 0};
  float3 left;

  // From the road's middle: metres to the left, metres up.
  float3 at(float side, float up) const { return position + left * side + float3{0, up, 0}; }
};

// Before its start the road goes straight on; behind its end it stays where it is.
RoadFrame roadFrame(const RouteLine& line, float distance);

struct Size {
  float side, along;  // half widths
};
struct Heights {
  float bottom, top;
};

// Corners counter-clockwise as seen from the front.
void addQuad(MeshBuilder& mesh, float3 a, float3 b, float3 c, float3 d, VertexColour colour);
// An upright box whose foot stands at the given place; heights count from there.
void addBlock(MeshBuilder& mesh, float3 foot, const RoadFrame& frame, Size size, Heights heights,
              VertexColour colour);
// Eight corners in the plane of u and v; its front is where u, v and the viewer make a right hand.
void addDisc(MeshBuilder& mesh, float3 centre, float3 u, float3 v, float radius, VertexColour colour);

}  // namespace pv
