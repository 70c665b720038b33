#include "road_markers.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <cmath>
#include <optional>

#include "pv/base/parallel.h"
#include "pv/stage/mesh_builder.h"
#include "pv/stage/scene.h"
#include "ribbon_look.h"

namespace pv {

namespace {

constexpr float3 unknownSlope = {0.8f, 0.8f, 0.8f};
constexpr float bandM = 2000;  // of road, whose posts are one mesh

struct Span {
  float bottom = 0, top = 0;  // above the place
};

// A square post without a bottom.
void addBox(MeshBuilder& mesh, const RoadPlace& place, float halfWidth, Span span, float3 colour) {
  const float3 side = place.side * halfWidth, forward = place.forward * halfWidth;
  const std::array<float3, 4> corners = {place.point - side - forward, place.point + side - forward,
                                         place.point + side + forward, place.point - side + forward};
  const std::array<float3, 4> normals = {-place.forward, place.side, place.forward, -place.side};
  const VertexColour paint = vertexColour(colour);
  const float3 bottom = {0, span.bottom, 0}, top = {0, span.top, 0};
  const auto face = [&](const std::array<float3, 4>& points, float3 normal) {
    const std::uint32_t first = mesh.vertexCount();
    for (const float3& point : points) mesh.add(point, normal, paint);
    mesh.triangle(first, first + 2, first + 1);
    mesh.triangle(first, first + 3, first + 2);
  };
  for (std::size_t i = 0; i < 4; ++i) {
    const float3 &a = corners[i], &b = corners[(i + 1) % 4];
    face({a + bottom, b + bottom, b + top, a + top}, normals[i]);
  }
  face({corners[0] + top, corners[1] + top, corners[2] + top, corners[3] + top}, {0, 1, 0});
}

float3 slopeColour(const RouteLine& line, float distance, const RibbonLook& look) {
  constexpr float reach = 10;
  if (look.gradeColours.empty()) return unknownSlope;
  const float rise = line.pointAt(std::min(distance + reach, line.length())).y -
                     line.pointAt(std::max(distance - reach, 0.0f)).y;
  const float percent = rise / (2 * reach) * 100;
  for (const RibbonLook::GradeColour& entry : look.gradeColours) {
    if (entry.below > percent) return entry.colour;
  }
  return look.gradeColours.back().colour;
}

void addPost(MeshBuilder& mesh, RoadPlace place, float distance, float3 colour) {
  constexpr float depth = 0.5f;  // in the ground
  place.point.y -= depth;
  const float kilometres = distance / 1000;
  if (std::abs(kilometres - std::round(kilometres)) <= 0.001f) {
    addBox(mesh, place, 0.11f, {0, 1.75f}, {0.86f, 0.85f, 0.80f});
    addBox(mesh, place, 0.13f, {1.1f, 1.7f}, colour);
  } else {
    addBox(mesh, place, 0.07f, {0, 1.2f}, {0.5f, 0.5f, 0.48f});
    addBox(mesh, place, 0.09f, {0.78f, 1.17f}, colour);
  }
}

// The sides of a place on which posts stand. They show the slope of one direction: on a road that is ridden
// both ways, each direction has its own on its right.
class PostSides {
 public:
  PostSides(const RoadRows& rows, const std::vector<RoadSection>& sections, const RibbonLook& look)
      : rows_(rows), sections_(sections), look_(look) {}

  bool at(float distance, std::size_t side) const {
    constexpr std::size_t right = 1;
    constexpr int samePass = 10;  // rows
    const float before = (distance - rows_[0].distance) / RoadRows::spacingM;
    const int number = std::min(static_cast<int>(std::round(before)), rows_.count() - 1);
    const RoadRow &row = rows_[number], &laid = rows_[row.asphalt];
    if (row.asphalt == number) return (row.back < 0 || side == right) && carries(number, side);
    return side == right && std::abs(laid.back - number) < samePass && carries(row.asphalt, 1 - side);
  }

 private:
  bool carries(int row, std::size_t side) const {
    const RoadSection& section = sections_[static_cast<std::size_t>(row)];
    return !section.bridge() && section.sides[side].verge.out > look_.markerOffset && !isInBank(row, side);
  }
  // Whether the bank of a road above ends beside this one.
  bool isInBank(int row, std::size_t side) const {
    constexpr float reachM = 40, higherM = 1, vergeM = 4.2f;
    const RoadPlace& place = rows_[row].place;
    const float out = look_.roadHalfWidth + look_.markerOffset;
    const float3 post = place.point + place.side * (side == 0 ? out : -out);
    return std::ranges::any_of(rows_.around(row, reachM), [&](const RoadStep& road) {
      const float3 way = road.from - post;
      const bool beside = std::abs(dot(way, place.side)) > std::abs(dot(way, place.forward));
      return beside && way.y > higherM && road.nearest(post).distance < look_.roadHalfWidth + vergeM + way.y;
    });
  }

  const RoadRows& rows_;
  const std::vector<RoadSection>& sections_;
  const RibbonLook& look_;
};

}  // namespace

int addRoadMarkers(SceneData& scene, const RoadRows& rows, const std::vector<RoadSection>& sections,
                   const RibbonLook& look) {
  const PostSides sides(rows, sections, look);
  const RouteLine& line = scene.roadLine;
  const float end = line.length() - 1;
  const int bands = static_cast<int>(std::ceil(std::max(end, 0.0f) / bandM));
  std::vector<std::optional<TileMesh>> meshes(static_cast<std::size_t>(bands));
  std::atomic<int> posts = 0;
  parallelFor(bands, [&](int band) {
    const float from = bandM * static_cast<float>(band), to = std::min(from + bandM, end);
    MeshBuilder mesh;
    int number = std::max(static_cast<int>(std::ceil(from / look.markerEvery)), 1);
    for (float distance; (distance = look.markerEvery * static_cast<float>(number)) < to; ++number) {
      const RoadPlace road = roadPlaceAt(line, distance);
      const float3 colour = slopeColour(line, distance, look);
      const float3 offset = road.side * (look.roadHalfWidth + look.markerOffset);
      for (const std::size_t side : {0, 1}) {
        if (!sides.at(distance, side)) continue;
        addPost(mesh, {road.point + (side == 0 ? offset : -offset), road.forward, road.side}, distance,
                colour);
        ++posts;
      }
    }
    const float3 middle = line.pointAt(std::min(from + bandM / 2, end));
    meshes[static_cast<std::size_t>(band)] = mesh.finish("markers", {}, {true, middle.x, middle.z, 1100});
  });
  for (auto& mesh : meshes) {
    if (mesh) scene.ribbonTiles.push_back(std::move(*mesh));
  }
  return posts;
}

}  // namespace pv
