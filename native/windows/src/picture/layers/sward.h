#pragma once
#include "picture/frame.h"
#include "picture/world_upload.h"

namespace pvw {

// The grass beside the road. No world says where a blade stands: the shader lets tufts grow out of the drawn ground,
// as many as the eye can tell apart at that distance.
Sward cutSward(RenderLog& log, const pv::SceneData& stage);  // without its texture
void uploadSward(const UploadTarget& target, pv::Files& files);
void drawSward(FrameContext& frame, const GpuWorld& world);

}  // namespace pvw
