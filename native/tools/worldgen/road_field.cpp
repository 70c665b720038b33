/*
 * Finds the closest road point to a place and a weighted mean of the road heights around it. The
 * constructor cuts roads into pieces and stores three views of each piece: a middle, eight samples
 * and a row of points. nearest() measures all middles, leaves their squared distances in the
 * caller's array, and searches only the rows that can hold the closest point. at() reuses those
 * squares to choose between middle and samples for each piece.
 */
#include "worldgen/road_field.h"

#include <algorithm>
#include <cmath>
#include <stdexcept>

namespace worldgen {
namespace {
constexpr std::size_t lanes = 8;
constexpr std::size_t pieceSteps = 32, spacing = 2;  // a piece is 64 m long
constexpr std::size_t pointRow = 40;                 // its 33 points, filled up with the last one
// at() and distance() keep arrays of this size on the stack; the check in the constructor keeps
// their indices inside.
constexpr std::size_t mostPieces = 1024;
constexpr float nobody = 1e8f;  // a place so far away that it has no weight

struct Weighted {
  float near[lanes] = {}, nearWeight[lanes] = {}, wide[lanes] = {}, wideWeight[lanes] = {};

  // One road point a lane, each standing for count samples.
  void add(const float* px, const float* pz, const float* height, const float* count, float x, float z) {
    for (std::size_t l = 0; l < lanes; ++l) {
      const float dx = px[l] - x, dz = pz[l] - z, square = dx * dx + dz * dz;
      // The constants are 5 m and 300 m squared: at 5 m a point has a quarter of the near weight
      // it has at 0 m, while the wide weight falls that far only at 300 m.
      const float n = 1 / (square + 25), w = 1 / (square + 90000);
      const float nn = n * n * count[l], ww = w * w * count[l];
      near[l] += nn * height[l], nearWeight[l] += nn;
      wide[l] += ww * height[l], wideWeight[l] += ww;
    }
  }
};

float sumOf(const float (&values)[lanes]) {
  float sum = 0;
  for (const float v : values) sum += v;
  return sum;
}
}  // namespace

RoadField::RoadField(const std::vector<Road>& roads) {
  for (const Road& road : roads) {
    const auto& line = road.points;
    // A full piece's last point is also the next one's first. A rest of a single step gets no
    // piece, so each piece has at least two points.
    for (std::size_t from = 0; from + 2 < line.size(); from += pieceSteps * spacing) {
      const std::size_t last = std::min(from + pieceSteps * spacing, line.size() - 1);
      const auto put = [&](Column& column, std::size_t i) {
        const pv::double3 p = line[std::min(i, last)];
        column.add(static_cast<float>(p.x), static_cast<float>(p.z), static_cast<float>(p.y));
      };
      // The count rounds up to include a shortened last stretch: with 5 steps left, the points lie
      // at 0, 2, 4 and 5, which makes 4.
      pieces_.push_back(
          {static_cast<float>(from), static_cast<std::uint32_t>((last - from + spacing - 1) / spacing + 1)});
      for (std::size_t i = 0; i < pointRow; ++i) put(points_, from + i * spacing);
      for (std::size_t i = 0; i < lanes; ++i) put(samples_, from + i * pieceSteps * spacing / lanes);
      put(middles_, (from + last) / 2);
    }
  }
  while (middles_.x.size() % lanes != 0) middles_.add(nobody, nobody, 0);
  if (middles_.x.size() > mostPieces) throw std::runtime_error("the roads are longer than 60 km");
}

RoadField::Nearest RoadField::nearest(float x, float z, float* squares) const {
  const std::size_t count = middles_.x.size();
  float least[lanes];
  std::fill(least, least + lanes, nobody * nobody);
  for (std::size_t i = 0; i < count; i += lanes) {
    for (std::size_t l = 0; l < lanes; ++l) {
      const float dx = middles_.x[i + l] - x, dz = middles_.z[i + l] - z, square = dx * dx + dz * dz;
      squares[i + l] = square;
      least[l] = square < least[l] ? square : least[l];
    }
  }
  // A middle is a point of the road itself, and no other point of its piece is further than half a length
  // from it.
  const float reach = std::sqrt(*std::min_element(least, least + lanes)) + pieceSteps * spacing / 2 + 0.5f;
  Nearest best = {nobody * nobody, 0, 0, 0};
  for (std::size_t p = 0; p < pieces_.size(); ++p) {
    // With the nearest middle 100 m away, a piece whose middle is beyond 132.5 m cannot hold a
    // closer point.
    if (squares[p] > reach * reach) continue;
    const float* px = &points_.x[p * pointRow];
    const float* pz = &points_.z[p * pointRow];
    float row[pointRow];
    std::fill(least, least + lanes, nobody * nobody);
    for (std::size_t i = 0; i < pointRow; i += lanes) {
      for (std::size_t l = 0; l < lanes; ++l) {
        const float dx = px[i + l] - x, dz = pz[i + l] - z, square = dx * dx + dz * dz;
        row[i + l] = square;
        least[l] = square < least[l] ? square : least[l];
      }
    }
    const float smallest = *std::min_element(least, least + lanes);
    // smallest was copied from row, so an exact comparison finds it. The first match wins, which
    // keeps closest off the copies that fill up the row.
    std::size_t closest = 0;
    while (row[closest] != smallest) ++closest;
    // Tries the stretches before and after the closest point, or just one at a piece's end. The
    // chosen point therefore has a successor in its row, which at() needs for b.
    for (std::size_t i = closest > 0 ? closest - 1 : 0; i <= closest && i + 1 < pieces_[p].points; ++i) {
      const float wx = px[i + 1] - px[i], wz = pz[i + 1] - pz[i], ox = x - px[i], oz = z - pz[i];
      const float t = std::clamp((ox * wx + oz * wz) / std::max(wx * wx + wz * wz, 1e-9f), 0.0f, 1.0f);
      const float rx = ox - wx * t, rz = oz - wz * t, square = rx * rx + rz * rz;
      if (square < best.square) best = {square, p, i, t};
    }
  }
  return best;
}

float RoadField::distance(double x, double z) const {
  // The squares are only scratch space here. A field without pieces answers 1e8, the root of the
  // starting value.
  float squares[mostPieces];
  return std::sqrt(nearest(static_cast<float>(x), static_cast<float>(z), squares).square);
}

RoadView RoadField::at(double worldX, double worldZ) const {
  const auto x = static_cast<float>(worldX), z = static_cast<float>(worldZ);
  float squares[mostPieces], counts[mostPieces];
  const Nearest nearby = nearest(x, z, squares);
  const std::size_t a = nearby.piece * pointRow + nearby.point, b = a + 1;
  RoadView view;
  view.distance = std::sqrt(nearby.square);
  view.along = pieces_[nearby.piece].along + (static_cast<float>(nearby.point) + nearby.share) * spacing;
  // Left of travel (tx, tz) is (tz, −tx).
  const float tx = points_.x[b] - points_.x[a], tz = points_.z[b] - points_.z[a];
  // Travelling east, (1, 0), a place 3 m to the north has a z offset of −3, so the sum is 3 and
  // side is 1. A place on the line counts as left.
  view.side = tz * (x - points_.x[a]) - tx * (z - points_.z[a]) >= 0 ? 1.0f : -1.0f;

  // Pieces nearby count by their samples, those far away as one point.
  constexpr float close = 300 * 300;
  constexpr float one[lanes] = {1, 1, 1, 1, 1, 1, 1, 1};
  Weighted sums;
  const std::size_t count = middles_.x.size();
  // A far middle weighs as much as the 8 samples it stands for, which keeps the change at 300 m
  // small. Close pieces get 0 because their samples are added below, and so do the fillers at the
  // end of the column.
  for (std::size_t i = 0; i < count; ++i)
    counts[i] = squares[i] < close || squares[i] > nobody * 1e4f ? 0.0f : float{lanes};
  for (std::size_t i = 0; i < count; i += lanes) {
    sums.add(&middles_.x[i], &middles_.z[i], &middles_.height[i], &counts[i], x, z);
  }
  for (std::size_t p = 0; p < pieces_.size(); ++p) {
    if (squares[p] >= close) continue;
    const std::size_t i = p * lanes;
    sums.add(&samples_.x[i], &samples_.z[i], &samples_.height[i], one, x, z);
  }
  // Dividing by the summed weights gives a mean: two points equally far away, at heights 100 and
  // 140, give 120.
  view.near = sumOf(sums.near) / sumOf(sums.nearWeight);
  view.wide = sumOf(sums.wide) / sumOf(sums.wideWeight);
  return view;
}

}  // namespace worldgen
