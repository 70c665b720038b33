#pragma once
#include <atomic>
#include <condition_variable>
#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <string>

#include "program/renderer_setup.h"
#include "program/rider_preview.h"
#include "worlds/prepare_world.h"

namespace pvw {

// A world that can be ridden at once: built, copied to the graphics card, and drawn there once without being shown, as
// the first picture takes longest.
struct ReadyWorld {
  PreparedWorld built;                 // its stage is null when there is none: the sink was told why
  std::unique_ptr<Renderer> renderer;  // null where no picture is drawn
};

// What it takes to make one, copied on the main thread.
struct WorldOrder {
  std::function<PreparedWorld(PrepareSink& sink)> build;
  Store* files = nullptr;  // the textures' too; used by the thread that makes the world
  Device* device = nullptr;
  RendererSetup renderer;
  std::string riderPath;  // of the model
  RiderAppearance rider;
  std::optional<pv::apparel::KitDesign> kit;  // the one that the appearance points to
  PictureSwitches switches;
  bool gates = false;  // the ride puts some up
};

ReadyWorld makeReady(const WorldOrder& order, PrepareSink& sink);

// A world that is made before anybody has asked for it. Shared by the worker that makes it, the main thread, which may
// let it go at any time, and the thread that loads the world of a ride, which waits for it.
class WorldAhead : private PrepareSink {
 public:
  explicit WorldAhead(std::string worldId) : id(std::move(worldId)) {}
  const std::string id;

  void make(const WorldOrder& order);  // ends early when it was let go
  void letGo() { unwanted_ = true; }
  // With a null stage when nobody has begun or when it failed: then it is made in the ordinary way, which says why.
  ReadyWorld take(PrepareSink& page);

 private:
  void status(const std::string& text, double fraction) override;

  enum class State { waiting, making, ended };
  std::atomic<bool> unwanted_ = false;
  std::mutex lock_;
  std::condition_variable changed_;
  State state_ = State::waiting;
  std::string text_;  // what is being done
  ReadyWorld made_;
};

}  // namespace pvw
