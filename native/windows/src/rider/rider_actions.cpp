#include "rider/rider_actions.h"

#include "rider/rider.h"
#include "ui/ui.h"

namespace pvw {
namespace {

// The editor changes one entry after the other and sends -2 when it closes: one write for all.
void changeLook(Rider& rider, const UiAction& action) {
  constexpr std::int32_t reset = -1, closed = -2;
  const auto entry = static_cast<std::size_t>(action.index);
  rider.change(
      [&](RiderSettings& settings) {
        if (action.index == reset) settings.look = ownLook;
        if (entry < settings.look.size()) settings.look[entry] = lookEntry(entry, action.value);
      },
      action.index == closed ? Rider::Keep::now : Rider::Keep::later);
}

}  // namespace

bool changeRiderSetting(Rider& rider, const UiAction& action) {
  const bool on = action.index == 1;
  const auto set = [&](auto change) {
    rider.change(change);
    return true;
  };
  switch (action.kind) {
    case Action::UnitsSetting:
      rider.chooseUnits(on);
      return true;
    case Action::CameraSetting:
      return set([&](RiderSettings& settings) {
        settings.camera = on ? "far" : action.index == 2 ? "first" : "third";
      });
    case Action::DiagnosticsSetting:
      return set([&](RiderSettings& settings) { settings.diagnostics = on; });
    case Action::HudItem:
      return set([&](RiderSettings& settings) { settings.hud ^= action.index & hudItems; });
    case Action::Commentary:
      return set([&](RiderSettings& settings) { settings.commentary = !settings.commentary; });
    case Action::PowerSmoothing:
      return set([&](RiderSettings& settings) { settings.powerAverage3s = on; });
    case Action::TrainerDifficulty:
      return set([&](RiderSettings& settings) {
        settings.trainerDifficulty = knownTrainerDifficulty(action.index);
      });
    case Action::RiderLook:
      changeLook(rider, action);
      return true;
    default:
      return false;
  }
}

}  // namespace pvw
