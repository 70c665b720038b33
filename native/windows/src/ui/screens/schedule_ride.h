#pragma once
#include "ui/ui_impl.h"

namespace pvw {

enum class RideAudience { Chosen, OpenGroup };  // Chosen: in the dialog; at first everyone
void openScheduleRide(Ui& ui, RideAudience audience);

void drawScheduleRide(Ui& ui, Ui::Impl& impl, UiFrame& frame);

}  // namespace pvw
