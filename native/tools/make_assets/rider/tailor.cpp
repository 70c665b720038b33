#include "make_assets/rider/tailor.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace rider {
namespace {

using pv::float3;

constexpr float3 headward = {.77f, .64f, 0};  // along the bent back

Chart place(float left, float top, float wide, float high) {
  return {left / atlasMetres, top / atlasMetres, (left + wide) / atlasMetres, (top + high) / atlasMetres};
}

// The row's frame on the rider as it is modelled: along the garment, to the side, and ahead of the two.
struct Frame {
  float3 along, aside, ahead;
};

// The path of a garment's middle when the rider stands upright.
struct Path {
  float3 at;                   // of the row's middle
  float3 aside, ahead, along;  // where the frame's directions point then
};

Path trunkPath(float gone, float start) {
  return {{0, start + gone, 0}, {1, 0, 0}, {0, 0, 1}, {0, 1, 0}};
}

// Out of the shoulder and down: the first part bends, the rest hangs.
Path armPath(float gone) {
  constexpr float bend = .15f, quarter = std::numbers::pi_v<float> / 2;
  const float angle = std::min(gone / bend, 1.0f) * quarter, radius = bend / quarter;
  const float out = std::sin(angle), down = std::cos(angle);
  const float hanging = std::max(gone - bend, 0.0f);
  return {{.110f + radius * out, .690f - radius * (1 - down) - hanging, 0},
          {out, down, 0},
          {0, 0, 1},
          {down, -out, 0}};
}

Path legPath(float gone, float start) {
  return {{.105f, start - gone, 0}, {1, 0, 0}, {0, 0, 1}, {0, -1, 0}};
}

Path pathOf(Garment garment, float gone) {
  switch (garment) {
    case Garment::jersey:
      return trunkPath(gone, jerseyHem);
    case Garment::sleeve:
      return armPath(gone);
    case Garment::glove:
      return armPath(gone + .62f);
    case Garment::thigh:
      return legPath(gone, shortsTop);
    case Garment::sock:
      return legPath(gone, -.67f);
    default:
      return trunkPath(gone, 0);
  }
}

float3 beside(float3 direction, float3 axis) {
  return pv::normalize(direction - axis * pv::dot(direction, axis));
}

Frame frameOf(Garment garment, float3 along) {
  const bool arm = garment == Garment::sleeve || garment == Garment::glove;
  Frame frame;
  frame.along = along;
  frame.aside = beside(arm ? headward : float3{0, 0, 1}, along);
  const bool down = garment == Garment::thigh || garment == Garment::sock || arm;
  frame.ahead = down ? pv::cross(frame.aside, along) : pv::cross(along, frame.aside);
  return frame;
}

}  // namespace

Chart atlasChart(const Piece& piece) {
  const bool left = piece.surface.mirrored;
  switch (piece.garment) {
    case Garment::jersey:
      return place(.012f, .012f, 1.000f, .588f);
    case Garment::hips:
      return place(.012f, .624f, 1.000f, .210f);
    case Garment::sleeve:
      return place(1.036f, left ? .012f : .346f, .400f, .310f);
    case Garment::thigh:
      return place(left ? .012f : .656f, .858f, .620f, .410f);
    case Garment::glove:
      return place(left ? .012f : .256f, 1.292f, .220f, .146f);
    default:
      return place(left ? .500f : .774f, 1.292f, .250f, .146f);
  }
}

std::vector<float3> standingUpright(const Piece& piece) {
  const Surface& s = piece.surface;
  const float side = s.mirrored ? -1 : 1;
  const auto right = [&](float3 p) { return float3{p.x, p.y, p.z * side}; };
  const std::size_t columns = s.columns(), rows = s.rows.size();
  std::vector<float3> out;
  float gone = 0;
  for (std::size_t row = 0; row < rows; ++row) {
    const float3 centre = right(s.rows[row].centre);
    if (row > 0) gone += pv::length(centre - right(s.rows[row - 1].centre));
    // Over some rows: those of a hem stand close together.
    const std::size_t before = row - std::min<std::size_t>(row, 4), after = std::min(row + 4, rows - 1);
    const float3 along = pv::normalize(right(s.rows[after].centre) - right(s.rows[before].centre));
    const Frame frame = frameOf(piece.garment, along);
    const Path path = pathOf(piece.garment, gone);
    for (std::size_t column = 0; column < columns; ++column) {
      const float3 way = right(s.positions[row * columns + column]) - centre;
      float3 p = path.at + path.aside * pv::dot(way, frame.aside) + path.ahead * pv::dot(way, frame.ahead) +
                 path.along * pv::dot(way, frame.along);
      p.x *= side;
      out.push_back(p);
    }
  }
  return out;
}

// Round the trunk 0 is the right side, 0.25 the belly, 0.5 the left side and 0.75 the back.
Panel panelAt(Garment garment, float around, float along) {
  const auto near = [&](float middle, float reach) {
    const float away = std::fabs(around - middle);
    return std::min(away, 1 - away) < reach;
  };
  switch (garment) {
    case Garment::jersey:
      if (along > .965f) return Panel::collar;
      if (near(.25f, .0042f)) return Panel::zipper;
      if (along < .030f) return Panel::hem;
      // A yoke that reaches a little farther down the back.
      if (along > .654f + .028f * std::sin(2 * std::numbers::pi_v<float> * around)) return Panel::shoulders;
      if (near(0, .050f) || near(.5f, .050f)) return Panel::sides;
      return around < .5f ? Panel::front : Panel::back;
    case Garment::sleeve:
      return along > .92f ? Panel::cuffs : Panel::sleeves;
    case Garment::thigh:
      return along > .91f ? Panel::grippers : Panel::bibs;
    case Garment::glove:
      return Panel::gloves;
    case Garment::sock:
      return Panel::socks;
    default:
      return Panel::bibs;
  }
}

}  // namespace rider
