#include "program/open_rider.h"

#include "platform/folders.h"
#include "program/app.h"
#include "pv/base/url.h"

namespace pvw {
namespace {

Rider::ThisRun givenRider(const Options& options) {
  Rider::ThisRun given;
  if (options.massGiven) given.kg = options.massKg;
  if (options.units == "metric" || options.units == "imperial") given.imperial = options.units == "imperial";
  return given;
}

}  // namespace

void takeGivenRider(App& app) {
  app.rider.open({.thisRun = givenRider(app.options)});
}

void openRider(App& app) {
  const Options& options = app.options;
  app.rider.onSettings = [&app, camera = std::string()](const RiderSettings& settings) mutable {
    if (std::exchange(camera, settings.camera) != settings.camera) app.rideSession.habits.cameraMode.reset();
    // The rider may turn off what would be sent, not turn on what this run keeps to itself.
    app.log.enabled = app.sessionLog.maySend && settings.diagnostics;
    app.services.sensors.averagePower(settings.powerAverage3s);
    app.rideSession.trainerDifficulty = settings.trainerDifficulty / 100.0;
  };
  std::unique_ptr<AccountClient> account;
  if (!pv::parseBaseUrl(options.apiBase).none())
    account = makeHttpAccount({options.apiBase, platform::dataFolder(), options.offline});
  app.rider.open({.folder = platform::dataFolder(),
                  .account = std::move(account),
                  .worker = &app.worker,
                  .thisRun = givenRider(options)});
}

}  // namespace pvw
