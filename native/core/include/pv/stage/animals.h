#pragma once
#include <array>
#include <cstdint>
#include <span>
#include <string_view>
#include <vector>

// Large animals beside the road. Each walks a short path and back and grazes at its ends; where it stands
// follows from the clock alone.
namespace pv::animals {

struct Species {
  std::string_view name;  // as in the wildlife manifest
  double walkSpeedMps, strideM, grazeSeconds, bodyLengthM, turnSeconds;
};
std::span<const Species> species();

struct Animal {
  std::int32_t species = 0;
  double x = 0, z = 0;                // where the path starts
  double heading = 0;                 // along (sin, cos)
  double length = 0;                  // below 0.5 m the animal stands and grazes
  std::array<double, 5> ground = {};  // heights along the path and a body's reach beyond both ends
  double scale = 1, phase = 0, pause = 0;
};

struct Pose {
  double x = 0, y = 0, z = 0, yaw = 0;
  bool walking = false;
  double clipPhase = 0;  // 0 to 1 in the walk or graze clip
};

std::vector<Animal> readRows(std::span<const float> rows);  // 16 floats an animal
Pose poseAt(const Animal& animal, double seconds);
int clipFrame(double clipPhase, int frames);

}  // namespace pv::animals
