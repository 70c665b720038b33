#pragma once
#include <mutex>
#include <string>

#include "pv/edits/place_objects.h"

namespace pvw {

struct App;
class SocialClient;
class Store;

// What came of the objects that a world's builders placed, for one ride.
struct RideEditsReport {
  // "none", "sample", "server", "server-none": nothing was published, "not-editable", "cache": kept on this PC
  std::string source = "none";
  pv::edits::CreatorObjectsReport placed;
  std::int32_t cardPictures = 0;  // that are here
  std::string error;              // why there are none, or only those of an earlier ride
};

struct RideEditsInput {
  std::string worldId, session;
  std::string keptFolder;  // of the copies for rides without a network
  bool offline = false;
  pv::Json sample;  // in place of what was published
};
// Blocks on the network and the disk. server: null for none.
pv::CreatorBatches applyWorldEdits(const pv::SceneData& stage, const RideEditsInput& input, SocialClient* server,
                                   Store& assets, RideEditsReport& report);

// The placed objects of the world that was loaded last. Written by the thread that prepares a world.
class StudioEdits {
 public:
  void set(pv::CreatorBatches batches, pv::Json report);
  pv::CreatorBatches takeBatches();  // for the renderer, once
  pv::Json report() const;           // null before any world

 private:
  mutable std::mutex lock_;
  pv::CreatorBatches batches_;
  pv::Json report_;
};

// Reads and reports the edits of a built stage. By the thread that built it.
void placeStudioEdits(App& app, const pv::SceneData& stage);

}  // namespace pvw
