#pragma once
#include <span>
#include <string_view>

#include "studio/studio_ui.h"
#include "studio/tile_studio_view.h"
#include "ui/ui_frame.h"

// The page of the land that is open in the studio: its controls over the 3D view. Nothing here takes the focus:
// the keys belong to the land.
namespace pvw {

// One frame of the page, for the panels of its tabs.
struct LandPage {
  Ui& ui;
  Ui::Impl& impl;
  const UiFrame& frame;
  const TileStudioView& view;

  float units(float count) const { return count * impl.scale; }
  // Asks the studio for something. The actions are those of TileStudioSession::clicks.
  void ask(std::string_view action, std::int32_t index = -1, double value = 0,
           std::string_view text = {}) const;
  // The mouse belongs to the page there, not to the land.
  const UiRect& covers(const UiRect& rect) const;
  // The panel of a tab, so many units high, above the line of hints.
  UiRect panel(float height) const;
};

void drawShapePanel(LandPage& page);
void drawRoadPanel(LandPage& page);
void drawTreesPanel(LandPage& page);
void drawBuildPanel(LandPage& page);

// --- what the panels are made of; places in pixels ---

struct LandPillLook {
  bool selected = false, enabled = true;
  float size = 15.5f;
  float radius = 12;  // units; -1: round ends
};
bool landPill(Ui::Impl& impl, std::string_view label, const UiRect& rect, const LandPillLook& look = {});

// Equal pills in a row. Answers the clicked one, -1 for none; the chosen one counts too.
int landPills(Ui::Impl& impl, std::span<const std::string_view> labels, int chosen, const UiRect& row,
              float size = 15.5f);

// True when the rider has moved it.
bool landSlider(Ui::Impl& impl, const std::string& label, double& value, const ToolRange& range, float x,
                float y, float width);
bool landSwitch(Ui::Impl& impl, std::string_view label, bool on, const UiRect& row);
void viewToggle(const LandPage& page, const UiRect& rect);

// Length, climbing and the steepest part of the road, side by side.
void roadFigures(const LandPage& page, const std::string_view (&captions)[3], float x, float y, float width);

}  // namespace pvw
