#pragma once
#include <functional>
#include <mutex>
#include <optional>
#include <set>
#include <stop_token>
#include <string>
#include <vector>

#include "pv/base/file.h"
#include "toolbox/social_client.h"

namespace pv {
class RideStore;
}

namespace pvw {

class AccountClient;
class Turn;

struct TrainingLogState {
  bool known = false;  // the service has told
  bool connected = false;
  double connectedAt = 0, lastUploadAt = 0;  // milliseconds since 1970
  std::string lastStatus, lastError;         // of the last upload
  bool busy = false;                         // connecting or disconnecting
  std::string message;                       // what came of that
  bool messageIsError = false;
  bool importing = false;
  std::string importMessage;
  int importedCount = 0;
};

// The rider's log at an outside training service: rides go there, and those from there are shown here. The
// communities service keeps the rider's key and passes everything on. Requests block: for workers; all else
// may be called from any thread.
class TrainingLogLink {
 public:
  struct Place {
    std::string server;  // of the communities
    std::string folder;  // for what was fetched; "": nothing is kept
    std::stop_token stop = {};
  };
  // onRides: the rides from there have changed.
  void open(const Place& place, AccountClient* account, pv::RideStore* rides, std::function<void()> onRides);

  TrainingLogState state() const;
  std::string statusLine() const;  // "" when not connected
  void setBusy();
  void forget();                    // nobody is signed in any more
  void showSample(bool connected);  // for pictures

  void connect(std::string key);  // wiped afterwards
  void disconnect();
  int uploadPending(Turn& turn);  // the signed-in rider's own; answers how many went out

  void importActivities(bool all);
  void refreshIfStale();
  std::vector<pv::Json> importedRides(const std::string& rider = {}) const;  // newest first; "": of all
  void clearImported(const std::string& owner = {});

  // What earlier versions left in the folder: rides without an owner, and a list of hidden ones.
  void nameOwner(const std::string& owner);
  std::optional<std::vector<std::string>> hiddenIds() const;  // none: they can't be read at the moment
  void forgetHidden();                                        // they have become deletions
  std::optional<pv::Bytes> fetchFit(const std::string& activityId);

 private:
  static constexpr const char* integration = "/integrations/intervals";
  static constexpr const char *importedFile = "intervals-rides.json", *hiddenFile = "intervals-hidden.json";

  bool mayAsk() const;
  SocialResult ask(const std::string& method, const std::string& path, const pv::Json& body = {});
  void apply(const pv::Json& answer);
  void refreshState();
  TrainingLogState knownState();
  void finish(const SocialResult& result, const char* success);
  void loadFiles();
  std::vector<pv::Json> ridesToSend(const std::string& owner, double connectedAt) const;
  void saveImported() const;  // with the mutex held
  std::string rider() const;  // who is signed in
  std::string file(const char* name) const { return pv::joinPath(place_.folder, name); }

  Place place_;
  AccountClient* account_ = nullptr;
  pv::RideStore* rides_ = nullptr;
  std::function<void()> onRides_;

  mutable std::mutex mutex_;  // never held during a request or a call of onRides_
  TrainingLogState state_;
  std::vector<pv::Json> imported_;
  double importedAt_ = 0;  // 0: never
  bool hiddenKnown_ = true;
  std::set<std::string> hiddenActivities_, hiddenRides_;
  // Rides by their ids; only connect and uploadPending look at them.
  std::set<std::string> refusedRides_;  // left alone until the next key or start
  std::string failedRide_;              // the last one; the next turn begins behind it
};

}  // namespace pvw
