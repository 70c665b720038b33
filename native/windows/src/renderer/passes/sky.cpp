#include "renderer/passes/passes.h"

namespace pvw {

void drawSky(FrameContext& frame, const GpuWorld& world) {
  frame.beginPass("sky");
  frame.commands.setPipeline(frame.pipelines.sky);
  frame.setTexture(0, world.sky);
  frame.setTexture(1, nullptr);
  frame.drawTriangles(3);
}

}  // namespace pvw
