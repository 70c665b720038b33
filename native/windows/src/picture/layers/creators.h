#pragma once
#include "picture/renderer.h"
#include "pv/stage/creator_batches.h"

namespace pvw {

// Draws what the world's creators placed, in place of what an earlier call brought. Render thread, while a
// world is shown. What cannot be uploaded is left out and named in the log.
void applyCreatorBatches(Renderer& renderer, const pv::CreatorBatches& batches, pv::Files& files);
// The same for a world that isn't shown yet, on the thread that prepares it.
void applyCreatorBatches(RenderLog& log, TextureStore& textures, GpuWorld& world,
                         const pv::CreatorBatches& batches, pv::Files& files);

}  // namespace pvw
