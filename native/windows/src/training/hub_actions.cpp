/*
 * Takes the actions of the user interface and passes each to the method that carries it out.
 * Workout actions are told apart by their word, the others by their kind, and what is left is
 * tried as a setting. The result says whether the hub has dealt with the action; false leaves it
 * to the caller. The request number is noted first, because the answers that methods give later in
 * the same call are sent under it.
 */
#include <algorithm>
#include <cmath>

#include "training/hub_shared.h"
#include "training/hub_state.h"
#include "training/training_hub.h"
#include "ui/ui.h"

namespace pvw {
namespace {

bool startsWith(const std::string& text, std::string_view beginning) {
  // compare stops at the end of a shorter text and then reports a difference, so a short word
  // needs no length test.
  return text.compare(0, beginning.size(), beginning) == 0;
}

template <typename F, typename T>
void tell(const F& callback, const T& value) {
  if (callback) callback(value);
}

}  // namespace

void TrainingHub::done(const std::string& text, const std::string& made) const {
  // Answers the request that handleAction noted last; frame() sets the number back to 0.
  if (state_->host.answer) state_->host.answer(state_->request, {Outcome::Done, text, made});
}
void TrainingHub::refuse(const std::string& reason) const {
  if (state_->host.answer) state_->host.answer(state_->request, {Outcome::Refused, reason});
}

bool TrainingHub::handleAction(const UiAction& action) {
  state_->request = action.request;
  // Goes before the test for attached, so the commands behind it test that themselves where they
  // need it, as stepHeartRate does.
  if (action.kind == Action::Workout) {
    return namedCommand(action);
  }
  if (!state_->attached) return false;
  switch (action.kind) {
    case Action::SignOut:
      forgetProfile();
      return false;  // the program signs the account out
    // The inner block gives the mutex back before refreshAccount, which reads the signed-in user
    // under the same one.
    case Action::RefreshAccount: {
      {
        const std::lock_guard lock(shared->mutex);
        shared->statusText.clear();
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
      // Clamped before the cast, since a double outside the range of the integer has no defined
      // result: 7 becomes 5, and -3 becomes -1.
      deleteRide(action.text, static_cast<std::int32_t>(std::clamp(action.value, -1.0, 5.0)));
      return true;
    // Nothing to do here, but true keeps the action from being passed on as unknown.
    case Action::ClearWorkoutMessage:
      return true;
    case Action::ImportWorkout:
      importWorkout();
      return true;
    case Action::SelectWorkout:
      selectWorkout(action.text);
      return true;
    case Action::UnselectWorkout:
      selectWorkout("");
      return true;
    case Action::ExportWorkout:
      exportWorkout(action.text, action.index);
      return true;
    case Action::DeleteWorkout:
      deleteWorkout(action.text);
      return true;
    case Action::ClearAccountMessage:
      refreshAccount();
      return true;
    case Action::SaveProfile:
      saveProfile(action);
      return true;
    case Action::CreateAccount:
      signUp(action);
      return true;
    case Action::ResetPassword:
      requestPasswordReset(action);
      return true;
    case Action::RiderLook:
      changeLook(action);
      return true;
    case Action::Kit:
      // kitCommand gives no answer of its own, so done() follows for each kit action, also for one
      // that changed nothing.
      kitCommand(action);
      done();
      return true;
    default:
      return changeSetting(action);
  }
}

bool TrainingHub::namedCommand(const UiAction& action) {
  const std::string& word = action.text;
  if (word == "open")
    openRideDetail(action.text2);
  else if (startsWith(word, "import-"))
    handleImportCommand(word);
  else if (word == "wk-save" || word == "wk-keep" || word == "plan-start" || word == "plan-stop")
    workoutCommand(action);
  else if (startsWith(word, "pg-"))
    planCommand(action);
  else if (word == "maxhr" || word == "resthr")
    stepHeartRate(action);
  else
    return false;
  return true;
}

void TrainingHub::stepHeartRate(const UiAction& action) {
  // A NaN would pass through clamp unchanged and end up in the settings.
  if (!state_->attached || !std::isfinite(action.value)) return;
  // Resting rate moves from its stored value, 98 and +5 giving 100. Maximum rate moves from the
  // one in use, which may be the estimate: 184.6 and +1 gives 186, and from then on the rider's
  // own number counts.
  if (action.text == "resthr")
    settings.restHr = std::clamp(settings.restHr + action.value, 30.0, 100.0);
  else if (action.value == 0)
    settings.maxHr = 0;  // the log's estimate counts again
  else
    settings.maxHr = std::clamp(std::round(maxHrUsed() + action.value), 120.0, 230.0);
  stampTrainingSettings();
  rebuildRideRows();
}

bool TrainingHub::changeSetting(const UiAction& action) {
  const HubHost& host = state_->host;
  const bool on = action.index == 1;
  switch (action.kind) {
    case Action::UnitsSetting:
      settings.units = on ? "imperial" : "metric";
      tell(host.onUnits, on);
      sendUnits();
      break;
    case Action::CameraSetting:
      // Here the index has three meanings: 1 is far, 2 is first, and anything else is third.
      settings.camera = on ? "far" : action.index == 2 ? "first" : "third";
      tell(host.onCamera, settings.camera);
      break;
    case Action::DiagnosticsSetting:
      settings.diagnostics = on;
      tell(host.onDiagnostics, on);
      break;
    case Action::HudItem:
      // Flips the named items and leaves the others; the mask drops bits that stand for no item.
      // With 5 stored, an index of 4 gives 1 if that bit is in hudItems.
      settings.hud ^= action.index & hudItems;
      break;
    case Action::Commentary:
      settings.commentary = !settings.commentary;
      break;
    case Action::PowerSmoothing:
      settings.powerAverage3s = on;
      tell(host.onPowerSmoothing, on);
      break;
    case Action::TrainerDifficulty:
      // The host is told the value that was stored, not the raw index.
      settings.trainerDifficulty = knownTrainerDifficulty(action.index);
      tell(host.onTrainerDifficulty, settings.trainerDifficulty);
      break;
    default:
      return false;
  }
  // Reached only by the kinds above; an unknown one has returned without a write.
  saveSettings();
  return true;
}

// The editor changes one entry after the other and sends -2 when it closes: one write for all.
void TrainingHub::changeLook(const UiAction& action) {
  constexpr std::int32_t reset = -1, closed = -2;
  // A negative index becomes a huge number here, so one that is neither reset nor closed fails the
  // size test below.
  const auto entry = static_cast<std::size_t>(action.index);
  if (action.index == closed) {
    // Takes the mark away while reading it, so closing the editor without a change writes nothing.
    if (std::exchange(settings.lookDirty, false)) saveSettings();
  } else if (action.index == reset) {
    settings.look = ownLook;
    settings.lookDirty = true;
  } else if (entry < settings.look.size()) {
    settings.look[entry] = lookEntry(entry, action.value);
    settings.lookDirty = true;
  }
}

}  // namespace pvw
