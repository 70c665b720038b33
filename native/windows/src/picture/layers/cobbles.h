#pragma once
#include "picture/frame.h"
#include "picture/world_upload.h"

namespace pvw {

// Cobbled sectors, which lie on the road's own mesh. All of them or, after one warning, none.
void uploadCobbles(const UploadTarget& target, pv::Files& files);
void drawCobbles(FrameContext& frame, const GpuWorld& world);  // within the road pass

}  // namespace pvw
