#include <algorithm>
#include <cmath>

#include "history/history.h"
#include "history/history_shared.h"
#include "history/history_state.h"
#include "rider/rider.h"
#include "ui/ui.h"

namespace pvw {
namespace {

bool startsWith(const std::string& text, std::string_view beginning) {
  return text.compare(0, beginning.size(), beginning) == 0;
}

}  // namespace

void History::done(const std::string& text) const {
  if (state_->host.answer) state_->host.answer(state_->request, {Outcome::Done, text});
}
void History::refuse(const std::string& reason) const {
  if (state_->host.answer) state_->host.answer(state_->request, {Outcome::Refused, reason});
}

bool History::handleAction(const UiAction& action) {
  state_->request = action.request;
  if (action.kind == Action::Workout) {
    return namedCommand(action);
  }
  if (ready && !state_->opened && action.kind == Action::RefreshAccount) return true;  // it is being read
  takeRides();
  if (!state_->opened) return false;
  switch (action.kind) {
    case Action::RefreshAccount: {
      {
        const std::lock_guard lock(shared->mutex);
        shared->refusedRides.clear();
        shared->refusedCharts.clear();
        shared->dirty = true;
      }
      refreshAccount();
      return true;
    }
    case Action::ExportRide:
      exportRideFit(action.text);
      return true;
    case Action::ShowRide:
      showRideFile(action.text);
      return true;
    case Action::DeleteRide:
      if (action.value >= 0 && action.value <= static_cast<double>(RideDeletion::forGood))
        deleteRide(action.text, static_cast<RideDeletion>(action.value));
      return true;
    case Action::ClearAccountMessage:
      refreshAccount();
      return true;
    default:
      return false;
  }
}

bool History::namedCommand(const UiAction& action) {
  const std::string& word = action.text;
  if (startsWith(word, "import-")) return handleImportCommand(word);
  if (word == "open")
    openRideDetail(action.text2);
  else if (word == "maxhr" || word == "resthr")
    stepHeartRate(action);
  else
    return false;
  return true;
}

void History::stepHeartRate(const UiAction& action) {
  if (!state_->opened || !std::isfinite(action.value)) return;
  rider_.changeTraining([&](RiderSettings& changed) {
    if (action.text == "resthr")
      changed.restHr = std::clamp(changed.restHr + action.value, 30.0, 100.0);
    else if (action.value == 0)
      changed.maxHr = 0;  // the log's estimate counts again
    else
      changed.maxHr = std::clamp(std::round(maxHrUsed() + action.value), 120.0, 230.0);
  });
  rebuildRideRows();
}

}  // namespace pvw
