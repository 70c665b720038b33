#pragma once
#include <cstdint>
#include <string>
#include <vector>

#include "shared/pack_writer.h"
#include "worldgen/preset.h"

namespace worldgen {

// One thing that stands on the land, in land coordinates.
struct PlanRow {
  float x = 0, y = 0, z = 0;
  float scale = 1;
  float along = 0;         // metres along the road, of the road's nearest point
  std::uint16_t kind = 0;  // index in the plan's names
  float tint = 1;
  float yaw = 0, pick = 0;
  float rise = 0;  // of a stand, to its right, a metre
  bool flip = false;
};

// A plan table of the package: which things stand where. Cards and models are told apart by their columns.
struct Plan {
  enum class Columns : std::uint8_t { ForestCards, MeadowCards, Models, Stands };

  std::string prefix;
  Columns columns = Columns::ForestCards;
  std::vector<std::string> names;
  std::vector<PlanRow> rows;

  // share below 1 leaves rows out, evenly: the plan for weaker machines.
  void write(const Preset& preset, float share, tools::PackWriter& pack) const;
};

}  // namespace worldgen
