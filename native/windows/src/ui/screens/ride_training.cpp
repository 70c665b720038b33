#include "ui/screens/ride_training.h"

// Nobody can follow a plan or a workout yet: both keep their places on the ride screen.
namespace pvw {

float paceCoachPanel(Ui::Impl&, const UiFrame&, float, float top, float) { return top; }
float workoutPanel(Ui::Impl&, const UiFrame&, float, float top, float) { return top; }

}  // namespace pvw
