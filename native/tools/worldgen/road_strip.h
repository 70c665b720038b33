#pragma once
#include <cstddef>
#include <cstdint>
#include <string>
#include <vector>

#include "shared/pack_writer.h"
#include "worldgen/preset.h"

namespace worldgen {

// A line across the road, in the finished world.
struct RoadRow {
  pv::double3 middle, normal;
  pv::double2 along;  // the way of travel
  float v;            // in eighths of a metre, which every picture on the road counts in

  // right: metres from the middle line.
  pv::double3 beside(double right, double down) const {
    return {middle.x - along.y * right, middle.y - down, middle.z + along.x * right};
  }
};
constexpr float metresPerV = 8;

// Every second metre between two points of the road, both included.
std::vector<RoadRow> rowsBetween(const Preset& preset, std::size_t from, std::size_t to);
// The same of a whole road that leads on from an end of the ridden one.
struct LeadingOn {
  std::vector<RoadRow> start, finish;  // empty: nothing does
};
LeadingOn rowsBeyond(const Preset& preset);

// A mesh of rows that follow the road.
struct RoadStrip {
  std::vector<float> positions, normals, uvs;
  std::vector<std::uint16_t> indices;

  void add(pv::double3 p, const RoadRow& row, float u);
  // Two vertices of one row and two of the next, left and right of travel.
  void quad(std::size_t left, std::size_t perRow);
  void write(const std::string& name, tools::PackWriter& pack) const;
};

}  // namespace worldgen
