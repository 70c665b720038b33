#include "pv/rides/store.h"

#include <algorithm>
#include <string_view>
#include <utility>

#include "pv/base/file_problem.h"
#include "pv/rides/places.h"

namespace pv {
namespace {

constexpr std::string_view recordEnding = ".json";

std::string withoutTrailingSlashes(std::string folder) {
  while (folder.size() > 1 && (folder.back() == '/' || folder.back() == '\\')) folder.pop_back();
  return folder;
}

Json shallowCopy(const Json& object) {
  Json copy = Json::object();
  for (const auto& [key, value] : object.members()) copy.set(key, value);
  return copy;
}

// None when the file can't be read; null when it holds no record.
std::optional<Json> readRecord(const std::string& path) {
  Bytes bytes;
  if (!readFile(path, bytes)) return std::nullopt;
  const Json record = Json::parse(bytes.data(), bytes.size());
  return record.type() == Json::Object ? record : Json();
}

// Newest first; rides that began together by their ids, so that the order never changes by itself.
void sortForList(std::vector<Json>& records) {
  struct Key {
    double startedAt;
    std::string id;
    Json record;
  };
  std::vector<Key> keys;
  keys.reserve(records.size());
  for (Json& record : records)
    keys.push_back(
        {record["started_at"].asNumber().value_or(0), *record["id"].asString(), std::move(record)});
  std::sort(keys.begin(), keys.end(), [](const Key& a, const Key& b) {
    return a.startedAt != b.startedAt ? a.startedAt > b.startedAt : a.id < b.id;
  });
  for (std::size_t i = 0; i < keys.size(); ++i) records[i] = std::move(keys[i].record);
}

}  // namespace

bool isValidRideId(const std::string& id) {
  const auto allowed = [](char c) {
    return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') || c == '-' || c == '_';
  };
  return !id.empty() && id.size() <= 64 && std::all_of(id.begin(), id.end(), allowed);
}

RideStore::RideStore(const std::string& folder) : folder_(withoutTrailingSlashes(folder)) {}

std::vector<Json> RideStore::listLocked() const {
  std::vector<Json> records;
  std::map<std::string, Known> known;
  for (const FolderEntry& entry : listFolder(folder_)) {
    if (entry.folder || !entry.name.ends_with(recordEnding)) continue;
    const std::string id = entry.name.substr(0, entry.name.size() - recordEnding.size());
    if (!isValidRideId(id)) continue;
    auto found = known_.extract(id);
    if (found.empty() || found.mapped().bytes != entry.bytes ||
        found.mapped().modifiedMs != entry.modifiedMs) {
      std::optional<Json> record = readRecord(jsonPath(id));
      if (!record) continue;  // the next listing may have more luck
      if ((*record)["id"].asString() != id) record = Json();
      known[id] = {entry.bytes, entry.modifiedMs, std::move(*record)};
    } else {
      known.insert(std::move(found));
    }
    if (const Json& record = known[id].record) records.push_back(record);
  }
  known_ = std::move(known);
  sortForList(records);
  return records;
}

std::vector<Json> RideStore::list() const {
  const std::lock_guard lock(mutex_);
  return listLocked();
}

std::vector<Json> RideStore::listUnsynced(const std::string& rider) const {
  std::vector<Json> records = list();
  std::reverse(records.begin(), records.end());
  std::erase_if(records,
                [&](const Json& record) { return accountHasRide(record) || !isRideFor(rider, record); });
  return records;
}

std::optional<Json> RideStore::load(const std::string& id) const {
  if (!isValidRideId(id)) return std::nullopt;
  std::optional<Json> record = readRecord(jsonPath(id));
  return record && *record ? record : std::nullopt;
}

std::optional<Bytes> RideStore::loadFit(const std::string& id) const {
  if (!isValidRideId(id)) return std::nullopt;
  Bytes bytes;
  return readFile(fitPath(id), bytes) ? std::optional(std::move(bytes)) : std::nullopt;
}

// A file may change twice within a tick of the disk's clock.
void RideStore::forget(const std::string& id) {
  const std::lock_guard lock(mutex_);
  known_.erase(id);
}

bool RideStore::writeRecord(const std::string& id, const Json& record, std::string& error) {
  const std::string path = jsonPath(id);
  const bool written = writeFileAtomically(path, record.dump(1));
  if (!written) error = writeProblem(path);
  forget(id);
  return written;
}

bool RideStore::save(const Json& record, const Bytes& fit, std::string& error) {
  const std::string id = record["id"].asString().value_or("");
  if (!isValidRideId(id)) {
    error = "the record has no valid id";
    return false;
  }
  const std::lock_guard one(writing_);
  if (!fit.empty() && !writeFileAtomically(fitPath(id), fit.data(), fit.size())) {
    error = writeProblem(fitPath(id));
    return false;
  }
  Json stored = shallowCopy(record);
  if (!stored["synced"].asBool()) stored.set("synced", false);
  return writeRecord(id, stored, error);
}

bool RideStore::markTaken(const std::string& id, const std::string& owner) {
  return update(id, [&owner](Json& record) { markRideTaken(record, owner); });
}

void RideStore::removeAllOf(const std::string& owner) {
  for (const Json& record : list())
    if (rideOwner(record) == owner) remove(rideId(record));
}

bool RideStore::remove(const std::string& id) {
  if (!isValidRideId(id)) return false;
  const std::lock_guard one(writing_);
  const bool removed = removeFile(jsonPath(id));
  (void)removeFile(fitPath(id));
  forget(id);
  return removed;
}

Json withoutLocalKeys(const Json& record) {
  Json copy = Json::object();
  for (const auto& [key, value] : record.members())
    if (key != "id" && key != "synced" && key != "owner") copy.set(key, value);
  return copy;
}

}  // namespace pv
