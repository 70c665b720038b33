#include "make_assets/rider/loft.h"

#include <algorithm>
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

Ring operator+(const Ring& a, const Ring& b) {
  return {a.centre + b.centre, a.wide + b.wide, a.deep + b.deep};
}
Ring operator*(const Ring& a, float s) {
  return {a.centre * s, a.wide * s, a.deep * s};
}

float gap(const Ring& a, const Ring& b) {
  return std::max(pv::length(b.centre - a.centre), 1e-4f);
}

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

float signedPower(float v, float power) {
  return std::copysign(std::pow(std::fabs(v), power), v);
}

float3 across(float3 direction, float3 axis) {
  return pv::normalize(direction - axis * pv::dot(direction, axis));
}

// A point of the ring of half sizes 1.
pv::float2 onRing(int column, int round, float exponent) {
  const float angle =
      2 * std::numbers::pi_v<float> * static_cast<float>(column % round) / static_cast<float>(round);
  return {signedPower(std::cos(angle), 2 / exponent), signedPower(std::sin(angle), 2 / exponent)};
}

void addRow(Surface& out, const Section& s, float exponent, float along) {
  out.rows.push_back({s.ring.centre, along, true});
  for (int k = 0; k <= out.round; ++k) {
    const pv::float2 p = onRing(k, out.round, exponent);
    out.positions.push_back(s.ring.centre + s.across * (s.ring.wide * p.x) + s.depth * (s.ring.deep * p.y));
  }
}

// Of a point of a ring from which the surface goes on along way.
float3 normalAt(const Section& s, int column, int round, float exponent, float3 way) {
  const pv::float2 before = onRing(column + round - 1, round, exponent),
                   after = onRing(column + 1, round, exponent);
  const float3 turn =
      s.across * (s.ring.wide * (after.x - before.x)) + s.depth * (s.ring.deep * (after.y - before.y));
  return pv::normalize(pv::cross(turn, way));
}

