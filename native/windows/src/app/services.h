#pragma once
#include <memory>
#include <mutex>
#include <string>
#include <vector>

#include "backend/account.h"
#include "backend/training_log_link.h"
#include "pv/rides/store.h"
#include "ride/kept_rides.h"
#include "sensors/ant_sensors.h"
#include "sensors/sensors.h"
#include "training/training_hub.h"
#include "ui/account_view.h"
#include "ui/ride_hud.h"

namespace pvw {

struct App;
struct UiAction;
struct UiFrame;

// What the account's jobs leave for the main thread.
struct AccountState {
  std::mutex mutex;
  bool signedIn = false;
  bool busy = false;             // a sign-in is running
  bool signInSucceeded = false;  // and the main thread has not seen it yet
  std::string name, email, error;
  std::string notice;       // for the rider, once
  double systemMassKg = 0;  // rider and bicycle; 0 until the profile was read
};

// What an interactive run has beside its picture: sensors, account, saved rides, training. Made empty with
// the program and started once; jobs of App::worker use it, so it outlives them.
struct Services {
  std::unique_ptr<AccountClient> account;
  bool accountService = false;  // there is a server for it
  std::unique_ptr<pv::RideStore> rides;
  std::unique_ptr<KeptRides> keptRides;
  Sensors sensors;
  AntSensors antSensors;
  TrainingLogLink trainingLog;
  TrainingHub hub;

  AccountState accountState;
  AccountView accountView;  // the main thread's copy

  SensorsView sensorsView;
  std::vector<DeviceView> devices;  // the rows, in the order in which they were drawn
  double lastListRefresh = -1;      // seconds; -1: at the next frame
  double scanUntil = 0;
};

void startServices(App& app);
// Once a frame: what the jobs and the sensors left.
void pumpServices(App& app, double now);
void showServices(App& app, UiFrame& frame);

// Sends waiting rides and reads the profile, on the worker.
enum class Session { asItIs, renewed };
void syncAccount(App& app, Session session);
// With the text and text2 of the action: address and password.
void signInAccount(App& app, const UiAction& action);
void signOutAccount(App& app);

// Connects the outside training log with the rider's key for it, or disconnects it.
void changeTrainingLog(App& app, const UiAction& action);

// What the physics move: rider and bicycle, by the best source there is.
double systemMassKg(App& app);

}  // namespace pvw
