#pragma once
#include <optional>

#include "platform/canvas.h"
#include "pv/edits/ground_index.h"
#include "pv/ride/ride_camera.h"

// How the world editor looks at a stage. Points are relative to the stage's origin, as those of its road.
namespace pvw {

class StageGround {
 public:
  explicit StageGround(const pv::SceneData& stage) : index_(stage), origin_(stage.origin) {}
  std::optional<float> heightAt(float x, float z) const;  // none where nothing is drawn
  std::size_t triangleCount() const { return index_.triangleCount(); }

 private:
  pv::GroundIndex index_;
  pv::float3 origin_;
};

// Turns round a point on the ground. Where a ground is taken, null means an endless plain view without one.
struct OrbitCamera {
  pv::float3 target;
  float yaw = 0;       // radians; 0 looks along +x
  float pitch = 0.5f;  // above the horizon
  float distance = 40;

  void clamp();
  void orbit(float dx, float dy);  // by pixels, as panning
  void pan(float dx, float dy, pv::Viewport viewport, const StageGround* ground);
  void zoom(float notches);
  struct Flight {
    float forward = 0, strafe = 0, rise = 0;  // how much of full speed
  };
  void fly(const Flight& flight, double seconds, const StageGround* ground);
  void focusRoute(const pv::RouteLine& road, float at);  // looks along it

  pv::float3 eye(const StageGround* ground) const;
  pv::float3 lookAt() const { return target + pv::float3{0, 0.6f, 0}; }
  pv::CameraView view(const StageGround* ground, pv::Viewport viewport) const;
};

// None for what lies behind the camera.
std::optional<platform::Point> projectToScreen(const pv::CameraView& view, pv::Viewport viewport,
                                               pv::float3 point);
pv::float3 rayThroughPixel(const pv::CameraView& view, pv::Viewport viewport, platform::Point pixel);
// The first place where the ray comes down to the ground.
std::optional<pv::float3> marchRayToGround(const StageGround& ground, pv::float3 from, pv::float3 direction);

}  // namespace pvw
