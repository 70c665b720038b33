#pragma once
#include <array>
#include <cstdint>
#include <span>
#include <string>

#include "ui/ui_impl.h"

// What the training charts are made of. Lengths are pixels unless a comment says otherwise.
namespace pvw {

// Zones 1 to 7 by power as a share of the FTP.
inline constexpr std::array<Colour, 7> powerZoneColours = {{{0.55f, 0.60f, 0.66f, 1},
                                                            {0.33f, 0.62f, 0.90f, 1},
                                                            {0.35f, 0.74f, 0.50f, 1},
                                                            {0.93f, 0.80f, 0.33f, 1},
                                                            {0.96f, 0.60f, 0.28f, 1},
                                                            {0.93f, 0.36f, 0.36f, 1},
                                                            {0.70f, 0.42f, 0.90f, 1}}};
inline constexpr std::array<double, 6> powerZoneBounds = {0.55, 0.75, 0.9, 1.05, 1.2, 1.5};
Colour powerZoneColour(double watts, double ftp);  // grey without an FTP

// Shares of a whole, side by side.
void zoneBar(Ui::Impl& impl, const UiRect& rect, std::span<const float> values,
             std::span<const Colour> colours);

std::string durationLabel(std::int32_t seconds);  // "5 s", "1:30", "5 min", "1 h 30"

// The smallest of 1, 2 and 5 (times ten, a hundred …) that cuts the range into at most so many pieces.
double roundStep(double range, int mostPieces);
double roundTimeStep(double seconds, int mostPieces);  // 10 s, 1 min, 15 min, 1 h …

// Where values and their places along a chart lie in its plot.
struct ChartScale {
  UiRect plot;
  double bottom = 0, top = 1;

  float y(double value) const;  // held inside the plot
  float x(std::size_t index, std::size_t count) const;
  std::size_t indexAt(float px, std::size_t count) const;  // the nearest
};

struct SeriesLook {
  Colour colour = accent;
  float width = 2;       // units of scale
  float fillAlpha = 0;   // of the area below
  float gap = -0.5f;     // values up to this one interrupt the line
  std::size_t blur = 0;  // values at each side that a point is averaged with: sensors count in steps
};
void seriesLine(Ui::Impl& impl, const ChartScale& scale, std::span<const float> values,
                const SeriesLook& look);

// Lines at round values with their numbers at the plot's left.
using AxisText = std::string (*)(double value);
std::string plainNumber(double value);
void valueGrid(Ui::Impl& impl, const ChartScale& scale, double step, AxisText text = plainNumber);
void timeLabels(Ui::Impl& impl, const UiRect& plot, double seconds, float y);

// A line at x through a chart and what was measured there, in a bubble that stays between left and right.
void readout(Ui::Impl& impl, float x, const UiRect& chart, float bubbleY, const std::string& text);

}  // namespace pvw
