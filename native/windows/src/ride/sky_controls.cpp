/*
 * Joins the saved choices and the command line into settings for the sky's driver, and turns the
 * rider's presses into changes of them. The driver is made by the first apply and stays null when
 * the sky is switched off. Two kinds of change are kept apart: some go to the driver for this
 * ride, others are saved first and then applied. Labels and the view read both sides.
 */
#include "ride/sky_controls.h"

#include <algorithm>
#include <vector>

#include "platform/clock.h"
#include "pv/base/number.h"
#include "rider/rider.h"
#include "toolbox/client_log.h"
#include "toolbox/options.h"
#include "ui/clicks.h"
#include "ui/ui_numbers.h"

namespace pvw {

using pv::sky::Clock;
using pv::sky::HeadlightMode;
using pv::sky::Settings;

namespace {

// A tier's name sets the tier and switches the light on; a mode's name sets just the mode. A word
// that is neither changes nothing.
void applyHeadlightOption(const std::string& word, Settings& settings) {
  for (int tier = 0; tier <= 2; tier++) {
    if (word != pv::sky::headlightTier(tier).name) continue;
    settings.headlightTier = tier;
    settings.headlightMode = HeadlightMode::on;
  }
  settings.headlightMode = pv::sky::parseHeadlightMode(word).value_or(settings.headlightMode);
}

}  // namespace

// Built in layers, each over the one before: the defaults, the saved choices, the command line. An
// option left out mostly lets the lower layer stand, so the order of the blocks matters.
Settings skySettings(const Options& options, const RiderSettings* saved, double utcOffsetMinutes) {
  Settings settings;
  settings.utcOffsetMinutes = utcOffsetMinutes;
  if (saved) {
    settings.light = saved->skyLight;
    settings.clock = saved->skyClock == "route" ? Clock::road : Clock::rider;
    settings.headlightTier = saved->headlight;
    settings.headlightMode =
        pv::sky::parseHeadlightMode(saved->headlightMode).value_or(settings.headlightMode);
  }
  if (!options.skyLight.empty()) settings.light = options.skyLight;
  if (!options.skyClock.empty()) settings.clock = options.skyClock == "route" ? Clock::road : Clock::rider;
  settings.latitude = options.skyLat;
  settings.longitude = options.skyLon;
  settings.rate = options.skyRate.value_or(settings.rate);
  if (options.skyTimeInstant || options.skyTimeHour) {
    settings.instant = options.skyTimeInstant;
    settings.hour = options.skyTimeHour;
    // An instant given without a clock is read by the road's; a clock named on the command line
    // wins.
    if (options.skyTimeInstant && options.skyClock.empty()) settings.clock = Clock::road;
    // A preset has an hour of its own, which would win over the one that was asked for.
    if (options.skyLight.empty() && settings.light != "world") settings.light = "actual";
  }
  applyHeadlightOption(options.headlight, settings);
  return settings;
}

// The choice of clock is named for the actual light alone; with other lights it makes no
// difference to the label.
std::string clockLabel(const Settings& settings) {
  if (settings.light != "actual") return "Clock · at the road";
  return settings.clock == Clock::road ? "Clock · the road's time" : "Clock · my time";
}

std::string nextLight(const std::string& light, LightChoice choice) {
  std::vector<std::string> names = {"actual"};
  names.insert(names.end(), pv::sky::lightPresets().begin(), pv::sky::lightPresets().end());
  if (choice == LightChoice::withWorldsOwn) names.push_back("world");
  const auto at = std::ranges::find(names, light);
  // An unknown name goes to the first preset, as "actual" would. This needs at least one preset in
  // the list.
  if (at == names.end()) return names[1];
  return at + 1 == names.end() ? names[0] : at[1];
}

// Lit, the presses go from tier 0 to 1 to 2 and then off, which puts the tier back to 0. Unlit, a
// press switches on at the tier it has, so after the brightest the round begins with the lowest.
void pressHeadlight(Settings& settings, bool lit) {
  const bool brightest = lit && settings.headlightTier >= 2;
  settings.headlightMode = brightest ? HeadlightMode::off : HeadlightMode::on;
  if (lit) settings.headlightTier = brightest ? 0 : settings.headlightTier + 1;
}

Settings SkyControls::chosen() const {
  return skySettings(options_, riderChooses ? &rider_.settings() : nullptr,
                     platform::utcOffsetMinutes(platform::nowMs()));
}

const std::shared_ptr<pv::sky::Driver>& SkyControls::apply() {
  if (!options_.sky) return driver_;
  if (!driver_) driver_ = std::make_shared<pv::sky::Driver>(platform::wallMs);
  driver_->applySettings(chosen());
  return driver_;
}

// apply comes first: it makes the driver if need be and gives it the choices made since the last
// ride.
void SkyControls::beginRide() {
  headlightUsed_ = false;
  if (apply()) driver_->beginRide();
}

// Unlike beginRide it applies no choices and keeps headlightUsed_, so what was changed in the ride
// goes on behind the finish.
void SkyControls::rideOn() {
  if (driver_) driver_->beginRide();
}

void SkyControls::changeInTime(double seconds) {
  const std::string& change = options_.skyChange;
  if (change.empty() || changed_ || !driver_) return;
  // "actual@30" changes to the actual light at 30 seconds. Without an @, at + 1 wraps round to 0
  // and the whole word is read as the time; if that is no number, the change comes at once.
  const std::size_t at = change.find('@');
  if (seconds < pv::parseNumber(change.substr(at + 1)).value_or(0)) return;
  changed_ = true;
  driver_->setLight(change.substr(0, at), platform::nowSeconds());
}

bool SkyControls::changesInRide() const {
  return driver_ && driver_->active() && driver_->settings().light != "world";
}

// label is the light of this ride, from the driver; the saved ones come from chosen. They may
// differ once the light was changed during the ride.
std::optional<SkyView> SkyControls::view() const {
  if (!driver_) return {};
  const Settings next = chosen();
  return SkyView{.changeable = changesInRide(),
                 .label = pv::sky::lightLabel(driver_->settings().light),
                 .savedLight = "Light · " + pv::sky::lightLabel(next.light),
                 .savedClock = clockLabel(next)};
}

std::string SkyControls::headlightLabel() const {
  constexpr double dimAltitude = 4;  // of the sun
  if (!driver_ || !driver_->active()) return "";
  // With the sun at 10 the button is hidden until the headlight is used; below 4 it shows in any
  // case.
  if (driver_->state().sun.altitude >= dimAltitude && !headlightUsed_) return "";
  if (!driver_->headlightOn()) return "Light off";
  constexpr const char* labels[] = {"Light low", "Light med", "Light high"};
  // The tier may come from saved settings, so it is held within the three labels.
  return labels[std::clamp(driver_->settings().headlightTier, 0, 2)];
}

// --- what the rider presses ---

void SkyControls::logTap(const std::string& label) const {
  log_.event("tap", pv::Json::object().set("label", label));
}

void SkyControls::keepChoice() {
  apply();
  const RiderSettings& saved = rider_.settings();
  logTap("Time of day: " + saved.skyLight + " " + saved.skyClock);
}

// Starts from the driver's settings, not from chosen, so a light picked during the ride survives.
// Just the tier is saved, not the mode: switching off saves tier 0. It needs a driver, which
// clicks checks.
void SkyControls::useHeadlight() {
  Settings settings = driver_->settings();
  pressHeadlight(settings, driver_->headlightOn());
  driver_->applySettings(settings);
  headlightUsed_ = true;
  rider_.change([&](RiderSettings& saved) { saved.headlight = settings.headlightTier; });
  const bool off = settings.headlightMode == HeadlightMode::off;
  logTap(std::string("Headlight ") + (off ? "off" : pv::sky::headlightTier(settings.headlightTier).name));
}

// Goes to the driver alone, so the next beginRide brings the saved light back.
void SkyControls::changeRidesLight() {
  if (!changesInRide()) return;
  const std::string next = nextLight(driver_->settings().light, LightChoice::ofTheRide);
  driver_->setLight(next, platform::nowSeconds());
  logTap("Time of day in the ride: " + next);
}

void SkyControls::changeSavedLight() {
  // When the command line alone chooses, chosen doesn't read the saved settings, so a press would
  // show no effect.
  if (!riderChooses) return;
  rider_.change(
      [](RiderSettings& saved) { saved.skyLight = nextLight(saved.skyLight, LightChoice::withWorldsOwn); });
  keepChoice();
}

void SkyControls::changeSavedClock() {
  if (!riderChooses) return;
  rider_.change([](RiderSettings& saved) { saved.skyClock = saved.skyClock == "rider" ? "route" : "rider"; });
  keepChoice();
}

std::vector<Click> SkyControls::clicks() {
  // The driver is looked for at the press, not when the list is made, so clicks may be asked for
  // before the first apply. The handlers hold this and must not outlive it.
  const auto driven = [this](void (SkyControls::*change)()) {
    return [this, change](const UiAction&) {
      if (driver_) (this->*change)();
    };
  };
  return {{Action::RideCommand, "headlight", driven(&SkyControls::useHeadlight)},
          {Action::RideCommand, "ride-light", driven(&SkyControls::changeRidesLight)},
          {Action::RideCommand, "light", driven(&SkyControls::changeSavedLight)},
          {Action::RideCommand, "clock", driven(&SkyControls::changeSavedClock)}};
}

}  // namespace pvw
