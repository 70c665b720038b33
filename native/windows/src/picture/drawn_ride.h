#pragma once
#include <cstdint>
#include <functional>
#include <map>
#include <optional>
#include <span>
#include <string>

#include "pv/math/vector.h"
#include "pv/mp/rider.h"

namespace pv {
struct Ride;
struct RideCamera;
namespace races {
struct Persona;
}
}  // namespace pv

namespace pvw {

// Looks from a fixed point instead of following the rider; for pictures.
struct PinnedCamera {
  pv::float3 eye, target;  // relative to the stage's origin
  float fovDeg = 58;
  float fogScale = 1;  // on the densities of fog and air
};

enum class RiderAnimation { clip, rig, wholeBody };  // "baseline", "v1", "v2"

// How a picture is drawn.
struct PictureSwitches {
  bool shadows;
  bool legacyPasses;   // the older order, without the cards' depth pass
  bool stageBeside;    // with all that stands on it
  bool stageCurtains;  // where the land of two stages meets
  bool belowFigures;   // the ride's figures will stand on it: what matters moves up
  bool riderArt;       // riders take on the light of a painted world
  RiderAnimation riderAnimation;
  float clothView;  // instead of the riders' cloth: 1 its normals, 2 seams and edges, 3 fabrics
  std::optional<PinnedCamera> pinned;
};

// Everybody else on the road. field, race, jerseys (by the persona's id) say who the simulated riders are.
struct DrawnCompany {
  std::span<const pv::mp::Rider> riders;
  std::span<const pv::races::Persona* const> field;       // by the riders' ids
  const std::map<std::string, std::string>* jerseys;      // null: none
  std::uint32_t race;                                     // its number: in another one the ids are others
  const std::function<double(double grade)>* coachPower;  // watts; the grade is rise over run. Null: none
};

// The ride as a picture shows it. Nothing in it changes while it is drawn.
struct DrawnRide {
  const pv::Ride& ride;
  const pv::RideCamera& camera;
  const DrawnCompany& company;
  double seconds;  // since the picture before, for what moves by itself
  float time;      // the animation clock, in seconds
  const PictureSwitches& switches;
};

}  // namespace pvw
