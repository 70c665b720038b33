#pragma once
#include "picture/frame.h"
#include "picture/world_upload.h"

namespace pvw {

void uploadAnimals(const UploadTarget& target);

// Who is drawn, how, and where: at most the 64 nearest. camera in package coordinates.
void chooseAnimals(const pv::SceneData& stage, Animals& animals, pv::float3 camera, double seconds);
// The same for this frame, with the places on the GPU.
void updateAnimals(platform::gpu::Commands& commands, GpuWorld& world, pv::float3 camera, double seconds);

}  // namespace pvw
