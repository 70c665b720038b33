#pragma once
#include "picture/world_upload.h"
#include "pv/base/json.h"
#include "pv/stage/uniforms.h"

namespace pvw {

// The photographed sky of a world that brings one. Without it, or when it cannot be read, the look's own
// colours make the sky.
void uploadSkyImage(const UploadTarget& target, pv::Files& files);

// Turns the picture so that its sun stands where the look has the world's. imageSunAzimuth: radians.
void applySkyImage(pv::FrameUniforms& f, const pv::Json& look, float imageSunAzimuth);

}  // namespace pvw
