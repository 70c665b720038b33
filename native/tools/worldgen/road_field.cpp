#include "worldgen/road_field.h"

#include <algorithm>
#include <cmath>

namespace worldgen {
namespace {
constexpr std::uint32_t pointsInPiece = 32;  // 64 m
constexpr std::uint32_t pointsInSample = 4;  // heights are weighted every 8 m
constexpr float spacing = 2;
}  // namespace

RoadField::RoadField(const std::vector<Road>& roads) {
  for (std::size_t r = 0; r < roads.size(); ++r) {
    const auto& line = roads[r].points;
    for (std::size_t from = 0; from + 2 < line.size(); from += pointsInPiece * 2) {
      Piece piece = {};
      piece.first = static_cast<std::uint32_t>(points_.size());
      piece.road = static_cast<std::int32_t>(r);
      piece.along = static_cast<float>(from);
      for (std::size_t i = from; i <= from + pointsInPiece * 2; i += 2) {
        const pv::double3 p = line[std::min(i, line.size() - 1)];
        points_.push_back({static_cast<float>(p.x), static_cast<float>(p.z), static_cast<float>(p.y)});
        ++piece.count;
        if (i >= line.size() - 1) break;
      }
      const Point* points = &points_[piece.first];
      for (std::uint32_t i = 0; i < piece.count; ++i) {
        piece.x += points[i].x / static_cast<float>(piece.count);
        piece.z += points[i].z / static_cast<float>(piece.count);
        piece.height += points[i].height / static_cast<float>(piece.count);
      }
      for (std::uint32_t i = 0; i < piece.count; ++i) {
        piece.radius = std::max(piece.radius, std::hypot(points[i].x - piece.x, points[i].z - piece.z));
      }
      pieces_.push_back(piece);
    }
  }
}

RoadField::Nearest RoadField::nearest(float x, float z) const {
  float bound = 1e30f;
  for (const Piece& piece : pieces_) {
    const float dx = piece.x - x, dz = piece.z - z;
    bound = std::min(bound, std::sqrt(dx * dx + dz * dz) + piece.radius);
  }
  Nearest best = {1e30f, 0, 0, 0};
  for (std::size_t p = 0; p < pieces_.size(); ++p) {
    const Piece& piece = pieces_[p];
    const float dx = piece.x - x, dz = piece.z - z, reach = bound + piece.radius;
    if (dx * dx + dz * dz > reach * reach) continue;
    for (std::size_t i = piece.first; i + 1 < piece.first + piece.count; ++i) {
      const Point a = points_[i], b = points_[i + 1];
      const float wx = b.x - a.x, wz = b.z - a.z, px = x - a.x, pz = z - a.z;
      const float t = std::clamp((px * wx + pz * wz) / std::max(wx * wx + wz * wz, 1e-9f), 0.0f, 1.0f);
      const float ox = px - wx * t, oz = pz - wz * t, square = ox * ox + oz * oz;
      if (square < best.square) best = {square, p, i, t};
    }
  }
  return best;
}

float RoadField::distance(double x, double z) const {
  return std::sqrt(nearest(static_cast<float>(x), static_cast<float>(z)).square);
}

RoadView RoadField::at(double worldX, double worldZ) const {
  const auto x = static_cast<float>(worldX), z = static_cast<float>(worldZ);
  const Nearest nearby = nearest(x, z);
  const Piece& home = pieces_[nearby.piece];
  const Point a = points_[nearby.point], b = points_[nearby.point + 1];
  RoadView view;
  view.distance = std::sqrt(nearby.square);
  view.along = home.along + (static_cast<float>(nearby.point - home.first) + nearby.share) * spacing;
  // Left of travel (tx, tz) is (tz, −tx).
  view.side = (b.z - a.z) * (x - a.x) - (b.x - a.x) * (z - a.z) >= 0 ? 1.0f : -1.0f;
  view.road = home.road;

  float near = 0, wide = 0, nearWeight = 0, wideWeight = 0;
  const auto add = [&](float px, float pz, float height, float count) {
    const float dx = px - x, dz = pz - z, square = dx * dx + dz * dz;
    const float n = 1 / (square + 25), w = 1 / (square + 90000);
    near += n * n * height * count, nearWeight += n * n * count;
    wide += w * w * height * count, wideWeight += w * w * count;
  };
  for (const Piece& piece : pieces_) {
    const float dx = piece.x - x, dz = piece.z - z;
    if (dx * dx + dz * dz > 300 * 300) {
      add(piece.x, piece.z, piece.height, static_cast<float>(piece.count) / pointsInSample);
      continue;
    }
    for (std::uint32_t i = 0; i + 1 < piece.count; i += pointsInSample) {
      const Point& p = points_[piece.first + i];
      add(p.x, p.z, p.height, 1);
    }
  }
  view.near = near / nearWeight;
  view.wide = wide / wideWeight;
  return view;
}

}  // namespace worldgen
