/*
 * Applies the command line's wishes for the rider's looks to a ride that is about to be drawn: a
 * kit preset, a near camera and a pace coach. The three are independent, and an option left at its
 * neutral value changes nothing. The kit goes to the renderer at once, while the coach is left as
 * two callbacks in the company, to be asked later.
 */
#include "program/captures/kit_options.h"

#include <algorithm>
#include <numbers>

#include "program/app.h"

namespace pvw {
namespace {

// Looks at the rider from near instead of at the road.
void aimAtKit(const Options& options, pv::Ride& ride) {
  if (options.kitView.empty()) return;
  constexpr float turn = std::numbers::pi_v<float>;
  const bool side = options.kitView == "side";
  ride.holdRider = true;
  // The yaw is half a turn for "front" and a quarter for "side"; another name that isn't empty
  // gets 0. A given distance above zero wins over the 3.7 and 3.3 defaults below.
  ride.orbitYaw = options.kitView == "front" ? turn : side ? turn / 2 : 0;
  ride.orbitPitch = static_cast<float>(options.kitPitch);
  ride.orbitDistance = options.kitDistance > 0 ? static_cast<float>(options.kitDistance) : side ? 3.7f : 3.3f;
  ride.orbitHeight = 0.98f;
}

void addCoach(const Options& options, const pv::Ride& ride, Company& company) {
  constexpr double none = -1e8;
  // A gap of -1e8 or less stands for no coach. Smaller negative gaps are real ones and put the
  // coach behind the rider.
  if (options.coachGap <= none) return;
  // Holds the ride by reference, so the ride must outlive this callback. The coach's place is
  // worked out anew at each call and keeps the same gap, and its speed doesn't fall below 8 even
  // when the rider stands.
  company.coachRider = [&ride, gap = options.coachGap](pv::mp::Rider& coach) {
    coach.distance = static_cast<float>(ride.distanceM + gap);
    coach.speed = static_cast<float>(std::max<double>(ride.speedMs, 8));
    coach.lateral = 1.5f;
    coach.phase = coach.distance * 0.31f;
    return true;
  };
  // The watts are worked out once, here, so a later change of the rider's FTP doesn't reach the
  // coach.
  company.coachPower = [watts = options.coachPercent / 100 * ride.ftpW](double) { return watts; };
}

}  // namespace

void applyCaptureKitOptions(App& app) {
  const Options& options = app.options;
  Renderer& renderer = *app.renderer;
  if (!options.kitDesign.empty()) {
    if (const pv::apparel::KitDesign* design = pv::apparel::findKitPreset(options.kitDesign)) {
      renderer.setKitDesign(design);
      renderer.finishKit();
    } else {
      printErrorLine("warning: --kit-design: no preset '" + options.kitDesign + "'");
    }
  }
  aimAtKit(options, app.rideState);
  addCoach(options, app.rideState, app.company);
}

}  // namespace pvw
