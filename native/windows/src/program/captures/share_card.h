#pragma once
#include <string>

#include "program/captures/capture_run.h"

namespace pvw {

// A picture of a world without any rider, from where it shows best.
struct ShareCard {
  Picture picture;
  pv::Json description;  // the world and the view
  std::string error;     // why there is none
};
ShareCard takeShareCard(App& app);  // of the stage that the renderer holds, in its size

// Riders' own worlds come without pictures: each gets one when it is loaded, and a new one with a new version.
void keepMadeCard(App& app);

}  // namespace pvw
