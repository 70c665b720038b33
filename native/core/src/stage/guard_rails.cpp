/*
 * Finds where the bank beside a road drops far enough for a guard rail and builds rails and posts
 * there. A Side decides in its constructor which rows are railed on its side of the road.
 * Afterwards it is only read, so bands of rows can be built in parallel from the same two sides.
 * The finished meshes join the scene's ribbon tiles in road order.
 */
#include "guard_rails.h"

#include <algorithm>
#include <array>
#include <optional>
#include <utility>

#include "facing.h"
#include "pv/base/parallel.h"
#include "pv/stage/mesh_builder.h"
#include "pv/stage/scene.h"
#include "ribbon_look.h"

namespace pv {

namespace {

constexpr float outM = 0.8f;   // from the asphalt's edge
constexpr int bandRows = 500;  // 1 km, whose rails are one mesh
constexpr float3 steel = {0.34f, 0.35f, 0.36f}, oldSteel = {0.20f, 0.20f, 0.20f};

// The rail's outline, from its foot on the road's side over the top and down behind: two waves that catch the light.
struct Edge {
  float behind = 0, height = 0;  // metres
};
// Seven points in order give six faces: 0 to 3 are the waves, 4 is the narrow top, 5 the back. The
// limits on k in add() follow this numbering and must change with the outline.
constexpr std::array<Edge, 7> outline = {Edge{0.05f, 0.44f}, {0, 0.49f},     {0.05f, 0.595f}, {0, 0.70f},
                                         {0.05f, 0.75f},     {0.07f, 0.75f}, {0.07f, 0.44f}};

// The rail on one side of the road. It holds references to rows, sections and look, which must
// outlive it.
class Side {
 public:
  Side(const RoadRows& rows, const std::vector<RoadSection>& sections, const RibbonLook& look,
       std::size_t side)
      : rows_(rows), sections_(sections), look_(look), side_(side), railed_(sections.size()) {
    constexpr int beyond = 5, shortest = 12;  // rows
    const int count = rows.count();
    for (int row = 0; row < count; ++row) {
      if (!isDeep(row)) continue;
      for (int i = std::max(row - beyond, 0); i <= std::min(row + beyond, count - 1); ++i) mark(i, true);
    }
    // Clears runs of fewer than twelve rows. One deep row marks 5 + 1 + 5 = 11 rows and gets no
    // rail; two adjoining ones mark 12 and do. The loop runs one past the last row so that a run
    // reaching the road's end is judged too.
    for (int first = 0, row = 0; row <= count; ++row) {
      if (row < count && carries(row) && is(row)) continue;
      for (int i = first; i < row; ++i) mark(i, row - first >= shortest);
      if (row < count) mark(row, false);
      first = row + 1;
    }
  }

  bool is(int row) const { return railed_[static_cast<std::size_t>(row)] != 0; }

  void add(MeshBuilder& mesh, int row) const {
    if (!is(row)) return;
    if (row % 2 == 0) addPost(mesh, row);
    // Faces reach to the next row, even into the following band, so no gap opens between two
    // bands' meshes.
    if (row + 1 >= rows_.count() || !is(row + 1)) return;
    for (std::size_t k = 0; k + 1 < outline.size(); ++k) {
      addFace(mesh,
              std::array{at(row + 1, outline[k]), at(row, outline[k]), at(row, outline[k + 1]),
                         at(row + 1, outline[k + 1])},
              outwards(row) * (k < 5 ? -1.0f : 1.0f) + float3{0, k == 4 ? 9.0f : 0, 0},
              k < 4 ? steel : oldSteel);
    }
  }

 private:
  const RoadSide& section(int row) const { return sections_[static_cast<std::size_t>(row)].sides[side_]; }
  void mark(int row, bool railed) { railed_[static_cast<std::size_t>(row)] = railed; }
  bool isDeep(int row) const {
    constexpr float deepM = 1.8f;
    return section(row).foot.down - section(row).verge.down > deepM;
  }
  // The verge must be wider than 1.2 m. That leaves room for a post's back at 0.8 + 0.16 = 0.96 m
  // and keeps at() from dividing by zero.
  bool carries(int row) const {
    return rows_.laidFrom(row) && !sections_[static_cast<std::size_t>(row)].bridge() &&
           section(row).verge.out > 1.5f * outM;
  }
  float3 outwards(int row) const { return rows_[row].place.side * (side_ == 0 ? 1.0f : -1.0f); }
  float3 at(int row, Edge edge) const {
    const BesideRoad& verge = section(row).verge;
    // Follows the verge's slope: where it falls 0.1 m over 2 m, a point 0.8 m out stands on ground
    // 0.04 m down.
    const float out = outM + edge.behind, down = verge.down * out / verge.out;
    return rows_[row].place.point + outwards(row) * (look_.roadHalfWidth + out) +
           float3{0, edge.height - down, 0};
  }

  void addPost(MeshBuilder& mesh, int row) const {
    const float3 forward = rows_[row].place.forward * 0.05f;
    // The post begins 0.4 m below the verge, and its front touches the rail's back, 0.07 m behind.
    constexpr float front = 0.07f, back = 0.16f, foot = -0.4f, top = 0.70f;
    const std::array<std::pair<Edge, Edge>, 2> faces = {std::pair{Edge{front, foot}, Edge{front, top}},
                                                        {Edge{back, foot}, Edge{back, top}}};
    for (std::size_t k = 0; k < faces.size(); ++k) {
      const float3 low = at(row, faces[k].first), high = at(row, faces[k].second);
      addFace(mesh, std::array{low + forward, low - forward, high - forward, high + forward},
              outwards(row) * (k == 0 ? -1.0f : 1.0f), oldSteel);
    }
    for (const float way : {-1.0f, 1.0f}) {
      const float3 aside = forward * way;
      addFace(mesh,
              std::array{at(row, faces[1].first) + aside, at(row, faces[0].first) + aside,
                         at(row, faces[0].second) + aside, at(row, faces[1].second) + aside},
              aside, oldSteel);
    }
  }

  const RoadRows& rows_;
  const std::vector<RoadSection>& sections_;
  const RibbonLook& look_;
  std::size_t side_;
  std::vector<char> railed_;
};

}  // namespace

void addGuardRails(SceneData& scene, const RoadRows& rows, const std::vector<RoadSection>& sections,
                   const RibbonLook& look) {
  const std::array<Side, 2> sides = {Side(rows, sections, look, 0), Side(rows, sections, look, 1)};
  const int bands = (rows.count() + bandRows - 1) / bandRows;
  // One slot for each band: the threads never write to the same element, and the order does not
  // depend on which finishes first.
  std::vector<std::optional<TileMesh>> meshes(static_cast<std::size_t>(bands));
  parallelFor(bands, [&](int band) {
    MeshBuilder mesh;
    const int first = band * bandRows, last = std::min(first + bandRows, rows.count());
    for (int row = first; row < last; ++row)
      for (const Side& side : sides) side.add(mesh, row);
    const float3 middle = rows[(first + last) / 2].place.point;
    meshes[static_cast<std::size_t>(band)] = mesh.finish("rails", {}, {true, middle.x, middle.z, 1000});
  });
  for (auto& mesh : meshes) {
    if (mesh) scene.ribbonTiles.push_back(std::move(*mesh));
  }
}

}  // namespace pv
