#pragma once
#include <span>

#include "platform/canvas.h"
#include "ui/ui.h"

namespace pvw {

struct ChartBar {
  float seconds = 0, startPower = 0, endPower = 0;  // shares of the FTP
  bool free = false;
};

platform::Colour effortColour(double shareOfFtp);

// A workout as a row of bars: as wide as its steps are long, as high as they are hard. A progress from 0 on
// darkens what has been ridden.
void workoutChart(Ui::Impl& impl, const platform::Rect& rect, std::span<const ChartBar> bars,
                  double progress = -1);

}  // namespace pvw
