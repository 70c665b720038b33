#pragma once
#include "pv/base/image.h"

namespace pv {

// Woods from the side, in six bands one over the other, each 64 m wide and repeating. Red: how light the leaves are.
// Green: which of the trees it is, by chance. Blue: bark. Alpha: whether there is anything.
enum class WoodBand { broadleaf, conifer, mixed, hedge, loneBroadleaf, loneConifer };
constexpr int loneTrees = 6;  // beside each other in a band of lone trees, each in the middle of its share
RgbaImage paintWoods();

// Where the band's foot and top lie in the picture, from 0 to 1. Neighbours meet foot to foot and top to top, or one
// would see the next one's soil above the crowns from far away.
struct BandEnds {
  float foot = 0, top = 0;
};
BandEnds endsOf(WoodBand band);

}  // namespace pv