// As if the rings stood side by side: in a tight bend they cross, and their own neighbours would turn the
// surface inside out.
void addNormals(Surface& out, const std::vector<Section>& sections, float exponent) {
  for (std::size_t i = 0; i < sections.size(); ++i) {
    const Section& s = sections[i];
    const Ring& before = sections[i == 0 ? 0 : i - 1].ring;
    const Ring& after = sections[std::min(i + 1, sections.size() - 1)].ring;
    for (int k = 0; k <= out.round; ++k) {
      const pv::float2 p = onRing(k, out.round, exponent);
      const float3 way = after.centre - before.centre + s.across * ((after.wide - before.wide) * p.x) +
                         s.depth * ((after.deep - before.deep) * p.y);
      out.normals.push_back(normalAt(s, k, out.round, exponent, way));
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

namespace {

std::vector<Section> sectionsOf(const Loft& loft) {
  const std::vector<Ring> rings = smoothRings(loft.rings, loft.spacing);
  std::vector<Section> sections;
  const bool fixedNormal = pv::length(loft.normal) > 0;
  for (std::size_t i = 0; i < rings.size(); ++i) {
    const float3 tangent = fixedNormal ? pv::normalize(loft.normal) : pv::normalize(slopeAt(rings, i).centre);
    sections.push_back({rings[i], {}, {}, tangent});
  }

  // The direction of "wide" is carried along without a twist.
  float3 wide = loft.across;
  for (Section& section : sections) section.across = wide = across(wide, section.tangent);
  for (Section& section : sections) section.depth = pv::cross(section.tangent, section.across);
  return sections;
}

}  // namespace

float Surface::columnAt(float around) const {
  if (turns.empty()) return around * static_cast<float>(round);
  const auto next = std::upper_bound(turns.begin() + 1, turns.end() - 1, around), before = next - 1;
  return static_cast<float>(before - turns.begin()) + (around - *before) / (*next - *before);
}

Surface makeLoft(const Loft& loft) {
  const std::vector<Section> sections = sectionsOf(loft);
  Surface out;
  out.round = loft.round;
  float length = 0, gone = 0;
  for (std::size_t i = 1; i < sections.size(); ++i) length += gap(sections[i - 1].ring, sections[i].ring);
  for (std::size_t i = 0; i < sections.size(); ++i) {
    if (i > 0) gone += gap(sections[i - 1].ring, sections[i].ring);
    addRow(out, sections[i], loft.exponent, gone / length);
  }
  addNormals(out, sections, loft.exponent);
  addCap(out, sections.back(), false, loft.exponent);
  addCap(out, sections.front(), true, loft.exponent);
  return out;
}

Surface fromRow(const Surface& surface, std::size_t row) {
  Surface out = surface;
  const auto first = static_cast<std::ptrdiff_t>(row),
             point = first * static_cast<std::ptrdiff_t>(surface.columns());
  out.rows.erase(out.rows.begin(), out.rows.begin() + first);
  out.positions.erase(out.positions.begin(), out.positions.begin() + point);
  out.normals.erase(out.normals.begin(), out.normals.begin() + point);
  return out;
}

void blendInto(Surface& surface, const Loft& other, float reach) {
  const std::vector<Section> sections = sectionsOf(other);
  for (std::size_t i = 0; i < surface.positions.size(); ++i) {
    const float3 p = surface.positions[i];
    const Section* nearest = &sections[0];
    float least = 1e9f;
    for (const Section& s : sections) {
      const float beside =
          std::fabs(pv::dot(p - s.ring.centre, s.tangent)) + .2f * pv::length(p - s.ring.centre);
      if (beside < least) least = beside, nearest = &s;
    }
    const Section& s = *nearest;
    const float3 from = p - s.ring.centre;
    const float x = pv::dot(from, s.across) / s.ring.wide, y = pv::dot(from, s.depth) / s.ring.deep;
    const float beyond = std::fabs(pv::dot(from, s.tangent));  // past an end
    const float size = std::pow(
        std::pow(std::fabs(x), other.exponent) + std::pow(std::fabs(y), other.exponent), 1 / other.exponent);
    const float distance = std::fabs(size - 1) * (s.ring.wide + s.ring.deep) / 2 + beyond;
    if (distance >= reach) continue;
    const float3 outward = pv::normalize(s.across * (signedPower(x, other.exponent - 1) / s.ring.wide) +
                                         s.depth * (signedPower(y, other.exponent - 1) / s.ring.deep));
    const float share = 1 - distance / reach;
    const float swell = reach / 5;
    surface.positions[i] = p + pv::normalize(surface.normals[i] + outward) * (swell * share * share);
    surface.normals[i] = pv::normalize(pv::mix(surface.normals[i], outward, .5f * share));
  }
}

void emboss(Surface& surface, Relief relief, float start) {
  const std::size_t columns = surface.columns(), rows = surface.rows.size();
  const std::vector<float3> plain = surface.positions;
  // The faces that close its ends follow the ring beside them.
  const std::size_t first = surface.rows[1].joinsNext ? 0 : 2,
                    end = surface.rows[rows - 3].joinsNext ? rows : rows - 2;
  float metres = start;
  for (std::size_t row = 0; row < rows; ++row) {
    if (row > 0) metres += pv::length(surface.rows[row].centre - surface.rows[row - 1].centre);
    const std::size_t before = row - std::min<std::size_t>(row, 1), after = std::min(row + 1, rows - 1);
    for (std::size_t k = 0; k < columns && row >= first && row < end; ++k) {
      const std::size_t i = row * columns + k, last = columns - 1;
      const float around = static_cast<float>(k % last) / static_cast<float>(last);
      const float3 round =
          plain[row * columns + (k + 1) % last] - plain[row * columns + (k + last - 1) % last];
      const float girth = pv::length(round) * static_cast<float>(last) / 2;
      const float3 n = surface.normals[i];
      surface.positions[i] = plain[i] + n * relief(around, metres);
      constexpr float step = .004f;
      const float aside = step / std::max(girth, .02f);
      const float slopeRound = (relief(around + aside, metres) - relief(around - aside, metres)) / (2 * step);
      const float slopeAlong = (relief(around, metres + step) - relief(around, metres - step)) / (2 * step);
      const float3 along = pv::normalize(plain[after * columns + k] - plain[before * columns + k]);
      surface.normals[i] = pv::normalize(n - pv::normalize(round) * slopeRound - along * slopeAlong);
    }
  }
  const auto copyRow = [&](std::size_t from, std::size_t to) {
    std::copy_n(surface.positions.begin() + static_cast<std::ptrdiff_t>(from * columns), columns,
                surface.positions.begin() + static_cast<std::ptrdiff_t>(to * columns));
  };
  if (first > 0) copyRow(2, 1);
  if (end < rows) copyRow(end - 1, end);
}

void alignNormals(Surface& a, Surface& b, float reach) {
  const auto aligned = [&](const Surface& from, const Surface& to) {
    std::vector<float3> normals = from.normals;
    for (std::size_t i = 0; i < normals.size(); ++i) {
      float nearest = 2 * reach;
      std::size_t other = to.positions.size();
      for (std::size_t k = 0; k < to.positions.size(); ++k) {
        const float away = pv::length(to.positions[k] - from.positions[i]);
        if (away < nearest) nearest = away, other = k;
      }
      if (other == to.positions.size()) continue;
      const float alike = pv::clamp01(2 * pv::dot(normals[i], to.normals[other]) - .6f);
      const float share = alike * (1 - pv::smoothstep01(nearest / reach - 1));
      normals[i] = pv::normalize(normals[i] + to.normals[other] * share);
    }
    return normals;
  };
  std::vector<float3> ofA = aligned(a, b);
  b.normals = aligned(b, a);
  a.normals = std::move(ofA);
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
    for (int k = 0; k <= round; ++k) out.normals.push_back(normalAt(section, k, round, exponent, tangent));
  }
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
