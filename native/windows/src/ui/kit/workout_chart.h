#pragma once
#include <span>

#include "training/workout_rows.h"
#include "ui/ui_impl.h"

namespace pvw {

Colour effortColour(double shareOfFtp);

// A workout as a row of bars: as wide as its steps are long, as high as they are hard. A progress from 0 on
// darkens what has been ridden.
void workoutChart(Ui::Impl& impl, const UiRect& rect, std::span<const ChartBar> bars, double progress = -1);

}  // namespace pvw
