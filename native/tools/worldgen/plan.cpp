#include "worldgen/plan.h"

#include "shared/noise.h"

namespace worldgen {

void Plan::write(const Preset& preset, float share, tools::PackWriter& pack) const {
  std::vector<float> x, y, z, scale, along, tint, yaw, pick, rise, colour;
  std::vector<std::uint16_t> kind;
  std::vector<std::uint8_t> flip;
  for (std::size_t i = 0; i < rows.size(); ++i) {
    if (share < 1 && tools::hashUnit(static_cast<std::int32_t>(i), 0, 5) >= share) continue;
    const PlanRow& row = rows[i];
    x.push_back(row.x + static_cast<float>(preset.shift));
    y.push_back(row.y + static_cast<float>(preset.lift));
    z.push_back(row.z + static_cast<float>(preset.shift));
    scale.push_back(row.scale);
    along.push_back(row.along);
    kind.push_back(row.kind);
    tint.push_back(row.tint);
    colour.insert(colour.end(), {row.tint, row.tint, row.tint});
    yaw.push_back(row.yaw);
    pick.push_back(row.pick);
    rise.push_back(row.rise);
    flip.push_back(row.flip ? 1 : 0);
  }
  pack.addRowCount(prefix, x.size());
  const auto add = [&](std::string_view column, const auto& values,
                       const tools::SectionOptions& options = {}) {
    pack.add(prefix + "/" + std::string(column), values, options);
  };
  add("x", x), add("y", y), add("z", z), add("scale", scale);
  tools::SectionOptions texts;
  texts.dict = names;
  if (columns == Columns::Stands) {
    tools::SectionOptions raster;
    raster.width = 3;
    add("yaw", yaw), add("rise", rise), add("variant", kind, texts), add("tint", colour, raster);
    return;
  }
  add("d", along);
  if (columns == Columns::Models) {
    add("pick", pick), add("yaw", yaw), add("kind", kind, texts);
    return;
  }
  add(columns == Columns::ForestCards ? "species" : "id", kind, texts);
  add("flip", flip), add("tint", tint);
}

}  // namespace worldgen
