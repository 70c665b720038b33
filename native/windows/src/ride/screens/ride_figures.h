#pragma once
#include <string>

#include "ride/ride_hud.h"
#include "ui/ui_impl.h"

// What a rider reads most: the figures along the ride screen's foot.
namespace pvw {

// Places of the ride screen, pixels.
struct RideGrid {
  explicit RideGrid(const Ui::Impl& impl);

  float margin;
  float rightColumn, columnWidth;  // the map's
  float baseline;                  // of the large figures
  float speed, distance;           // their columns
  float buttonsTop;
};

struct PowerPill {
  std::string text;
  Colour colour;
};
PowerPill powerPill(const RideHud& hud);  // where the watts come from

// Answers the top of what stands above the watts.
float powerBlock(Ui::Impl& impl, const RideHud& hud, const RideGrid& grid, std::uint32_t blocks);
void speedAndDistance(Ui::Impl& impl, const RideHud& hud, const RideGrid& grid, std::uint32_t blocks,
                      bool imperial);
// Answers its right edge.
float bottomLine(Ui::Impl& impl, const RideHud& hud, const RideGrid& grid, std::uint32_t blocks,
                 bool imperial);
// Only where there is room between the two.
void gradeAndProfile(Ui::Impl& impl, const RideHud& hud, float left, float right, bool imperial);

}  // namespace pvw
