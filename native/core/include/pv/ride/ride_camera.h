#pragma once
#include "pv/math/matrix.h"
#include "pv/math/vector.h"
#include "pv/ride/ride.h"

namespace pv {

struct FrameUniforms;

// How a picture is taken: where from, which way, how wide.
struct CameraView {
  float3 eye;
  float3 right = {0, 0, 1};
  float3 up = {0, 1, 0};
  float3 forward = {1, 0, 0};
  float tanHalfFov = 1;  // vertical
  float aspect = 1;      // width / height
};

struct Viewport {
  float width = 1;
  float height = 1;
};

// Where the rider and the camera stand in this frame, relative to the stage's origin.
struct RideCamera {
  float3 riderPosition;
  float3 direction = {1, 0, 0};  // of travel, level
  float4x4 riderWorld;           // the rider's model, which faces +x, turned, tilted and put in its place
  bool headingHeld = false;      // the rider is swinging round
  float3 target;
  CameraView view;
};

// For the picture dt seconds after the last one, which it follows smoothly.
RideCamera placeCamera(Ride& ride, const RouteLine& route, double dt, Viewport viewport);

// forward needs no length of 1; straight up and down are fine.
CameraView viewAlong(float3 eye, float3 forward, float fovDegrees, Viewport viewport);
// Turned down until all that it sees stands higher, by a share of the picture's height.
CameraView lookLower(CameraView view, float share);
// The camera's part of the frame constants. time is the animation clock.
void setView(FrameUniforms& uniforms, const CameraView& view, Viewport viewport, float time);

// The light's view of one rider, 3.2 m wide.
float4x4 riderShadowMatrix(float3 sunDir, float3 riderPosition);
// The light's view of what lies ahead: a square of 2 * halfSize metres that moves by whole texels.
float4x4 sunShadowMatrix(float3 sunDir, float3 centre, float3 look, float halfSize, float mapSize);

}  // namespace pv
