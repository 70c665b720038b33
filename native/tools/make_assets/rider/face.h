#pragma once
#include "make_assets/rider/loft.h"

namespace rider {

// The head, sculpted: skull, jaw, cheekbones, brows, nose and lips flow into each other, and a skin is drawn over
// them. Round it 0 is the back and 0.5 the nose; along it the chin comes first. Without ears.
Surface sculptHead(int round, int rows);

// How much light the face's own hollows let to a point of it, 0 to 1.
float faceOpenness(pv::float3 place, pv::float3 normal);

}  // namespace rider
