#include "picture/riders/own_rider.h"

#include <algorithm>
#include <cmath>
#include <mutex>
#include <numbers>
#include <optional>
#include <utility>

#include "picture/near_frame.h"
#include "platform/clock.h"
#include "pv/rider/individual.h"

namespace pvw {
namespace {

// The legs go on where they were when another renderer takes over, as between two stages of a tour.
class LastMotion {
 public:
  void keep(const pv::MotionState& state) {
    const auto wrapped = [](double angle) {
      constexpr double turn = 2 * std::numbers::pi;
      return angle - turn * std::floor(angle / turn);
    };
    const std::lock_guard lock(mutex_);
    state_ = pv::MotionState{.rearWheelAngle = wrapped(state.rearWheelAngle),
                             .frontWheelAngle = wrapped(state.frontWheelAngle),
                             .crankAngle = wrapped(state.crankAngle),
                             .crankRate = state.crankRate};
    seconds_ = platform::nowSeconds();
  }

  std::optional<pv::MotionState> take() const {
    constexpr double fresh = 0.5;
    const std::lock_guard lock(mutex_);
    std::optional<pv::MotionState> state = state_;
    if (state && platform::nowSeconds() - seconds_ >= fresh) state->crankRate = 0;
    return state;
  }

 private:
  mutable std::mutex mutex_;
  std::optional<pv::MotionState> state_;
  double seconds_ = 0;
};

LastMotion& lastMotion() {
  static LastMotion motion;
  return motion;
}

// A paused ride keeps its cadence, and nobody pedals on the spot.
double ridden(const DrawnRide& drawn) {
  return drawn.ride.paused ? 0 : drawn.seconds;
}

}  // namespace

bool OwnRider::dress(Wardrobe& wardrobe, Dress when) {
  const auto wears = [&](const std::optional<KitOrder>& order) {
    return order.has_value() == kit.has_value() &&
           (!kit || (order->skin == look.skin && order->design == *kit));
  };
  if (!ordered_ && wears(wornOrder_)) return false;
  if (!kit) {
    worn_ = nullptr;
    ordered_ = wornOrder_ = std::nullopt;
    return true;
  }
  // One at a time: while the rider tries colours, those in between are left out.
  if (!ordered_ || when == Dress::now) ordered_ = KitOrder{.design = *kit, .skin = look.skin};
  KitPtr painted = when == Dress::now ? wardrobe.paint(*ordered_) : wardrobe.find(*ordered_);
  if (!painted) return false;
  worn_ = std::move(painted);
  wornOrder_ = std::exchange(ordered_, std::nullopt);
  return true;
}

pv::RenderLook OwnRider::dressedLook() const {
  return worn_ ? pvw::dressedLook(look, wornOrder_->design, cloth() != nullptr) : look;
}

void OwnRider::begin() {
  movedModel_ = gpu.model.get();
  motion_ = {};
  motion_.state.crankAngle = gpu.model->rigMap.phase0;
  if (const auto last = lastMotion().take()) motion_.state = *last;
  lateralSpeed_ = 0;
}

pv::MotionInput OwnRider::motionInput(const pv::SceneData& stage, const DrawnRide& drawn) {
  const pv::Ride& ride = drawn.ride;
  const pv::RideCamera& camera = drawn.camera;
  const double dt = ridden(drawn);
  constexpr float jump = 3;  // m/s across the road: the rider was put there
  float aside = dt > 0 ? (ride.lateralOffsetM - lateralOffset_) / static_cast<float>(dt) : 0;
  if (std::fabs(aside) >= jump) aside = 0;
  lateralOffset_ = ride.lateralOffsetM;
  lateralSpeed_ += (aside - lateralSpeed_) * static_cast<float>(1 - std::exp(-4 * dt));

  pv::MotionInput input;
  input.distance = static_cast<float>(ride.distanceM);
  input.lane = ride.lateralOffsetM;
  input.fallbackHeading = camera.direction;
  input.dt = dt;
  input.ds = ride.stepM;
  input.speed = ride.speedMs;
  input.cadence = ride.cadenceRpm;
  if (ride.cadenceRpm > 0 && ride.speedMs > 0) {
    input.intensity = ride.speedPinned ? 0.7 : ride.powerW / std::max(ride.ftpW, 1.0f);
  }
  input.grade = ride.gradient / 100;
  input.heightGrid = stage.importedRoute;
  input.rampOn = ride.startRamp;
  input.rampStart = ride.rampStartM;
  input.fixedHeadingOn = camera.headingHeld;
  input.fixedHeading = camera.direction;
  input.scale = scale;
  input.lateralSpeed = lateralSpeed_;
  input.fullMotion = drawn.switches.riderAnimation == RiderAnimation::wholeBody;
  return input;
}

// Like everybody else: out of the saddle now and then on a climb, low where it is fast.
void OwnRider::sit(const DrawnRide& drawn) {
  const pv::Ride& ride = drawn.ride;
  ridden_ += ridden(drawn);
  pv::Posture wanted = heldPosture.value_or(pv::Posture{});
  if (!heldPosture && !ride.holdRider && drawn.switches.riderAnimation == RiderAnimation::wholeBody)
    wanted = pv::postureOf({}, {.seconds = ridden_,
                                .speed = ride.speedMs,
                                .grade = ride.gradient / 100,
                                .pedalling = ride.cadenceRpm > 0});
  posture_ = pv::moveInto(posture_, wanted, heldPosture ? 1e3 : ridden(drawn));
}

void OwnRider::step(const pv::SceneData& stage, const DrawnRide& drawn) {
  pv::RiderModel& model = *gpu.model;
  palette.resize(static_cast<std::size_t>(model.paletteSize));
  const NearFrame near(stage, drawn.ride);
  if (!model.rigReady || drawn.switches.riderAnimation == RiderAnimation::clip) {
    model.clipPaletteInWorld(static_cast<float>(std::fmod(drawn.ride.crankTurns, 1)),
                             near.seen(drawn.camera).riderWorld, palette);
    return;
  }
  if (movedModel_ != &model) begin();
  motion_.bike = model.bikeGeometry();
  pv::RiderFrame frame = pv::placeRider(motion_, model.rigMap, near.road(), motionInput(stage, drawn));
  sit(drawn);
  frame.posture = posture_;
  model.posePalette(frame, frame.world, palette);
  lastMotion().keep(motion_.state);
}

}  // namespace pvw
