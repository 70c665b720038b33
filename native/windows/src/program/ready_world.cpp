#include "program/ready_world.h"

#include <exception>
#include <stdexcept>

#include "platform/process.h"
#include "pv/stage/birds.h"
#include "pv/stage/gates.h"
#include "pv/stage/scene.h"
#include "worlds/store/store.h"

namespace pvw {
namespace {

// The ride puts up its own; these are there to be drawn once.
void putUpAnyGates(pv::SceneData& stage) {
  pv::buildGates(stage, {.withStart = true, .climbs = {}});
  pv::buildBirds(stage, {});
}

// False: the sink knows why.
bool draw(const WorldOrder& order, ReadyWorld& world, PrepareSink& sink) {
  const auto progress = [&sink](const std::string& text) { sink.progress(text); };
  progress("Preparing the graphics…");
  std::unique_ptr<Renderer> renderer = makeRenderer(*order.device, order.renderer);
  if (!renderer) return sink.fail("the renderer could not be created"), false;
  RiderAppearance rider = order.rider;
  if (order.kit) rider.kit = &*order.kit;
  dress(*renderer, rider);
  if (!renderer->uploadWorld(world.built.stage, *order.files, order.riderPath, progress)) {
    for (const std::string& text : renderer->log.errors) sink.fail(text);
    return false;
  }
  progress("Preparing the graphics…");
  platform::gpu::Commands commands(order.device->gpu, "ready world");
  if (!renderer->warmUp(commands, {}, order.switches))
    return sink.fail("resizing the render targets failed"), false;
  world.renderer = std::move(renderer);
  return true;
}

}  // namespace

ReadyWorld makeReady(const WorldOrder& order, PrepareSink& sink) {
  ReadyWorld world{order.build(sink), nullptr};
  if (!world.built.stage || !order.device) return world;
  if (order.gates) putUpAnyGates(*world.built.stage);
  if (!draw(order, world, sink)) world.built.stage = nullptr;
  platform::giveBackFreedMemory();  // what was read and decoded for it
  return world;
}

void WorldAhead::make(const WorldOrder& order) {
  {
    const std::lock_guard lock(lock_);
    if (state_ != State::waiting || unwanted_) return;
    state_ = State::making;
  }
  ReadyWorld made;
  try {
    made = makeReady(order, *this);
  } catch (const std::exception&) {
    made = {};  // let go, or a fault that the ordinary way meets again and tells about
  }
  const std::lock_guard lock(lock_);
  if (!unwanted_) made_ = std::move(made);
  state_ = State::ended;
  changed_.notify_all();
}

// Each step of the work comes by here.
void WorldAhead::status(const std::string& text, double) {
  if (unwanted_) throw std::runtime_error("nobody rides " + id);
  const std::lock_guard lock(lock_);
  text_ = text;
  changed_.notify_all();
}

ReadyWorld WorldAhead::take(PrepareSink& page) {
  std::unique_lock lock(lock_);
  if (state_ == State::waiting) state_ = State::ended;
  while (state_ != State::ended) {
    page.status(text_);
    changed_.wait(lock);
  }
  return std::exchange(made_, {});
}

}  // namespace pvw
