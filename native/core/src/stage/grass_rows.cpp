/*
 * Plants upright strips of grass across both verges, four for each step between neighbouring road
 * rows. The road is cut into bands that are built in parallel, and each band becomes one tile with
 * its own middle and reach. GrassRow works out where a strip starts and which way it runs, then
 * add follows verge and land outwards, two vertices at a time. Variation comes from the strip's
 * number along the whole road, so it does not depend on how the work is divided.
 */
#include "grass_rows.h"

#include <algorithm>
#include <array>
#include <optional>

#include "pv/base/parallel.h"
#include "pv/stage/mesh_builder.h"
#include "pv/stage/scene.h"
#include "repeating_noise.h"
#include "ribbon_look.h"
#include "road_ground.h"

namespace pv {

namespace {

constexpr int bandSteps = 60;  // 120 m: only what is near is drawn
constexpr float pictureM = 4;

// One row of grass, from the verge outwards.
class GrassRow {
 public:
  // Side 0 runs along the place's side vector, the other against it. The edge is the interpolated
  // middle moved out by the road's half width and lowered by the section's sunk.
  GrassRow(const RoadRow& from, const RoadRow& to, float share, const RoadSection& section, std::size_t side,
           const RoadGround& ground, const RibbonLook& look)
      : way_(mix(from.place.side, to.place.side, share) * (side == 0 ? 1.0f : -1.0f)),
        edge_(mix(from.place.point, to.place.point, share) + way_ * look.roadHalfWidth -
              float3{0, section.sunk, 0}),
        forward_(from.place.forward),
        verge_(section.sides[side].verge),
        level_(section.sides[side].foot.out <= verge_.out),
        ground_(ground),
        look_(look) {}

  // number: by which each row differs from all others.
  void add(MeshBuilder& mesh, int number) const {
    constexpr float leastVerge = 2.5f;
    if (verge_.out < leastVerge) return;
    const float begin = 0.9f + 0.7f * chance(number, 31), from = chance(number, 32);
    const std::array<float, 4> outs = {begin, verge_.out, verge_.out + 3, verge_.out + 7};
    // Where a bank begins behind the verge, the strip ends at the verge's outer edge; on level
    // ground it goes on for another 7 m.
    const std::size_t count = level_ ? outs.size() : 2;
    for (std::size_t i = 0; i < count; ++i) {
      // Not quite across, or rows would be seen as such.
      const float3 slant = forward_ * ((outs[i] - begin) * 0.5f * (chance(number, 33) - 0.5f));
      float3 foot = edge_ + way_ * outs[i] + slant;
      // Falls evenly from the road's edge: with 0.6 m down over a 3 m verge, the foot is 0.3 lower
      // at 1.5 m out.
      foot.y = edge_.y - verge_.down * std::min(outs[i] / verge_.out, 1.0f);
      const auto land = ground_.at(foot.x, foot.z);
      // On the verge the land counts only where it is higher, or it would bury the grass; beyond
      // it the land decides. Without land the verge's height and the look's ground cover remain.
      if (land && (i > 1 || land->height > foot.y)) foot.y = land->height;
      const Cover cover = land ? land->cover : Cover{look_.ground};
      const float high = i == 0 ? 0.28f : 0.70f + 0.25f * chance(number, 40 + static_cast<int>(i));
      const float u = (from + (outs[i] - begin) / pictureM) / 4;  // up to four pictures beside each other
      const std::uint32_t first = mesh.vertexCount();
      for (const float up : {0.0f, high}) {
        // Sunk by 4 cm so that no gap shows under the blades. Colour, splat and uv must be added
        // once per vertex to stay in step.
        mesh.add(foot + float3{0, up - 0.04f, 0}, -forward_, vertexColour(cover.colour));
        mesh.splat.push_back(cover.splat(i == 0 ? 0.7f : 0));
        constexpr float inset = 0.01f;
        mesh.uvs.push_back({static_cast<std::uint16_t>(65535 * u),
                            static_cast<std::uint16_t>(65535 * (up > 0 ? 1 - inset : inset))});
      }
      if (i == 0) continue;
      // Seen by who comes along the road.
      const bool turned =
          dot(cross(mesh.positions[first] - mesh.positions[first - 2], float3{0, 1, 0}), -forward_) < 0;
      const std::uint32_t a = first - 2, b = turned ? first + 1 : first, c = turned ? first : first + 1;
      mesh.triangle(a, b, c);
      mesh.triangle(a, turned ? first - 1 : first + 1, turned ? first + 1 : first - 1);
    }
  }

 private:
  float3 way_, edge_, forward_;
  BesideRoad verge_;
  bool level_;  // no bank falls off behind the verge
  // Held by reference, so a row must not outlive the call that made it.
  const RoadGround& ground_;
  const RibbonLook& look_;
};

}  // namespace

void addGrassRows(SceneData& scene, const RoadRows& rows, const std::vector<RoadSection>& sections,
                  const RoadGround& ground, const RibbonLook& look) {
  // Rounded up: 130 steps give bands of 60, 60 and 10. Sections need an entry for every row, as
  // step i also reads i + 1.
  const int steps = rows.count() - 1, bands = (steps + bandSteps - 1) / bandSteps;
  std::vector<std::optional<TileMesh>> meshes(static_cast<std::size_t>(std::max(bands, 0)));
  parallelFor(bands, [&](int band) {
    MeshBuilder mesh;
    const int first = band * bandSteps, last = std::min(first + bandSteps, steps);
    for (int i = first; i < last; ++i) {
      const RoadSection &here = sections[static_cast<std::size_t>(i)],
                        &next = sections[static_cast<std::size_t>(i) + 1];
      if (!rows.laidFrom(i) || here.bridge() || next.bridge() || here.meetsAsphalt() || next.meetsAsphalt())
        continue;
      for (int k = 0; k < 4; ++k) {
        const int number = 4 * i + k;
        // k % 2 picks the side and k / 2 the half of the step, so each side gets one strip in
        // either half.
        const float share = 0.5f * static_cast<float>(k / 2) + 0.4f * chance(number, 30);
        GrassRow(rows[i], rows[i + 1], share, here, static_cast<std::size_t>(k % 2), ground, look)
            .add(mesh, number);
      }
    }
    const float3 middle = rows[(first + last) / 2].place.point;
    const float reach = RoadRows::spacingM * bandSteps / 2 + 15;
    // Each band writes to its own slot of a list that no longer grows, so no lock is needed;
    // appending afterwards keeps the road's order.
    meshes[static_cast<std::size_t>(band)] = mesh.finish("grass", {}, {true, middle.x, middle.z, reach});
  });
  for (auto& mesh : meshes) {
    if (mesh) scene.ribbonTiles.push_back(std::move(*mesh));
  }
}

}  // namespace pv
