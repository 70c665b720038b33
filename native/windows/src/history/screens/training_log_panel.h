#pragma once
#include "ui/ui_impl.h"

namespace pvw {

struct TrainingLogView;

// Connects the rider's account with the outside training log. Part of the account page. Answers the y below it.
float drawTrainingLogPanel(Ui& ui, Ui::Impl& impl, const TrainingLogView& log, float x, float y, float width);

}  // namespace pvw
