/*
 * Gathers simple shapes as records of sixteen numbers and writes them out as one array of floats.
 * The shape methods work out a middle, two axes and half sizes, or take four corners, and each
 * record gets the material that is set at that moment. Records stay doubles until write has moved
 * them, so that the sums are done before precision drops.
 */
#include "worldgen/features/structures.h"

#include <cmath>

namespace worldgen {
namespace {
constexpr std::size_t floatsARecord = 16;
// write tells the two record layouts apart by these numbers: from stripKind up a record holds four
// corners, below it a middle, axes and half sizes. A new kind has to go on the right side of that
// border.
constexpr int boxKind = 0, cylinderKind = 1, panelKind = 3, stripKind = 4, groundKind = 5;
constexpr pv::double3 up = {0, 1, 0};

pv::double3 rightOf(const Spot& spot) {
  return {spot.right.x, 0, spot.right.y};
}
}  // namespace

void StructureList::add(pv::double3 middle, pv::double3 a, pv::double3 b, pv::float3 half, int kind,
                        float offset) {
  records_.insert(records_.end(), {middle.x, middle.y, middle.z, a.x, a.y, a.z, b.x, b.y, b.z, half.x, half.y,
                                   half.z, double(material_), double(kind), 0, offset});
}

void StructureList::box(const Spot& middle, pv::float3 half) {
  add(middle.at, rightOf(middle), up, half, boxKind);
}

// The second axis is an upright tilted with the slope: 3 m along x and 4 m up give the axes (0.6,
// 0.8, 0) and (-0.8, 0.6, 0). The ends must lie apart in plan, as that axis divides by level.
void StructureList::beam(pv::double3 from, pv::double3 to, float halfHeight, float halfWidth) {
  const double x = to.x - from.x, y = to.y - from.y, z = to.z - from.z, level = std::hypot(x, z),
               length = std::hypot(level, y);
  add({(from.x + to.x) / 2, (from.y + to.y) / 2, (from.z + to.z) / 2}, {x / length, y / length, z / length},
      {-x * y / (level * length), level / length, -z * y / (level * length)},
      {static_cast<float>(length / 2), halfHeight, halfWidth}, boxKind);
}

void StructureList::post(const Spot& foot, float radius, float height) {
  add(foot.point(0, height / 2, 0), up, rightOf(foot), {height / 2, radius, 0}, cylinderKind);
}

void StructureList::bar(const Spot& middle, float radius, float half) {
  add(middle.at, rightOf(middle), up, {half, radius, 0}, cylinderKind);
}

void StructureList::tube(pv::double3 from, pv::double3 to, float radius) {
  const double x = to.x - from.x, y = to.y - from.y, z = to.z - from.z,
               length = std::sqrt(x * x + y * y + z * z);
  const double level = std::hypot(x, z);
  // An upright tube has no level direction to take a side from, so x serves.
  const pv::double3 side = level > 1e-6 ? pv::double3{-z / level, 0, x / level} : pv::double3{1, 0, 0};
  add({(from.x + to.x) / 2, (from.y + to.y) / 2, (from.z + to.z) / 2}, {x / length, y / length, z / length},
      side, {static_cast<float>(length / 2), radius, 0}, cylinderKind);
}

void StructureList::panel(const Spot& middle, float halfWidth, float halfHeight, float offset) {
  add(middle.at, rightOf(middle), up, {halfWidth, halfHeight, 0}, panelKind, offset);
}

void StructureList::quad(pv::double3 a, pv::double3 b, pv::double3 c, pv::double3 d) {
  addCorners(a, b, c, d, stripKind);
}

void StructureList::slab(pv::double3 a, pv::double3 b, pv::double3 c, pv::double3 d) {
  addCorners(a, b, c, d, groundKind);
}

void StructureList::addCorners(pv::double3 a, pv::double3 b, pv::double3 c, pv::double3 d, int kind) {
  records_.insert(records_.end(), {a.x, a.y, a.z, b.x, b.y, b.z, c.x, c.y, c.z, d.x, d.y, d.z,
                                   double(material_), double(kind), 0, 0});
}

void StructureList::write(const std::string& name, double shift, double lift, const pv::Json& meta,
                          tools::PackWriter& pack) {
  std::vector<float> boxes;
  for (std::size_t i = 0; i < records_.size(); ++i) {
    const std::size_t part = i % floatsARecord;
    const bool corners = records_[i - part + 13] >= stripKind;
    // Only places move, not axes or sizes. Number 4 is a height in a record of corners and gets
    // lift, but in a box it belongs to an axis and stays.
    const bool place = part < (corners ? 12u : 3u);
    boxes.push_back(static_cast<float>(records_[i] + (!place ? 0 : part % 3 == 1 ? lift : shift)));
  }
  pack.add(name + "/boxes", boxes);
  pack.addJson(name + "/meta", meta);
}

}  // namespace worldgen
