#include "picture/passes/passes.h"

namespace pvw {

void drawSky(FrameContext& frame, const GpuWorld& world, const Stars& stars, const pv::sky::Driver* driver) {
  frame.beginPass("sky");
  frame.commands.setPipeline(frame.pipelines->sky);
  frame.setTexture(0, world.sky);
  frame.setTexture(1, stars.milkyWay);
  frame.drawTriangles(3);
  if (driver || frame.warming) stars.draw(frame, frame.warming ? 1 : driver->visibleStarCount());
}

}  // namespace pvw
