#pragma once
#include <cstdint>
#include <map>
#include <utility>
#include <vector>

#include "picture/drawn_ride.h"
#include "picture/riders/rider_gpu.h"
#include "pv/mp/elbow_room.h"
#include "pv/mp/placement.h"
#include "pv/ride/ride.h"
#include "pv/rider/individual.h"
#include "pv/rider/motion.h"
#include "pv/rider/placement.h"
#include "pv/stage/scene.h"

namespace pvw {

// Everybody else on the road: where they are in this frame and how each of them moves. Belongs to a renderer.
class OtherRiders {
 public:
  std::int32_t lodBias = 0;  // 1: coarser bodies at every distance

  std::vector<pv::mp::Rider> riders;               // of this frame, as they are drawn
  std::vector<pv::mp::RiderPlacement> placements;  // one for each
  std::vector<KitPtr> kits;                        // what each wears; null: the model's own clothes
  std::vector<const pv::Individual*> people;       // how each looks and moves
  std::vector<pv::float4x4> palettes;              // and the joints of each, one rider after the other
  std::size_t gathered = 0;                        // before the far ones were left out

  // The model has changed: everybody begins anew.
  void begin() { moving_.clear(); }
  // For the next frame of a ride that has moved.
  void step(pv::RiderModel& model, const pv::SceneData& stage, const DrawnRide& drawn);

 private:
  struct Moving {  // kept between frames
    pv::Individual who;
    pv::RiderMotion motion;
    pv::Posture posture;
    double seconds = 0;       // ridden
    double rolled = 0;        // of them; less while slow
    pv::mp::Neighbour place;  // in the bunch
    bool spread = false;      // it has one already
    float keepsRight = 0;     // 1: he and the user come towards each other
    float lastDistance = 0;
    float grade = 0;  // smoothed, rise over run
    std::uint32_t seenInFrame = 0;
  };
  Moving& movingOf(const pv::mp::Rider& rider, const DrawnCompany& company, const pv::RiderModel& model);
  // Where each is drawn: on his own line, and clear of the next one.
  void spread(const pv::Ride& ride, const DrawnCompany& company, const pv::RiderModel& model, double seconds);
  static pv::RiderFrame move(Moving& moving, const pv::RigMap& rig, const pv::RouteLine& road,
                             const pv::MotionInput& input);

  std::map<std::pair<pv::mp::Rider::Kind, std::int32_t>, Moving> moving_;
  std::uint32_t frame_ = 0, race_ = 0;
};

}  // namespace pvw
