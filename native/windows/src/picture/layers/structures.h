#pragma once
#include "picture/world_upload.h"

namespace pvw {

// Bridges and the finish venue become model rows: the model pass, shadows and the look ahead treat them like
// all others.
void uploadStructures(const UploadTarget& target, pv::Files& files);

}  // namespace pvw
