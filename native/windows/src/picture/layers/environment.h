#pragma once
#include "picture/frame.h"
#include "picture/world_upload.h"

// Worlds whose land, road and plants are painted by rules. Each function takes the world whose meshes are
// drawn, which may be another one than the ridden: where that has no environment, the ordinary material is
// bound.
namespace pvw {

// False when a world has an environment and cannot show it: nobody can ride there then.
bool uploadEnvironment(const UploadTarget& target, pv::Files& files);

// --- materials, within the terrain and road passes ---

void bindLand(FrameContext& frame, const GpuWorld& world);
void bindVerge(FrameContext& frame, const GpuWorld& world);
void drawVergeStrip(FrameContext& frame, const GpuWorld& world, const Mesh& strip);
void bindRoad(FrameContext& frame, const GpuWorld& world);
const std::vector<Mesh>& roadMeshes(const FrameContext& frame, const GpuWorld& world);

// --- plants and masonry ---

void drawEnvironment(FrameContext& frame, const GpuWorld& world);  // after the cards
void drawEnvironmentShadows(FrameContext& frame, const GpuWorld& world);

}  // namespace pvw
