#include "program/events/sky_controls.h"

#include <algorithm>
#include <vector>

#include "platform/clock.h"
#include "program/app.h"
#include "pv/base/number.h"

namespace pvw {

using pv::sky::Clock;
using pv::sky::HeadlightMode;
using pv::sky::Settings;

namespace {

void applyHeadlightOption(const std::string& word, Settings& settings) {
  for (int tier = 0; tier <= 2; tier++) {
    if (word != pv::sky::headlightTier(tier).name) continue;
    settings.headlightTier = tier;
    settings.headlightMode = HeadlightMode::on;
  }
  settings.headlightMode = pv::sky::parseHeadlightMode(word).value_or(settings.headlightMode);
}

bool changesInRide(const SkyControls& sky) {
  return sky.driver && sky.driver->active() && sky.driver->settings().light != "world";
}

void logTap(App& app, const std::string& label) {
  app.log.event("tap", pv::Json::object().set("label", label));
}

// The saved light and clock.
void keepChoice(App& app) {
  applySky(app);
  const RiderSettings& saved = app.rider.settings();
  logTap(app, "Time of day: " + saved.skyLight + " " + saved.skyClock);
}

void useHeadlight(App& app) {
  SkyControls& sky = app.sky;
  Settings settings = sky.driver->settings();
  pressHeadlight(settings, sky.driver->headlightOn());
  sky.driver->applySettings(settings);
  sky.headlightUsed = true;
  app.rider.change([&](RiderSettings& saved) { saved.headlight = settings.headlightTier; });
  const bool off = settings.headlightMode == HeadlightMode::off;
  logTap(app,
         std::string("Headlight ") + (off ? "off" : pv::sky::headlightTier(settings.headlightTier).name));
}

std::string headlightLabel(const SkyControls& sky) {
  constexpr double dimAltitude = 4;  // of the sun
  if (!sky.driver->active()) return "";
  if (sky.driver->state().sun.altitude >= dimAltitude && !sky.headlightUsed) return "";
  if (!sky.driver->headlightOn()) return "Light off";
  constexpr const char* labels[] = {"Light low", "Light med", "Light high"};
  return labels[std::clamp(sky.driver->settings().headlightTier, 0, 2)];
}

}  // namespace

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
    if (options.skyTimeInstant && options.skyClock.empty()) settings.clock = Clock::road;
    // A preset has an hour of its own, which would win over the one that was asked for.
    if (options.skyLight.empty() && settings.light != "world") settings.light = "actual";
  }
  applyHeadlightOption(options.headlight, settings);
  return settings;
}

std::string clockLabel(const Settings& settings) {
  if (settings.light != "actual") return "Clock · at the road";
  return settings.clock == Clock::road ? "Clock · the road's time" : "Clock · my time";
}

std::string nextLight(const std::string& light, LightChoice choice) {
  std::vector<std::string> names = {"actual"};
  names.insert(names.end(), pv::sky::lightPresets().begin(), pv::sky::lightPresets().end());
  if (choice == LightChoice::withWorldsOwn) names.push_back("world");
  const auto at = std::ranges::find(names, light);
  if (at == names.end()) return names[1];
  return at + 1 == names.end() ? names[0] : at[1];
}

void pressHeadlight(Settings& settings, bool lit) {
  const bool brightest = lit && settings.headlightTier >= 2;
  settings.headlightMode = brightest ? HeadlightMode::off : HeadlightMode::on;
  if (lit) settings.headlightTier = brightest ? 0 : settings.headlightTier + 1;
}

void applySky(App& app) {
  if (!app.options.sky) return;
  SkyControls& sky = app.sky;
  const auto wallClock = [] { return static_cast<double>(platform::nowMs()); };
  if (!sky.driver) sky.driver = std::make_shared<pv::sky::Driver>(wallClock);
  const Settings settings =
      skySettings(app.options, app.run.servicesStarted ? &app.rider.settings() : nullptr,
                  platform::utcOffsetMinutes(platform::nowMs()));
  sky.driver->applySettings(settings);
  if (app.renderer) app.renderer->setSky(sky.driver);
  sky.view.savedLight = "Light · " + pv::sky::lightLabel(settings.light);
  sky.view.savedClock = clockLabel(settings);
}

void beginSky(App& app) {
  app.sky.headlightUsed = false;
  applySky(app);
  if (app.sky.driver) app.sky.driver->beginRide();
}

void changeSkyInTime(App& app) {
  const std::string& change = app.options.skyChange;
  if (change.empty() || app.sky.changed || !app.sky.driver) return;
  const std::size_t at = change.find('@');
  if (app.run.sceneClock - app.options.captureTimeS < pv::parseNumber(change.substr(at + 1)).value_or(0))
    return;
  app.sky.changed = true;
  app.sky.driver->setLight(change.substr(0, at), platform::nowSeconds());
}

void refreshSky(App& app) {
  SkyControls& sky = app.sky;
  if (!sky.driver) return;
  app.views.ride.hud.headlightLabel = headlightLabel(sky);
  sky.view.changeable = changesInRide(sky);
  sky.view.label = pv::sky::lightLabel(sky.driver->settings().light);
}

namespace {

void changeRidesLight(App& app) {
  if (!changesInRide(app.sky)) return;
  const std::string next = nextLight(app.sky.driver->settings().light, LightChoice::ofTheRide);
  app.sky.driver->setLight(next, platform::nowSeconds());
  logTap(app, "Time of day in the ride: " + next);
}

void changeSavedLight(App& app) {
  if (!app.run.servicesStarted) return;
  app.rider.change(
      [](RiderSettings& saved) { saved.skyLight = nextLight(saved.skyLight, LightChoice::withWorldsOwn); });
  keepChoice(app);
}

void changeSavedClock(App& app) {
  if (!app.run.servicesStarted) return;
  app.rider.change(
      [](RiderSettings& saved) { saved.skyClock = saved.skyClock == "rider" ? "route" : "rider"; });
  keepChoice(app);
}

}  // namespace

std::vector<Click> skyClicks(App& app) {
  const auto driven = [&app](void (*change)(App & app)) {
    return [&app, change](const UiAction&) {
      if (app.sky.driver) change(app);
    };
  };
  return {{Action::RideCommand, "headlight", driven(useHeadlight)},
          {Action::RideCommand, "ride-light", driven(changeRidesLight)},
          {Action::RideCommand, "light", driven(changeSavedLight)},
          {Action::RideCommand, "clock", driven(changeSavedClock)}};
}

}  // namespace pvw
