#pragma once
#include <memory>

#include "history/history.h"
#include "history/training_log_link.h"
#include "kit/kit_shelf.h"
#include "pv/rides/store.h"
#include "ride/kept_rides.h"
#include "sensors/trainer_and_sensors.h"
#include "workouts/workouts.h"

namespace pvw {

struct App;
struct UiAction;

// What an interactive run has beside its picture: sensors, account, saved rides, training. Made empty with
// the program and started once; jobs of App::worker use it, so it outlives them.
struct Services {
  Services(Rider& rider, Ui& ui, const platform::DialogOwner& dialogs)
      : kits(rider), workouts(rider, ui, dialogs), history(rider) {}

  std::unique_ptr<pv::RideStore> rides;
  std::unique_ptr<KeptRides> keptRides;
  TrainerAndSensors sensors;
  TrainingLogLink trainingLog;
  KitShelf kits;
  Workouts workouts;
  History history;
};

void startServices(App& app);
// Once a frame: what the jobs and the sensors left.
void pumpServices(App& app, double now);

// Connects the outside training log with the rider's key for it, or disconnects it.
void changeTrainingLog(App& app, const UiAction& action);

}  // namespace pvw
