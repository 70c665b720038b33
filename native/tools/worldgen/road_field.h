#pragma once
#include <cstddef>
#include <cstdint>
#include <vector>

#include "worldgen/road.h"

namespace worldgen {

// Where a place lies beside the roads, and how high they are around it.
struct RoadView {
  float distance = 0;  // to the nearest point of any road, on the map
  float along = 0;     // of that point, on its road, metres on the map
  float side = 0;      // 1 left of travel there, −1 right of it
  float near = 0;      // mean height of the roads, weighted by closeness: close by, the road's own
  float wide = 0;      // the same over some 300 m
};

// Answers such questions quickly for places anywhere, millions of times for a world: roads are cut into
// pieces, and what is far away counts as one point. Numbers lie in columns whose length is a multiple of
// eight, so that the compiler takes several at once.
class RoadField {
 public:
  explicit RoadField(const std::vector<Road>& roads);
  RoadView at(double x, double z) const;
  float distance(double x, double z) const;

 private:
  struct Column {
    std::vector<float> x, z, height;
    void add(float px, float pz, float y) { x.push_back(px), z.push_back(pz), height.push_back(y); }
  };
  struct Piece {
    float along;           // where it begins on its road
    std::uint32_t points;  // how many of its row in points_ are its own
  };
  struct Nearest {
    float square;
    std::size_t piece, point;
    float share;  // of the way to the next point
  };
  Nearest nearest(float x, float z, float* pieceSquares) const;

  std::vector<Piece> pieces_;
  Column middles_;  // of the pieces
  Column points_;   // every 2 m, a row of 40 for each piece
  Column samples_;  // every 8 m, a row of 8 for each piece
};

}  // namespace worldgen
