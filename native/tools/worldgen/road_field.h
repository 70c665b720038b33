#pragma once
#include <cstdint>
#include <vector>

#include "worldgen/road.h"

namespace worldgen {

// Where a place lies beside the roads, and how high they are around it.
struct RoadView {
  float distance = 0;  // to the nearest point of any road, on the map
  float along = 0;     // of that point, on its road, metres on the map
  float side = 0;      // 1 left of travel there, −1 right of it
  int road = 0;        // index in the list of roads
  float near = 0;      // mean height of the roads, weighted by closeness: close by, the road's own
  float wide = 0;      // the same over some 300 m
};

// Answers such questions quickly for places anywhere: roads are cut into pieces, and what is far away counts as
// one point.
class RoadField {
 public:
  explicit RoadField(const std::vector<Road>& roads);
  RoadView at(double x, double z) const;
  float distance(double x, double z) const;

 private:
  struct Piece {
    float x, z, radius, height;
    std::uint32_t first, count;  // in points_
    std::int32_t road;
    float along;
  };
  struct Point {
    float x, z, height;
  };
  struct Nearest {
    float square;
    std::size_t piece, point;
    float share;
  };
  Nearest nearest(float x, float z) const;

  std::vector<Piece> pieces_;
  std::vector<Point> points_;  // every 2 m; the last point of a piece is the first of the next
};

}  // namespace worldgen
