#pragma once
#include <atomic>
#include <memory>
#include <string>

#include "picture/riders/preview_request.h"
#include "program/renderer_setup.h"
#include "pv/ride/ride.h"
#include "ride/company.h"
#include "toolbox/thread.h"

namespace pvw {

// How the rider on this PC is drawn, on the road and in the kit studio.
struct RiderAppearance {
  pv::RenderLook look;
  const pv::apparel::KitDesign* kit = nullptr;  // null: the look's colours alone
  pv::float3 scale = {1, 1, 1};
};
void dress(Renderer& renderer, const RiderAppearance& rider);

// The rider for the interface: pedalling on the spot on a road of its own, so that no world need be loaded. A
// thread prepares it once, when it is first wanted. Main thread only.
class RiderPreview {
 public:
  struct Setup {
    RendererSetup renderer;
    std::unique_ptr<pv::Files> files;
    std::string lookFile;   // of the road
    std::string riderPath;  // of the model
  };

  bool started() const { return state_ != State::idle; }
  void start(Device& device, Setup setup, const RiderAppearance& rider);
  bool failed() const { return state_ == State::failed; }

  // The picture, which stays the same texture while its size does. Null while the rider is being prepared.
  platform::gpu::Texture draw(platform::gpu::Commands& commands, const KitPreviewRequest& request,
                              const RiderAppearance& rider, const PictureSwitches& switches, double seconds);

  // For captures: waits until the rider is there, in the last kit.
  void finish();
  bool joinUntil(double nowSeconds) { return thread_.joinUntil(nowSeconds); }

 private:
  enum class State { idle, building, ready, failed };
  std::string build(Setup& setup);  // why it failed
  bool fit(const KitPreviewRequest& request);
  void putOn(const RiderAppearance& rider, double seconds);

  std::atomic<State> state_ = State::idle;
  std::unique_ptr<Renderer> renderer_;  // the thread's until the state is ready
  platform::gpu::Texture picture_;
  pv::Ride ride_;
  Company company_;  // nobody
  double clock_ = 0, sinceLook_ = 0;
  Thread thread_;  // the last member: it ends before what it uses
};

}  // namespace pvw
