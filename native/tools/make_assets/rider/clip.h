#pragma once
#include "shared/glb_writer.h"

namespace rider {

// One turn of the pedals, from 2 s to 3 s.
tools::GlbAnimation pedallingClip();

}  // namespace rider
