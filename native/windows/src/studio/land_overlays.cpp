// The road as a band on the land, and the marks of the road's tools.
#include <algorithm>
#include <cmath>

#include "studio/land_editor.h"
#include "studio/mark_colours.h"

namespace pvw {

namespace tile = pv::tile;

namespace {

constexpr double steepestRoad = 0.2;  // rise over run

// The shader draws a road by its normals: x is how far a vertex is from the middle, -1 to 1; on what stands upright, z
// is more than 0, and x the height.
//
// A flat band is thinner than a pixel where one looks along the ground, and would break into dashes: another
// stands on its middle. The band's vertices come in pairs, one for each side.
void standUpright(tile::MeshData& band, float height, bool loop) {
  const std::uint32_t flat = band.vertexCount();
  for (std::uint32_t i = 0; i < flat; i += 2) {
    const pv::float3 middle = (band.positions[i] + band.positions[i + 1]) * 0.5f;
    const pv::VertexColour colour = band.colours[i];
    band.add(middle, {0, 0, 0.5f}, colour);
    band.add(middle + pv::float3{0, height, 0}, {height, 0, 1}, colour);
  }
  for (std::uint32_t i = 0; i < flat; i += 2) {
    if (i + 2 >= flat && !loop) break;
    const std::uint32_t foot = flat + i, next = flat + (i + 2) % flat;
    band.triangle(foot, next, foot + 1);
    band.triangle(foot + 1, next, next + 1);
  }
}

tile::MeshData roadBand(const tile::RoadLayout& road, const tile::TileTerrain& terrain, float distance) {
  const float lift = std::max(1.5f, 0.0012f * distance);
  std::vector<pv::float3> points, colours;
  for (std::size_t i = 0; i < road.cut.size(); ++i) {
    const auto height = static_cast<float>(std::max(road.ground[i], road.profile[i]));
    points.push_back({static_cast<float>(road.samples[i].x), terrain.drawnHeight(height) + lift,
                      static_cast<float>(-road.samples[i].y)});
    colours.push_back(road.cut[i] ? marks::roadCut : marks::roadOnGround);
  }
  const float width = std::max(14.0f, 0.011f * distance);
  tile::MeshData band = tile::roadRibbon(points, width, colours, road.loop);
  for (std::size_t i = 0; i < band.normals.size(); ++i) band.normals[i] = {i % 2 ? -1.0f : 1.0f, 0, 0};
  standUpright(band, 0.5f * width, road.loop);
  return band;
}

// Over as long a way as the road's own steepest place.
bool steepGroundAlong(const tile::RoadLayout& road) {
  constexpr double wayM = 100;
  for (std::size_t i = 0, j = 0; i < road.cut.size(); ++i) {
    while (j + 1 < road.cut.size() && road.distances[j] - road.distances[i] < wayM) ++j;
    const double way = std::max(road.distances[j] - road.distances[i], wayM);
    if (std::abs(road.ground[j] - road.ground[i]) > steepestRoad * way) return true;
  }
  return false;
}

std::string noteAbout(const tile::RoadLayout& road) {
  if (std::ranges::find(road.cut, true) == road.cut.end()) return "";
  return steepGroundAlong(road) ? "Red: steeper than 20 % there. It will be cut into the hill or built up."
                                : "Red: the road is cut into the hill or built up there.";
}

}  // namespace

void LandEditor::refreshOverlays() {
  if (!isOpen()) return;
  overlayDistance_ = orbit.distance;
  const auto groundAt = [&](double x, double y) { return tile::sampleHeight(terrain_->heights(), x, y); };
  const tile::Path path = tile::smoothRoad(roadPoints_, state_.loop, 10);
  layout_ = tile::layoutRoad(path.size() < 2 ? tile::Path() : path, state_.loop, steepestRoad, groundAt);
  state_.roadNote = noteAbout(layout_);
  state_.roadReady = layout_.samples.size() >= 2;
  state_.roadLength = layout_.length;
  state_.roadClimb = layout_.ascent;
  state_.roadSteepest = layout_.steepest;
  state_.profileDistance.assign(layout_.distances.begin(), layout_.distances.end());
  state_.profileHeight.assign(layout_.profile.begin(), layout_.profile.end());

  overlays_.clear();
  if (state_.roadReady) overlays_.push_back(roadBand(layout_, *terrain_, orbit.distance));
  if (state_.tool == LandTool::road && !roadPoints_.empty()) {
    std::vector<pv::float3> points;
    for (const pv::double2& at : roadPoints_) {
      points.push_back(
          {static_cast<float>(at.x), terrain_->viewHeight(at.x, -at.y) + 3, static_cast<float>(-at.y)});
    }
    const float reach = pickRadius(), radius = 0.35f * reach;
    if (state_.roadMode != RoadMode::draw) {
      overlays_.push_back(
          tile::ringMarkers(points, radius, std::max(4.0f, 0.35f * radius), marks::roadPoint));
    }
    if (!state_.loop) {
      overlays_.push_back(tile::ringMarkers({points[0]}, 30, std::max(5.0f, 0.15f * reach), marks::brush));
    }
  }
  showOverlays();
}

void LandEditor::showOverlays() {
  std::vector<tile::MeshData> shown = overlays_;
  if (ring_) shown.push_back(*ring_);
  view_.setOverlays(shown);
}

}  // namespace pvw
