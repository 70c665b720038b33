/*
 * Builds the account, ride stores, sensors and logs once, connects them by pointer, and hands slow
 * account work to the worker. Its jobs talk to the server without a lock and then leave the
 * outcome in accountState under its mutex, where the main thread finds it. startServices depends
 * on its order: owners are made before anything receives pointers to them, and the stored session
 * is shown before a sync is posted.
 */
#include "app/services.h"

#include "app/app.h"
#include "app/hub_link.h"
#include "app/pace_link.h"
#include "home/home.h"
#include "platform/clock.h"
#include "platform/folders.h"
#include "platform/secret.h"
#include "pv/base/durable_file.h"
#include "pv/base/url.h"
#include "ride/company.h"
#include "ride/ride_frame.h"

namespace pvw {
namespace {

// Hands out raw pointers to what Services owns, so the ride store and the kept rides must exist
// before this call.
void connectRide(App& app) {
  Services& services = app.services;
  RideSession& ride = app.rideSession;
  ride.recording = true;
  ride.sensors = &services.sensors;
  ride.antSensors = &services.antSensors;
  ride.log = &app.log;
  ride.place = [&app] { return ridePlace(app); };
  ride.saver.store = services.rides.get();
  ride.saver.kept = services.keptRides.get();
  ride.saver.hub = &services.hub;
  ride.saver.log = &app.log;
}

// The stored session shows the rider as signed in before any answer of the server.
void takeStoredSession(Services& services) {
  const std::optional<AccountUser> user = services.account->currentUser();
  if (!user || !services.account->isSignedIn()) return;
  const std::lock_guard lock(services.accountState.mutex);
  services.accountState.signedIn = true;
  services.accountState.name = user->name.empty() ? user->email : user->name;
  services.accountState.email = user->email;
}

// With 2 sent and 1 waiting the rider reads that some rides will sync later; with 0 and 1, that
// the ride is on this PC. With 0 and 0 the text is empty, which leaves an earlier notice in place.
std::string noticeAfter(const AccountClient::Uploaded& rides) {
  if (rides.sent > 0 && rides.waiting > 0)
    return "Some rides are saved on this PC and will sync when you are back online.";
  if (rides.sent > 0) return rides.sent == 1 ? "Ride saved to your account." : "Rides saved to your account.";
  return rides.waiting > 0 ? "Ride saved on this PC. It will sync when you are back online." : "";
}

// Runs on the worker. The requests come first and the mutex is taken only to store the results, so
// the main thread never waits for the network here.
void runAccountSync(Services& services, Session session) {
  AccountClient& account = *services.account;
  if (session == Session::renewed) account.getSession();
  // Asked after the renewal, so that its outcome decides whether rides are sent.
  const std::optional<AccountUser> user = account.isSignedIn() ? account.currentUser() : std::nullopt;
  double massKg = 0;
  std::string notice;
  if (user) {
    constexpr double usualRiderKg = 75, bicycleKg = 9;
    // Without a profile massKg stays 0 and the mass from an earlier sync is kept. A profile
    // without a weight counts as 75 + 9 = 84 kg.
    if (const pv::Json profile = account.getProfile())
      massKg = profile["weight_kg"].asNumber().value_or(usualRiderKg) + bicycleKg;
    notice = noticeAfter(account.uploadPendingRides(*services.rides));
    services.trainingLog.refreshIfStale();
    services.trainingLog.uploadPending();
  }
  {
    const std::lock_guard lock(services.accountState.mutex);
    AccountState& state = services.accountState;
    state.signedIn = user.has_value();
    state.email = user ? user->email : "";
    state.name = !user ? "" : user->name.empty() ? user->email : user->name;
    if (massKg > 0) state.systemMassKg = massKg;
    if (!notice.empty()) state.notice = notice;
  }
  services.hub.markRidesForReload();
}

}  // namespace

void startServices(App& app) {
  Services& services = app.services;
  app.run.servicesStarted = true;
  services.account = makeHttpAccount({app.options.apiBase, platform::dataFolder(), app.options.offline});
  services.accountService = !pv::parseBaseUrl(app.options.apiBase).none();
  const std::string activities = pv::joinPath(platform::dataFolder(), "activities");
  for (const std::string& folder : {activities, platform::dataFolder()})
    pv::removeUnfinished(folder, platform::nowMs());
  services.rides = std::make_unique<pv::RideStore>(activities);
  services.keptRides = std::make_unique<KeptRides>(activities);
  connectRide(app);
  const std::vector<KeptRide> leftBehind = takeRidesLeftBehind(app);  // before the account is asked for news
  // The log borrows the account and the ride store, both made above. An empty base address stands
  // for offline.
  services.trainingLog.open({app.options.offline ? "" : app.options.socialBase, platform::dataFolder(),
                             app.stores.stop.get_token()},
                            services.account.get(), services.rides.get(),
                            [&hub = services.hub] { hub.markRidesForReload(); });
  takeStoredSession(services);
  // Offline, the stored session still shows the rider as signed in, but no sync is posted.
  if (!app.options.offline) syncAccount(app, Session::renewed);
  const std::string known = pv::joinPath(platform::dataRoot(), "PelvantirData");
  services.sensors.start(pv::joinPath(known, "sensors.json"));
  services.antSensors.start(pv::joinPath(known, "ant-sensors.json"));
  attachHub(app);
  attachPacePlan(app);
  startRooms(app);
  startLinks(app);
  app.live.load(platform::dataFolder(), app.options);
  app.live.onEvent = [&log = app.log](const std::string& what, const std::string& detail) {
    log.event("livestream", pv::Json::object().set("what", what).set("detail", detail));
  };
  tellAboutRidesLeftBehind(app, leftBehind);
}

void syncAccount(App& app, Session session) {
  app.worker.post([&services = app.services, session] { runAccountSync(services, session); });
}

void signInAccount(App& app, const UiAction& action) {
  Services& services = app.services;
  {
    const std::lock_guard lock(services.accountState.mutex);
    // Tests and sets the flag in one step under the lock, so a second click during a sign-in posts
    // no second job.
    if (std::exchange(services.accountState.busy, true)) return;
    services.accountState.error.clear();
  }
  // Mutable because wipe changes the job's own copy of the password.
  app.worker.post([&services, email = action.text, password = action.text2]() mutable {
    AccountError error;
    const bool signedIn = services.account->signIn(email, password, error);
    platform::wipe(password);
    if (signedIn) takeStoredSession(services);  // before the sheet closes: something may wait for it
    {
      // The end of the sign-in and its result are stored under one lock, so a reader never sees
      // one without the other.
      const std::lock_guard lock(services.accountState.mutex);
      services.accountState.busy = false;
      services.accountState.signInSucceeded = signedIn;
      if (!signedIn) services.accountState.error = error.message.empty() ? "Sign-in failed." : error.message;
    }
    // The session is fresh from the sign-in, so the sync skips its renewal.
    if (signedIn) runAccountSync(services, Session::asItIs);
  });
}

// Goes through the same queue as the syncs, so no sync is halfway through when the state is
// cleared and could set signedIn again afterwards.
void signOutAccount(App& app) {
  app.worker.post([&services = app.services] {
    services.account->signOut();
    services.trainingLog.clearImported();
    const std::lock_guard lock(services.accountState.mutex);
    services.accountState.signedIn = false;
    services.accountState.name.clear();
    services.accountState.email.clear();
  });
}

void changeTrainingLog(App& app, const UiAction& action) {
  TrainingLogLink& log = app.services.trainingLog;
  if (!app.run.servicesStarted || app.options.offline) return;
  // Set on the calling thread, before the job has its turn in the queue.
  log.setBusy();
  if (action.kind == Action::DisconnectTrainingLog) return app.worker.post([&log] { log.disconnect(); });
  app.worker.post([&log, key = action.text]() mutable { log.connect(std::move(key)); });
}

// The sources are tried in this order: a mass given as an option, the hub's account weight, the
// hub's own rider weight, the profile read by the sync, and last the option's default. The
// profile's sum already holds 9 kg for a bicycle, which is taken off before the hub's figure is
// added: 79 kg with an 11 kg bicycle gives 79 - 9 + 11 = 81 kg.
double systemMassKg(App& app) {
  constexpr double usualBicycleKg = 9;
  double accountKg = 0;
  {
    const std::lock_guard lock(app.services.accountState.mutex);
    accountKg = app.services.accountState.systemMassKg;
  }
  const TrainingHub& hub = app.services.hub;
  const double bicycleKg = hub.ready ? hub.settings.bikeKg : usualBicycleKg;
  if (app.options.massGiven) return app.options.massKg + bicycleKg;
  if (hub.ready && hub.account.accountWeightKg > 0) return hub.account.accountWeightKg + bicycleKg;
  if (hub.ready && hub.settings.riderKg > 0) return hub.settings.riderKg + bicycleKg;
  return (accountKg > usualBicycleKg ? accountKg - usualBicycleKg : app.options.massKg) + bicycleKg;
}

}  // namespace pvw
