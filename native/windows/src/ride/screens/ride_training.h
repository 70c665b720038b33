#pragma once
#include "ui/ui_impl.h"

namespace pvw {

// What a rider follows during a ride. Each stands under the map and answers its bottom, or the top when there is
// nothing to follow.
float paceCoachPanel(Ui::Impl& impl, const UiFrame& frame, float x, float top, float width);
float workoutPanel(Ui::Impl& impl, const UiFrame& frame, float x, float top, float width);

}  // namespace pvw
