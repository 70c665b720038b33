#pragma once
#include <string>
#include <string_view>

#include "ui/ui_impl.h"

namespace pv {
struct WorldEntry;
}

// How a world is ridden: the panel with the start buttons, and the start point that is dragged on the
// profile.
namespace pvw {

// The panel is as high as what stands in it. Answers its bottom.
float drawRidePanel(Ui& ui, Ui::Impl& impl, const UiFrame& frame, const pv::WorldEntry& world, float x,
                    float y, float width);

// Asks once whether the rider may edit the world.
bool mayEdit(Ui& ui, const UiFrame& frame, const std::string& world);
// A race or a tour's stage was joined on this road: the next ride there begins at its start line.
bool isRacedNext(const UiFrame& frame, const std::string& world);

// What the rider's power will come from.
std::string_view powerLine(const UiFrame& frame);

// Answers the start in metres: -1 none, 0 the beginning. Below the chart it says what a drag does.
double startPicker(Ui::Impl& impl, const UiRect& chart, double routeLength, double start, bool imperial);

}  // namespace pvw
