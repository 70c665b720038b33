#pragma once
#include "workouts/train_ui.h"

namespace pvw {

// The title, the top bar and the tabs. Pages draw their content first and this at the end, so that it lies
// above what scrolls. True: it has changed the page or opened a sheet, return at once.
//
// The page of workouts and plans calls it too: its tab is the last one, and it may put buttons of its own at
// the right, at y = 96, height 46.
[[nodiscard]] bool trainingHeader(Ui& ui, Ui::Impl& impl, const UiFrame& frame);

}  // namespace pvw
