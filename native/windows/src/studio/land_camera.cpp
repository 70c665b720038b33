// How the land is looked at.
#include <algorithm>
#include <cmath>

#include "studio/land_editor.h"

namespace pvw {
namespace {

constexpr float fieldOfView = 1.0122910f;  // 58 degrees
constexpr auto edge = static_cast<float>(pv::tile::tileSize);
constexpr float steepest = 1.5f;

}  // namespace

void LandEditor::clampCamera() {
  if (!isOpen()) return;
  orbit.pitch = std::clamp(orbit.pitch, 0.15f, steepest);
  orbit.distance = std::clamp(orbit.distance, 120.0f, 22000.0f);
  orbit.target.x = std::clamp(orbit.target.x, 0.0f, edge);
  orbit.target.z = std::clamp(orbit.target.z, -edge, 0.0f);
  orbit.target.y = terrain_->viewHeight(orbit.target.x, orbit.target.z);
  constexpr float treesReach = 150;  // metres
  const float moved = std::hypot(orbit.target.x - treesAt_.x, orbit.target.z - treesAt_.z);
  if (showsWoods() && moved > treesReach) placeTrees();
  view_.look(camera(), width_, height_);
}

LandCamera LandEditor::camera() const {
  const float away = std::cos(orbit.pitch) * orbit.distance;
  pv::float3 eye =
      orbit.target + pv::float3{-std::cos(orbit.yaw) * away, std::sin(orbit.pitch) * orbit.distance,
                                std::sin(orbit.yaw) * away};
  if (eye.x >= 0 && eye.x <= edge && eye.z <= 0 && eye.z >= -edge) {
    eye.y = std::max(eye.y, terrain_->viewHeight(eye.x, eye.z) + 20);
  }
  return {eye, orbit.target, fieldOfView, lifted};
}

void LandEditor::draw(platform::gpu::Commands& commands, const platform::gpu::Texture& target) {
  if (!isOpen() || !target) return;  // nobody looks: a test
  view_.floor = terrain_->baseHeight();
  view_.relief = pv::tile::viewRelief;
  view_.gridPlane = terrain_->floorHeight();
  view_.draw(commands, target, camera());
}

// As if the land were dragged by so many pixels.
void LandEditor::pan(float dx, float dy) {
  const float metres = 2 * std::tan(fieldOfView / 2) * orbit.distance / static_cast<float>(height_);
  const float across = metres * dx, along = metres * dy / std::max(0.3f, std::sin(orbit.pitch));
  const float c = std::cos(orbit.yaw), s = std::sin(orbit.yaw);
  orbit.target.x += -s * across + c * along;
  orbit.target.z += -c * across - s * along;
  clampCamera();
}

void LandEditor::wheel(float notches) {
  if (!isOpen()) return;
  orbit.distance /= std::pow(1.18f, notches);
  clampCamera();
}

void LandEditor::toggleTopView() {
  if (!isOpen()) return;
  if (state_.topView) {
    orbit.pitch = orbit.pitchBefore;
  } else {
    orbit.pitchBefore = orbit.pitch;
    orbit.pitch = steepest;
  }
  state_.topView = !state_.topView;
  clampCamera();
}

}  // namespace pvw
