#pragma once
#include "ui/ui_impl.h"

namespace pvw {

// On the page of a world that is a stage of a journey: which one, and how it joins the one before. Answers the
// height in pixels, 0 for other worlds.
float drawStageStart(Ui& ui, Ui::Impl& impl, const UiFrame& frame, const std::string& world, float x, float y,
                     float width);

}  // namespace pvw
