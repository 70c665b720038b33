#pragma once
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "pv/sky/driver.h"
#include "ride/ride_hud.h"

namespace pvw {

class ClientLog;
class Rider;
struct Click;
struct Options;
struct RiderSettings;

// The light over the road as the rider has chosen it. Main thread.
class SkyControls {
 public:
  SkyControls(const Options& options, Rider& rider, ClientLog& log)
      : options_(options), rider_(rider), log_(log) {}

  bool riderChooses = false;  // else the command line alone does

  // By the choices as they are now. What the picture follows; null with --sky 0.
  const std::shared_ptr<pv::sky::Driver>& apply();
  void beginRide();
  void rideOn();  // behind a finish
  void changeInTime(
      double seconds);  // once a frame, seconds of the picture's clock: --sky-change has its moment

  std::optional<SkyView> view() const;  // none before the first apply
  std::string headlightLabel() const;   // of its button in the ride; "" hides it
  std::vector<Click> clicks();

 private:
  pv::sky::Settings chosen() const;  // for the next ride
  bool changesInRide() const;
  void logTap(const std::string& label) const;
  void keepChoice();
  void useHeadlight();
  void changeRidesLight();
  void changeSavedLight();
  void changeSavedClock();

  const Options& options_;
  Rider& rider_;
  ClientLog& log_;
  std::shared_ptr<pv::sky::Driver> driver_;
  bool headlightUsed_ = false;  // touched in this ride: its state is shown in daylight too
  bool changed_ = false;        // --sky-change has had its moment
};

// The saved choices, where there are any, under the command line's.
pv::sky::Settings skySettings(const Options& options, const RiderSettings* saved, double utcOffsetMinutes);
std::string clockLabel(const pv::sky::Settings& settings);

// What a press of the light's and of the headlight's button makes of them.
enum class LightChoice { withWorldsOwn, ofTheRide };
std::string nextLight(const std::string& light, LightChoice choice);
void pressHeadlight(pv::sky::Settings& settings, bool lit);

}  // namespace pvw
