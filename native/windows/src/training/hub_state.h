#pragma once
#include <string>

#include "training/hub_host.h"

namespace pvw {

// What the hub's own files keep between frames and no screen reads. Main thread.
struct HubState {
  HubHost host;
  std::string folder;
  bool attached = false;
  bool signedInLast = false;
  double nextTrainingLogRefresh = 0;  // seconds
};

}  // namespace pvw
