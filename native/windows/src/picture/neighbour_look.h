#pragma once
#include "picture/frame.h"

namespace pvw {

// A pass draws the ridden stage, then what is near of the stage beside it in the same way:
//
//   drawRows(frame, world);
//   if (const NeighbourLook beside(frame); beside) drawRows(frame, *beside);
//
// While this lives the frame asks the neighbour's questions and has its look: the colours of its ground, its
// forest's shade. Nothing while no stage is linked.
class NeighbourLook {
 public:
  enum class Textures { bound, untouched };  // of the ground; shadows need none
  explicit NeighbourLook(FrameContext& frame, Textures textures = Textures::bound);
  ~NeighbourLook();
  NeighbourLook(const NeighbourLook&) = delete;

  explicit operator bool() const { return frame_.beside; }
  const GpuWorld& operator*() const;

 private:
  void bindGround(const GpuWorld& world);
  FrameContext& frame_;
  Textures textures_;
  const Pipelines* ridden_ = nullptr;  // to go back to
};

}  // namespace pvw
