#pragma once
#include "pv/base/image.h"

namespace pv {

// A row of tall grass from the side, 4 m wide and 1 m high. Red: how light the leaves are. Green: which of the tufts it
// is, by chance. Blue: the head of a flower. Alpha: whether there is anything.
RgbaImage paintTallGrass();

}  // namespace pv
