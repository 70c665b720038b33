/*
 * Switches the frame to the stage beside the ridden one for as long as the object lives: other
 * constants, pipelines and ground textures go in with the constructor, and the destructor puts the
 * ridden stage's back. frame.beside carries that state, so two of these must not live at once on
 * one frame.
 */
#include "picture/neighbour_look.h"

#include <algorithm>
#include <utility>

#include "picture/stage_joint.h"
#include "picture/world_pipelines.h"
#include "pv/sky/driver.h"

namespace pvw {

NeighbourLook::NeighbourLook(FrameContext& frame, Textures textures) : frame_(frame), textures_(textures) {
  frame.beside = frame.neighbour && frame.switches.stageBeside;
  if (!frame.beside) return;
  const pv::FrameUniforms& look = (**this).look.frame;
  // A copy, so that frame.constants keeps the ridden stage's values for afterwards.
  pv::FrameUniforms block = frame.constants;
  for (const auto member :
       {&pv::FrameUniforms::canopyXf, &pv::FrameUniforms::canopyPg, &pv::FrameUniforms::canopyP,
        &pv::FrameUniforms::canopyP2, &pv::FrameUniforms::art, &pv::FrameUniforms::artP,
        &pv::FrameUniforms::artFloor, &pv::FrameUniforms::artRock, &pv::FrameUniforms::artSoil,
        &pv::FrameUniforms::artVerge, &pv::FrameUniforms::artCool, &pv::FrameUniforms::artWarm})
    block.*member = look.*member;
  std::ranges::copy(look.artMean, block.artMean);
  block.e = look.e;
  block.e.hor.w = frame.constants.e.hor.w;  // the sun at the rider
  block.jointRole.x = frame.neighbour->role();
  if (frame.sky) frame.sky->copySkyTo(frame.constants, block);
  frame.uploadFrame(block);
  // A neighbour without pipelines of its own is drawn with the current ones; ridden_ gets the old
  // pointer either way.
  ridden_ = std::exchange(frame.pipelines, (**this).pipelines ? &(**this).pipelines->all : frame.pipelines);
  bindGround(**this);
}

NeighbourLook::~NeighbourLook() {
  if (!frame_.beside) return;
  frame_.beside = false;
  frame_.pipelines = ridden_;
  frame_.uploadFrame();
  bindGround(*frame_.ridden);
}

const GpuWorld& NeighbourLook::operator*() const {
  return *frame_.neighbour->world;
}

void NeighbourLook::bindGround(const GpuWorld& world) {
  // The destructor comes through here too, so what was left unbound is not bound again.
  if (textures_ == Textures::untouched) return;
  frame_.setTexture(9, world.canopy);
  frame_.setTexture(13, world.groundMap);
  frame_.setTexture(14, world.canopyPhoto);
}

}  // namespace pvw
