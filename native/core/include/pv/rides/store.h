#pragma once
#include <cstdint>
#include <map>
#include <mutex>
#include <optional>
#include <string>
#include <vector>

#include "pv/base/file.h"
#include "pv/base/json.h"

namespace pv {

// Letters, digits, "-" and "_", at most 64 of them: what may name a file. Everything else is refused.
bool isValidRideId(const std::string& id);

// The rider's saved rides on this PC: for each a record, id.json, and its activity file, id.fit. The only
// code that touches the folder. From any thread. Records are handed out shared: change a copy, through
// update.
class RideStore {
 public:
  explicit RideStore(const std::string& folder);  // makes nothing

  std::vector<Json> list() const;  // newest first, without what does not parse
  // What the rider's account does not hold yet, oldest first. "": what no account holds.
  std::vector<Json> listUnsynced(const std::string& rider = {}) const;
  std::optional<Json> load(const std::string& id) const;
  std::optional<Bytes> loadFit(const std::string& id) const;

  // Without FIT bytes an older file stays. On failure error says what could not be written, and no record
  // without its file is left.
  [[nodiscard]] bool save(const Json& record, const Bytes& fit, std::string& error);

  // change(record) works on the record as it is on disk now: an upload that took minutes must not bring back
  // a ride that was deleted meanwhile. False when the ride is gone or can't be written.
  template <typename Change>
  [[nodiscard]] bool update(const std::string& id, Change change) {
    const std::lock_guard one(writing_);
    std::optional<Json> record = load(id);
    if (!record) return false;
    change(*record);
    std::string error;
    return writeRecord(id, *record, error);
  }
  [[nodiscard]] bool markTaken(const std::string& id, const std::string& owner);  // by the owner's account
  bool remove(const std::string& id);  // with its file; false when there was no record
  void removeAllOf(const std::string& owner);

  std::string jsonPath(const std::string& id) const { return joinPath(folder_, id + ".json"); }
  std::string fitPath(const std::string& id) const { return joinPath(folder_, id + ".fit"); }

 private:
  // What was read, for as long as the file stays as it was: a listing after a save parses one record.
  struct Known {
    std::int64_t bytes = 0, modifiedMs = 0;
    Json record;  // null when the file holds no ride
  };

  std::vector<Json> listLocked() const;
  void forget(const std::string& id);
  bool writeRecord(const std::string& id, const Json& record, std::string& error);

  const std::string folder_;
  std::mutex writing_;        // held for a whole change
  mutable std::mutex mutex_;  // guards known_; never held while the disk flushes: the main thread lists rides
  mutable std::map<std::string, Known> known_;
};

// A record as the account gets it: without what concerns this PC alone.
Json withoutLocalKeys(const Json& record);

}  // namespace pv
