#pragma once
#include "ui/ui_impl.h"

namespace pvw {

void go(Ui& ui, Page page, Way way);

// Before the program ends. What screens do when they are left is among the actions then.
void leaveSheets(Ui& ui, UiFrame& frame);

// Of a page or sheet that nobody describes: an empty one.
const PageRecord& pageOf(const Ui& ui);
const SheetRecord& topSheetOf(const Ui& ui);

}  // namespace pvw
