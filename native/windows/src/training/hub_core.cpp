#include <algorithm>
#include <cmath>
#include <utility>

#include "app/rider_file.h"
#include "backend/account.h"
#include "platform/clock.h"
#include "pv/rides/store.h"
#include "training/hub_shared.h"
#include "training/hub_state.h"
#include "training/kit_shelf.h"
#include "training/training_hub.h"

namespace pvw {
namespace {

constexpr const char* settingsFile = "settings.json";
constexpr const char* libraryFile = "training-sync.json";

template <typename F, typename... Arguments>
void tell(const F& callback, const Arguments&... arguments) {
  if (callback) callback(arguments...);
}

}  // namespace

TrainingHub::TrainingHub()
    : shared(std::make_shared<HubShared>()),
      kits(std::make_unique<KitShelf>()),
      state_(std::make_unique<HubState>()) {}
TrainingHub::~TrainingHub() = default;

void TrainingHub::attach(HubHost host, const std::string& folder, bool diagnostics) {
  HubState& state = *state_;
  state.host = std::move(host);
  if (!state.host.seconds) state.host.seconds = platform::nowSeconds;
  if (!state.host.wallMs) state.host.wallMs = [] { return static_cast<double>(platform::nowMs()); };
  if (!state.host.dialogOwner)
    state.host.dialogOwner = [] { return platform::DialogOwner{{}, [] { return true; }}; };
  state.folder = folder;
  state.attached = true;

  loadSettings();
  loadWorkoutsAndPlans();
  {
    const std::lock_guard lock(shared->mutex);
    shared->library = pv::RideLibrary::load(pv::joinPath(folder, libraryFile));
  }
  reloadRides();
  state.importer.open(folder, [this] { markRidesForReload(); });
  ready = true;
  diagnosticsAvailable = diagnostics;
  applySettings();
  loadKitDesigns();
  loadAnalytics();
  rebuildRideRows();
  refreshWorkoutRows();
}

void TrainingHub::applySettings() {
  const HubHost& host = state_->host;
  tell(host.onCamera, settings.camera);
  if (diagnosticsAvailable) tell(host.onDiagnostics, settings.diagnostics);
  if (!settings.units.empty()) tell(host.onUnits, settings.units == "imperial");
  tell(host.onPowerSmoothing, settings.powerAverage3s);
  tell(host.onTrainerDifficulty, settings.trainerDifficulty);
}

void TrainingHub::frame(bool signedIn, const std::string& name, const std::string& email) {
  state_->request = 0;
  updateImportView();
  if (sampleMode) return updateRideStep();
  HubState& state = *state_;
  if (!state.attached) return;

  std::vector<std::pair<RequestNumber, Outcome>> answers;
  {
    const std::lock_guard lock(shared->mutex);
    answers.swap(shared->answers);
  }
  for (auto& [request, outcome] : answers)
    if (state.host.answer) state.host.answer(request, std::move(outcome));
  takeSignIn(signedIn, email);
  account.accountName = name;
  if (const pv::Json profile = takeShared()) takeProfile(profile);
  const double now = state.host.seconds();
  refreshTrainingLog(now);
  if (today() != planShelf.planDay) buildPlanRows();
  if (account.sendPendingAt > 0 && now >= account.sendPendingAt) sendPendingFields();
  rideDetailStep();
  tickAccountSync();

  bool ridesChanged = false;
  {
    const std::lock_guard lock(shared->mutex);
    ridesChanged = std::exchange(shared->dirty, false);
  }
  if (ridesChanged) {
    listImportedAgain();
    reloadRides();
    rebuildRideRows();
  }
  updateRideStep();
  writeFetchedFit();
}

void TrainingHub::takeSignIn(bool signedIn, const std::string& email) {
  HubState& state = *state_;
  const bool otherRider = signedIn && state.signedInLast && email != account.accountEmail;
  if (signedIn == state.signedInLast && !otherRider) return;
  if (state.signedInLast) forgetProfile();
  state.signedInLast = account.signedIn = signedIn;
  account.accountEmail = email;
  {
    const std::lock_guard lock(shared->mutex);
    const std::optional<AccountUser> user =
        signedIn && state.host.accountClient ? state.host.accountClient->currentUser() : std::nullopt;
    shared->userId = user ? user->id : "";
    shared->dirty = true;
  }
  if (signedIn) refreshAccount();
}

void TrainingHub::forgetProfile() {
  {
    const std::lock_guard lock(shared->mutex);
    shared->userId.clear();
    shared->cloudRides.clear();
    shared->cloudRidesKnown = false;
    shared->profilePresent = shared->profileFetched = shared->profileUnitsPending = false;
    shared->profile = {};
    shared->displayName.clear();
    shared->dirty = true;
  }
  account.profileLoaded = false;
  account.ftpKnown = false;
  account.ftpUsed = 200;
  account.accountWeightKg = account.accountHeightCm = 0;
  account.pendingFtp = account.pendingWeight = account.pendingHeight = false;
  account.sendPendingAt = 0;
  account.form = {};
  refreshWorkoutRows();
}

pv::Json TrainingHub::takeShared() {
  const std::lock_guard lock(shared->mutex);
  log.statusText = shared->statusText;
  log.statusIsError = shared->statusIsError;
  log.statusBusy = shared->statusBusy;
  const bool isNew = shared->profilePresent && !account.profileLoaded;
  account.profileLoaded = shared->profilePresent;
  return isNew || shared->profileUnitsPending ? shared->profile : pv::Json();
}

void TrainingHub::takeProfile(const pv::Json& profile) {
  fillProfileForm(profile);
  bool imperial = false, unitsPending = false;
  {
    const std::lock_guard lock(shared->mutex);
    imperial = shared->profileImperial;
    unitsPending = std::exchange(shared->profileUnitsPending, false);
  }
  if (unitsPending) {
    if (!settings.units.empty()) {
      settings.units = imperial ? "imperial" : "metric";
      saveSettings();
    }
    tell(state_->host.onUnits, imperial);
  }
  refreshWorkoutRows();  // their watts follow the FTP
}

void TrainingHub::reloadRides() {
  if (state_->host.rideStore) log.localRides = state_->host.rideStore->list();
}

void TrainingHub::markRidesForReload() {
  const std::lock_guard lock(shared->mutex);
  shared->dirty = true;
}

void TrainingHub::loadSettings() {
  settings = readHubSettings(readRiderFileAt(pv::joinPath(state_->folder, settingsFile)));
  if (settings.ftpW <= 0 || account.ftpKnown) return;
  account.ftpUsed = settings.ftpW;
  account.ftpKnown = true;
}

void TrainingHub::saveSettings() {
  if (sampleMode || !state_->attached) return;
  writeRiderFileAt(pv::joinPath(state_->folder, settingsFile), hubSettingsDocument(settings).dump(2));
}

double TrainingHub::riderWeightKg() const {
  if (account.accountWeightKg > 0) return account.accountWeightKg;
  return settings.riderKg > 0 ? settings.riderKg : 75;
}

double TrainingHub::metricsFtp() const {
  return account.ftpKnown ? account.ftpUsed : 200;
}

// The program's window offers dropped files by itself; this is where the hub's own kinds will be taken.
void TrainingHub::acceptDroppedFiles() {}

}  // namespace pvw
