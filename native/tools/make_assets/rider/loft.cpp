#include "make_assets/rider/loft.h"

#include <cmath>
#include <cstdint>
#include <numbers>

namespace rider {
namespace {

using pv::float3;

struct Section {
  Ring ring;
  float3 across, depth, tangent;
};

Ring operator+(const Ring& a, const Ring& b) { return {a.centre + b.centre, a.wide + b.wide, a.deep + b.deep}; }
Ring operator*(const Ring& a, float s) { return {a.centre * s, a.wide * s, a.deep * s}; }

float gap(const Ring& a, const Ring& b) { return std::max(pv::length(b.centre - a.centre), 1e-4f); }

// The way through a ring, weighted so that close neighbours don't make it overshoot.
Ring slopeAt(const std::vector<Ring>& rings, std::size_t i) {
  const auto toNext = [&](std::size_t k) {
    return (rings[k + 1] + rings[k] * -1) * (1 / gap(rings[k], rings[k + 1]));
  };
  if (i == 0) return toNext(0);
  if (i + 1 == rings.size()) return toNext(i - 1);
  const float before = gap(rings[i - 1], rings[i]), after = gap(rings[i], rings[i + 1]);
  return (toNext(i - 1) * after + toNext(i) * before) * (1 / (before + after));
}

float signedPower(float v, float power) { return std::copysign(std::pow(std::fabs(v), power), v); }

float3 across(float3 direction, float3 axis) {
  return pv::normalize(direction - axis * pv::dot(direction, axis));
}

void addRow(Surface& out, const Section& s, float exponent, float along) {
  out.rows.push_back({s.ring.centre, along, true});
  for (int k = 0; k <= out.round; ++k) {
    const float angle = 2 * std::numbers::pi_v<float> * static_cast<float>(k % out.round) /
                        static_cast<float>(out.round);
    out.positions.push_back(s.ring.centre +
                            s.across * (s.ring.wide * signedPower(std::cos(angle), 2 / exponent)) +
                            s.depth * (s.ring.deep * signedPower(std::sin(angle), 2 / exponent)));
  }
}

// From the neighbours on the grid; closed: the last row is the first.
void smoothNormals(Surface& out, bool closed) {
  const std::size_t rows = out.rows.size(), columns = out.columns(), round = columns - 1;
  out.normals.resize(out.positions.size());
  for (std::size_t r = 0; r < rows; ++r) {
    const std::size_t up = r + 1 < rows ? r + 1 : closed ? 1 : r;
    const std::size_t down = r > 0 ? r - 1 : closed ? rows - 2 : 0;
    for (std::size_t k = 0; k < columns; ++k) {
      const auto at = [&](std::size_t row, std::size_t column) {
        return out.positions[row * columns + column % round];
      };
      const float3 turn = at(r, k + 1) - at(r, k + round - 1), way = at(up, k) - at(down, k);
      out.normals[r * columns + k] = pv::normalize(pv::cross(turn, way));
    }
  }
}

// Closes an end with a flat face of its own normals.
void addCap(Surface& out, const Section& end, bool atStart, float exponent) {
  Surface cap;
  cap.round = out.round;
  const float along = atStart ? 0 : 1;
  Section middle = end;
  middle.ring.wide = middle.ring.deep = 0;
  addRow(cap, atStart ? middle : end, exponent, along);
  addRow(cap, atStart ? end : middle, exponent, along);
  cap.normals.assign(cap.positions.size(), atStart ? -end.tangent : end.tangent);
  const auto put = [&](auto& to, const auto& from) {
    to.insert(atStart ? to.begin() : to.end(), from.begin(), from.end());
  };
  if (atStart) cap.rows.back().joinsNext = false;
  if (!atStart) out.rows.back().joinsNext = false;
  put(out.rows, cap.rows);
  put(out.positions, cap.positions);
  put(out.normals, cap.normals);
}

}  // namespace

std::vector<Ring> smoothRings(const std::vector<Ring>& rings, float spacing) {
  std::vector<Ring> out;
  for (std::size_t i = 0; i + 1 < rings.size(); ++i) {
    const float size = gap(rings[i], rings[i + 1]);
    const Ring a = slopeAt(rings, i) * size, b = slopeAt(rings, i + 1) * size;
    const int steps = std::max(1, static_cast<int>(std::lround(size / spacing)));
    for (int k = 0; k < steps; ++k) {
      const float t = static_cast<float>(k) / static_cast<float>(steps), t2 = t * t, t3 = t2 * t;
      out.push_back(rings[i] * (2 * t3 - 3 * t2 + 1) + a * (t3 - 2 * t2 + t) +
                    rings[i + 1] * (3 * t2 - 2 * t3) + b * (t3 - t2));
    }
  }
  out.push_back(rings.back());
  return out;
}

Surface makeLoft(const Loft& loft) {
  const std::vector<Ring> rings = smoothRings(loft.rings, loft.spacing);
  std::vector<Section> sections;
  const bool fixedNormal = pv::length(loft.normal) > 0;
  for (std::size_t i = 0; i < rings.size(); ++i) {
    const float3 tangent = fixedNormal ? pv::normalize(loft.normal) : pv::normalize(slopeAt(rings, i).centre);
    sections.push_back({rings[i], {}, {}, tangent});
  }

  // From its start the direction of "wide" is carried along without a twist.
  std::size_t start = 0;
  for (std::size_t i = 0; i < rings.size(); ++i) {
    const float3 wanted = loft.rings[loft.start].centre;
    if (pv::length(rings[i].centre - wanted) < pv::length(rings[start].centre - wanted)) start = i;
  }
  sections[start].across = across(loft.across, sections[start].tangent);
  for (std::size_t i = start + 1; i < sections.size(); ++i)
    sections[i].across = across(sections[i - 1].across, sections[i].tangent);
  for (std::size_t i = start; i-- > 0;)
    sections[i].across = across(sections[i + 1].across, sections[i].tangent);

  Surface out;
  out.round = loft.round;
  float length = 0, gone = 0;
  for (std::size_t i = 1; i < rings.size(); ++i) length += gap(rings[i - 1], rings[i]);
  for (std::size_t i = 0; i < sections.size(); ++i) {
    if (i > 0) gone += gap(rings[i - 1], rings[i]);
    sections[i].depth = pv::cross(sections[i].tangent, sections[i].across);
    addRow(out, sections[i], loft.exponent, gone / length);
  }
  smoothNormals(out, false);
  addCap(out, sections.back(), false, loft.exponent);
  addCap(out, sections.front(), true, loft.exponent);
  return out;
}

Surface makeHoop(float3 centre, float radius, float wide, float deep, float exponent, int segments,
                 int round) {
  Surface out;
  out.round = round;
  for (int i = 0; i <= segments; ++i) {
    const float angle =
        2 * std::numbers::pi_v<float> * static_cast<float>(i % segments) / static_cast<float>(segments);
    const float3 outward = {std::cos(angle), std::sin(angle), 0};
    const float3 tangent = {-outward.y, outward.x, 0};
    const Section section = {
        {centre + outward * radius, wide, deep}, outward, pv::cross(tangent, outward), tangent};
    addRow(out, section, exponent, static_cast<float>(i) / static_cast<float>(segments));
  }
  smoothNormals(out, true);
  return out;
}

Surface mirrored(Surface surface) {
  for (Surface::Row& row : surface.rows) row.centre.z = -row.centre.z;
  for (float3& p : surface.positions) p.z = -p.z;
  for (float3& n : surface.normals) n.z = -n.z;
  surface.mirrored = !surface.mirrored;
  return surface;
}

std::vector<std::uint32_t> trianglesOf(const Surface& surface) {
  std::vector<std::uint32_t> out;
  const std::size_t columns = surface.columns();
  const auto add = [&](std::size_t a, std::size_t b, std::size_t c) {
    const float3 p = surface.positions[a], q = surface.positions[b], r = surface.positions[c];
    if (pv::length(pv::cross(q - p, r - p)) < 1e-11f) return;  // at the middle of a cap
    if (surface.mirrored) std::swap(b, c);
    for (const std::size_t i : {a, b, c}) out.push_back(static_cast<std::uint32_t>(i));
  };
  for (std::size_t row = 0; row + 1 < surface.rows.size(); ++row) {
    if (!surface.rows[row].joinsNext) continue;
    for (std::size_t k = 0; k + 1 < columns; ++k) {
      const std::size_t a = row * columns + k, b = a + columns;
      add(a, a + 1, b + 1);
      add(a, b + 1, b);
    }
  }
  return out;
}

}  // namespace rider
