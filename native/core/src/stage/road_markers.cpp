#include "road_markers.h"

#include <algorithm>
#include <array>
#include <cmath>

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

}  // namespace

int addRoadMarkers(SceneData& scene, const RibbonLook& look) {
  const RouteLine& line = scene.roadLine;
  const float end = line.length() - 1;
  int posts = 0;
  MeshBuilder mesh;
  const auto finishBand = [&](float middle) {
    const float3 centre = line.pointAt(std::max(middle, 0.0f));
    if (auto made = mesh.finish("markers", {}, {true, centre.x, centre.z, 1100})) {
      scene.ribbonTiles.push_back(std::move(*made));
    }
  };

  float band = 0, distance = look.markerEvery;
  for (int i = 1; distance < end; distance = look.markerEvery * static_cast<float>(++i)) {
    if (const float own = std::floor(distance / bandM); own != band) {
      finishBand(distance - bandM / 2);
      band = own;
    }
    const RoadPlace road = roadPlaceAt(line, distance);
    const float3 colour = slopeColour(line, distance, look);
    for (const float offset :
         {look.roadHalfWidth + look.markerOffset, -look.roadHalfWidth - look.markerOffset}) {
      addPost(mesh, {road.point + road.side * offset, road.forward, road.side}, distance, colour);
      ++posts;
    }
  }
  finishBand(distance - bandM / 2);
  return posts;
}

}  // namespace pv
