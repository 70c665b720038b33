#pragma once
#include <optional>
#include <string>

#include "training/document_folder.h"
#include "training/hub_host.h"
#include "training/ride_importer.h"
#include "training/workout_lists.h"

namespace pvw {

// What the hub's own files keep between frames and no screen reads. Main thread.
struct HubState {
  HubHost host;
  std::string folder;
  bool attached = false;
  bool signedInLast = false;
  double nextTrainingLogRefresh = 0;  // seconds
  double lastSyncStart = 0;           // seconds
  std::string syncedRides;            // how many there were then; a change is a reason for the next

  WorkoutLists lists;
  RideImporter importer;
  DocumentFolder workoutFiles, planFiles;
  std::string sampleScreen;                // the screen that samples were installed for
  std::optional<pv::Workout> rideWorkout;  // a copy: the lists may change during the ride
};

}  // namespace pvw
