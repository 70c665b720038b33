#pragma once
#include <string>

#include "ui/ui_impl.h"

// How the next ride is shared: the row on the pages of worlds and roads, and the sheets Riding and JoinRide.
namespace pvw {

// Nothing without a room view. Answers its height with the gap below it, 76 units or 0.
float ridingRow(Ui& ui, Ui::Impl& impl, const UiFrame& frame, const std::string& world, float x, float y,
                float width);
float ridingRowHeight(const UiFrame& frame);

// Sheet::JoinRide with an empty field, or Sheet::Riding for a world or road.
void openJoinDialog(Ui& ui, Sheet sheet, const std::string& world = {});

}  // namespace pvw
