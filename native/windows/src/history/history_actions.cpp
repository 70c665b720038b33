#include <algorithm>
#include <cmath>

#include "history/history.h"
#include "history/history_shared.h"
#include "history/history_state.h"
#include "rider/rider.h"
#include "ui/clicks.h"
#include "ui/ui_numbers.h"

namespace pvw {
void History::done(const std::string& text) const {
  state_->ui->done(state_->request, text);
}
void History::refuse(const std::string& reason) const {
  state_->ui->refuse(state_->request, reason);
}

std::vector<Click> History::clicks() {
  using Sent = const UiAction&;
  const auto on = [this](Action kind, std::string_view word, auto act) {
    return Click{kind, word, [this, act](Sent sent) {
                   state_->request = sent.request;
                   act(sent);
                 }};
  };
  const auto named = [&](std::string_view word, auto act) { return on(Action::Workout, word, act); };
  const auto aboutFiles = [&](Action kind, auto act) {
    return on(kind, "", [this, act](Sent sent) {
      readLog();
      if (state_->opened) act(sent);
    });
  };
  return {named("open", [this](Sent sent) { openRideDetail(sent.text2); }),
          named("maxhr", [this](Sent sent) { stepHeartRate(sent); }),
          named("resthr", [this](Sent sent) { stepHeartRate(sent); }),
          named("import-choose", [this](Sent) { chooseImport(); }),
          named("import-cancel", [this](Sent) { state_->importer.cancel(); }),
          named("import-reset", [this](Sent) { dismissImport(); }),
          named("import-remove-all", [this](Sent) { removeAllImported(); }),
          on(Action::RefreshAccount, "",
             [this](Sent) {
               if (state_->opened) askAccountAgain();  // else the log is being read, and the exchange follows
             }),
          aboutFiles(Action::ClearAccountMessage, [this](Sent) { refreshAccount(); }),
          aboutFiles(Action::ExportRide, [this](Sent sent) { exportRideFit(sent.text); }),
          aboutFiles(Action::ShowRide, [this](Sent sent) { showRideFile(sent.text); }),
          aboutFiles(Action::DeleteRide, [this](Sent sent) {
            if (sent.value >= 0 && sent.value <= static_cast<double>(RideDeletion::forGood))
              deleteRide(sent.text, static_cast<RideDeletion>(sent.value));
          })};
}

void History::askAccountAgain() {
  {
    const std::lock_guard lock(shared->mutex);
    shared->forgetRefusals();
    shared->dirty = true;
  }
  refreshAccount();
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
}

}  // namespace pvw
