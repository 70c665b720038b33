#include "ride/ant_actions.h"

#include "app/app.h"

namespace pvw {
namespace {

// A row's index means the list that was drawn.
bool changeDevice(App& app, const UiAction& action) {
  Services& services = app.services;
  const auto index = static_cast<std::size_t>(action.index);
  if (index >= services.devices.size() || !isAntId(services.devices[index].id)) return false;
  const std::string id = services.devices[index].id;
  if (action.kind == Action::ConnectSensor) {
    services.antSensors.connect(id);
    app.log.event("tap", pv::Json::object().set("label", "Connect ANT+ sensor"));
  } else {
    services.antSensors.disconnect(id);
  }
  services.lastListRefresh = -1;
  return true;
}

}  // namespace

bool handleAntAction(App& app, const UiAction& action) {
  if (!app.run.servicesStarted) return false;
  switch (action.kind) {
    case Action::FindSensors:
    case Action::SearchAgain:
      app.services.antSensors.searchAgain(true);
      return false;
    case Action::SimulatedPower:
      app.services.antSensors.dismissPowerLoss();
      return false;
    case Action::ConnectSensor:
    case Action::ForgetSensor:
      return changeDevice(app, action);
    default:
      return false;
  }
}

}  // namespace pvw
