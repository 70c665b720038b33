#include <algorithm>
#include <cmath>
#include <utility>

#include "app/rider_file.h"
#include "backend/account.h"
#include "backend/training_log_link.h"
#include "platform/clock.h"
#include "pv/rides/merge.h"
#include "pv/rides/places.h"
#include "pv/rides/store.h"
#include "training/hub_shared.h"
#include "training/hub_state.h"
#include "training/kit_shelf.h"
#include "training/ride_sync.h"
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
  state.importer.open(folder, [this] { markRidesForReload(); });
  nameOwners();
  reloadRides();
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
  if (sampleMode) {
    updateImportView();
    return updateRideStep();
  }
  HubState& state = *state_;
  if (!state.attached) return;

  takeSignIn(signedIn, email);
  account.accountName = name;
  if (const pv::Json profile = takeShared()) takeProfile(profile);
  const double now = state.host.seconds();
  if (today() != planShelf.planDay) buildPlanRows();
  if (account.sendPendingAt > 0 && now >= account.sendPendingAt) sendPendingFields();
  rideDetailStep();
  tickAccountSync();

  bool ridesChanged = false;
  std::string notice;
  {
    const std::lock_guard lock(shared->mutex);
    ridesChanged = std::exchange(shared->dirty, false);
    notice.swap(shared->syncNotice);
  }
  if (ridesChanged) {
    reloadRides();
    rebuildRideRows();
  }
  if (!notice.empty()) tell(state.host.onNotice, notice);
  updateImportView();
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
    if (user) shared->library.bindAccount(user->id);
    shared->refusedRides.clear();
    shared->dirty = true;
  }
  nameOwners();
  if (signedIn) refreshAccount();
}

void TrainingHub::forgetProfile() {
  {
    const std::lock_guard lock(shared->mutex);
    shared->userId.clear();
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
  account.formName.clear();
  account.formWeight.clear();
  account.formFtp.clear();
  refreshWorkoutRows();
}

pv::Json TrainingHub::takeShared() {
  const std::lock_guard lock(shared->mutex);
  log.statusText = shared->statusText;
  log.statusIsError = shared->statusIsError;
  log.statusBusy = shared->statusBusy;
  account.accountBusy = shared->accountBusy;
  account.accountMessage = shared->accountMessage;
  account.accountMessageIsError = shared->accountMessageIsError;
  account.createdSerial = shared->createdSerial;
  account.messageSerial = shared->messageSerial;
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

// Earlier versions noted that an account has a ride, but not whose. It is the one that the library names.
void TrainingHub::nameOwners() {
  HubState& state = *state_;
  std::string owner;
  std::set<std::string> known;
  bool migrated = true;
  {
    const std::lock_guard lock(shared->mutex);
    const pv::RideLibrary& library = shared->library;
    owner = library.account;
    migrated = library.migrated;
    for (const auto& [id, row] : library.rowsById) known.insert(id);
    for (const auto& [id, digest] : library.sent) known.insert(id);
  }
  if (owner.empty()) return;
  state.importer.markTaken(known, owner);
  if (pv::RideStore* rides = state.host.rideStore) {
    for (const pv::Json& ride : rides->list())
      if (pv::accountHasRide(ride) && pv::rideOwner(ride).empty())
        (void)rides->markTaken(pv::jsonStringOr(ride["id"], ""), owner);  // else the next start does it
  }
  if (!state.host.trainingLog) return;
  state.host.trainingLog->nameOwner(owner);
  if (migrated) return;
  {
    const std::lock_guard lock(shared->mutex);
    for (const std::string& id : pv::hiddenRideIds(state.host.trainingLog->hiddenIds()))
      shared->library.markDeletedHere(id);
    shared->library.migrated = true;
  }
  saveRideLibrary(*shared);
  state.host.trainingLog->forgetHidden();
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
