#pragma once
#include "ui/ui_impl.h"

namespace pvw {

// The place on a profile chart from which the next ride starts: the rider drags along the chart. Draws its
// caption below the chart and answers the new place in metres; -1: none, 0: the beginning.
double startPicker(Ui::Impl& impl, const UiRect& chart, double lengthM, double startM, bool imperial);

}  // namespace pvw
