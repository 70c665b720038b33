#pragma once
#include "picture/frame.h"
#include "picture/world_upload.h"

namespace pvw {

// Lakes, streams, falls and mist of the stage. All of it or, after one warning, none.
void uploadWater(const UploadTarget& target, pv::Files& files);
void drawWater(FrameContext& frame, const GpuWorld& world);

}  // namespace pvw
