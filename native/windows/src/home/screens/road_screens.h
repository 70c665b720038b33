#pragma once
#include "roads/roads_view.h"
#include "ui/ui_frame.h"
#include "ui/ui_impl.h"

// The screens about the rider's own roads share which road they are about.
namespace pvw {

// The road of the open page or sheet, null when it is gone. It keeps its road when the list changes.
const RouteEntry* shownRoad(Ui::Impl& impl, const UiFrame& frame);

void openRenameSheet(Ui& ui, Ui::Impl& impl, const RouteEntry& road);  // shownRoad must be this one

double chosenRoadStart(Ui::Impl& impl);  // metres, on the page of shownRoad

void drawRoadPage(Ui& ui, Ui::Impl& impl, UiFrame& frame);
bool roadPageKeys(Ui& ui, Ui::Impl& impl, const KeyPress& press);
void drawYourRoads(Ui& ui, Ui::Impl& impl, UiFrame& frame);

}  // namespace pvw
