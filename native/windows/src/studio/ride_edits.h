#pragma once
#include <condition_variable>
#include <functional>
#include <mutex>
#include <optional>
#include <stop_token>
#include <string>

#include "pv/edits/place_objects.h"
#include "toolbox/jobs.h"
#include "toolbox/social_client.h"

namespace pvw {

class ClientLog;
class Rider;
class Store;
class Stores;
struct Options;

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

// What the service says about a world's edits. It is asked while the world is loaded; who builds the stage
// waits for it a little.
class EditsAnswer {
 public:
  void set(SocialResult result);                             // once, from any thread
  std::optional<SocialResult> within(double seconds) const;  // none when it hasn't come

 private:
  mutable std::mutex lock_;
  mutable std::condition_variable came_;
  std::optional<SocialResult> result_;
};

// Blocks. What comes is kept on this PC, also when nobody waits for it any more.
void askForEdits(const RideEditsInput& input, SocialClient& server, EditsAnswer& answer);

// asked: null for none.
pv::CreatorBatches applyWorldEdits(const pv::SceneData& stage, const RideEditsInput& input,
                                   const EditsAnswer* asked, Store& assets, RideEditsReport& report);

// Puts what riders built in a world on its built stage, on the thread that builds it; empty when nothing shall be
// placed.
using PlaceObjects = std::function<pv::CreatorBatches(const pv::SceneData& stage)>;

// The placed objects of the world that was loaded last, and the questions about the next ones.
class RideEdits {
 public:
  RideEdits(const Options& options, const Rider& rider, const Stores& stores, ClientLog& log)
      : options_(options), rider_(rider), stores_(stores), log_(log) {}
  ~RideEdits() { askToStop(); }

  // Asks the service at once. startM: where samples stand.
  PlaceObjects ask(const std::string& worldId, double startM);

  void set(pv::CreatorBatches batches);
  pv::CreatorBatches takeBatches();  // for the renderer, once
  pv::Json report() const;           // null before any world

  void askToStop();
  bool joinUntil(double nowSeconds) { return worker_.joinUntil(nowSeconds); }

 private:
  pv::CreatorBatches place(const pv::SceneData& stage, const RideEditsInput& input, const EditsAnswer* asked);

  const Options& options_;
  const Rider& rider_;
  const Stores& stores_;
  ClientLog& log_;

  mutable std::mutex lock_;
  pv::CreatorBatches batches_;
  pv::Json report_;
  std::stop_source stop_;
  JobQueue worker_{JobQueue::AtStop::drop};
};

}  // namespace pvw
