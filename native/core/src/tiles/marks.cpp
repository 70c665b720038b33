// What the tools lay over the land: the road and rings.
#include <cmath>

#include "ground_light.h"
#include "pv/tiles/tile_mesh.h"

namespace pv::tile {

// Each point gives two vertices, half a width to either side: point i owns 2i and 2i + 1, which
// the joins below rely on.
MeshData roadRibbon(const std::vector<float3>& points, float width, const std::vector<float3>& colours,
                    bool loop) {
  MeshData mesh;
  const std::size_t count = points.size();
  if (count < 2 || colours.empty()) return mesh;
  for (std::size_t i = 0; i < count; ++i) {
    // Inside the line the direction runs from one neighbour to the other, which shares a bend
    // evenly. At an open end the point itself stands in for the missing neighbour.
    const std::size_t before = i > 0 ? i - 1 : loop ? count - 1 : 0;
    const std::size_t after = i + 1 < count ? i + 1 : loop ? 0 : i;
    const float dx = points[after].x - points[before].x, dz = points[after].z - points[before].z;
    const float length = std::hypot(dx, dz), half = width / 2;
    // Neighbours that nearly coincide in plan give no direction; a fixed side avoids a division by
    // zero.
    const float3 side =
        length > 1e-4f ? float3{-dz / length * half, 0, dx / length * half} : float3{0, 0, half};
    const VertexColour colour = linearColour(colours[std::min(i, colours.size() - 1)]);
    mesh.add(points[i] + side, {0, 1, 0}, colour);
    mesh.add(points[i] - side, {0, 1, 0}, colour);
  }
  const auto join = [&](std::uint32_t from, std::uint32_t to) {
    mesh.triangle(from, to, from + 1);
    mesh.triangle(from + 1, to, to + 1);
    mesh.triangle(from, from + 1, to);  // seen from below too
    mesh.triangle(from + 1, to + 1, to);
  };
  for (std::uint32_t i = 1; i < count; ++i) join(2 * i - 2, 2 * i);
  // Closes the loop with the first pair of vertices: with three points, pair 4 joins pair 0.
  if (loop) join(static_cast<std::uint32_t>(2 * count - 2), 0);
  return mesh;
}

MeshData ringMarkers(const std::vector<float3>& points, float radius, float thickness, float3 colour) {
  constexpr std::uint32_t steps = 14;
  // A ring thicker than twice its radius becomes a full disc.
  const float outer = radius + thickness / 2, inner = std::max(radius - thickness / 2, 0.0f);
  const VertexColour shown = linearColour(colour);
  MeshData mesh;
  for (const float3& at : points) {
    // All rings share one mesh, so the indices of each start where the last ring ended.
    const std::uint32_t first = mesh.vertexCount();
    for (std::uint32_t i = 0; i < steps; ++i) {
      const float angle = 6.2831853f * static_cast<float>(i) / steps;
      const float3 out = {std::cos(angle), 0, std::sin(angle)};
      mesh.add(at + out * outer, {0, 1, 0}, shown);
      mesh.add(at + out * inner, {0, 1, 0}, shown);
    }
    for (std::uint32_t i = 0; i < steps; ++i) {
      // The last step wraps to the ring's first pair: for i = 13, b is first again.
      const std::uint32_t a = first + 2 * i, b = first + 2 * ((i + 1) % steps);
      mesh.triangle(a, b, a + 1);
      mesh.triangle(a + 1, b, b + 1);
      mesh.triangle(a, a + 1, b);
      mesh.triangle(a + 1, b + 1, b);
    }
  }
  return mesh;
}

}  // namespace pv::tile
