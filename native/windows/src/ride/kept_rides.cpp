#include "ride/kept_rides.h"

#include <algorithm>
#include <string_view>
#include <utility>

#include "pv/rides/fit.h"
#include "pv/rides/store.h"

namespace pvw {
namespace {

constexpr std::string_view ending = ".riding";

// One line of JSON, and behind it the FIT file as it is.
pv::Bytes bytesOf(const KeptRide& ride) {
  pv::Json head = pv::Json::object().set("record", ride.record);
  if (const auto& place = ride.place)
    head.set(
        "place",
        pv::Json::object().set("road", place->roadId).set("atM", place->atM).set("lengthM", place->lengthM));
  const std::string line = head.dump() + "\n";
  pv::Bytes bytes(line.begin(), line.end());
  bytes.insert(bytes.end(), ride.fit.begin(), ride.fit.end());
  return bytes;
}

std::optional<KeptRide> rideFrom(const pv::Bytes& bytes) {
  const auto lineEnd = std::ranges::find(bytes, '\n');
  if (lineEnd == bytes.end()) return std::nullopt;
  const pv::Json head = pv::Json::parse(bytes.data(), static_cast<std::size_t>(lineEnd - bytes.begin()));
  KeptRide ride = {.record = head["record"], .fit = {lineEnd + 1, bytes.end()}, .place = {}};
  std::string error;
  if (ride.record.type() != pv::Json::Object || !pv::decodeFitActivity(ride.fit, error)) return std::nullopt;
  const pv::Json place = head["place"];
  const auto atM = place["atM"].asNumber(), lengthM = place["lengthM"].asNumber();
  if (atM && lengthM) ride.place = {pv::jsonStringOr(place["road"], ""), *atM, *lengthM};
  return ride;
}

}  // namespace

KeptRides::KeptRides(std::string folder) : folder_(std::move(folder)) {}

std::string KeptRides::pathOf(const std::string& id) const {
  return pv::joinPath(folder_, id + std::string(ending));
}

void KeptRides::keep(const std::string& id, std::function<KeptRide()> make) {
  {
    const std::lock_guard lock(lock_);
    Ride& ride = rides_[id];
    if (ride.over) return;
    // On a slow disk the newest takes the place of those that wait.
    if (std::exchange(ride.next, std::move(make))) return;
  }
  writer_.post([this, id] { writeNext(id); });
}

void KeptRides::writeNext(const std::string& id) {
  std::function<KeptRide()> make;
  {
    const std::lock_guard lock(lock_);
    make = std::exchange(rides_[id].next, nullptr);
  }
  if (!make) return;
  pv::LockedFile written = pv::LockedFile::write(pathOf(id), bytesOf(make()));
  if (!written) return;  // the file before it is still there
  const std::lock_guard lock(lock_);
  rides_[id].file = std::move(written);
}

void KeptRides::over(const std::string& id) {
  {
    const std::lock_guard lock(lock_);
    const auto ride = rides_.find(id);
    if (ride == rides_.end() || std::exchange(ride->second.over, true)) return;
    ride->second.next = nullptr;
  }
  writer_.post([this, id] { remove(id); });
}

void KeptRides::remove(const std::string& id) {
  // On failure the next start finds the ride in the store, or once more.
  if (pv::removeFile(pathOf(id))) (void)pv::flushFolder(folder_);
  const std::lock_guard lock(lock_);
  rides_[id].file = {};
}

std::optional<KeptRide> KeptRides::read(const std::string& id) const {
  pv::Bytes bytes;
  if (!pv::readFile(pathOf(id), bytes)) return std::nullopt;  // perhaps the next start can
  std::optional<KeptRide> ride = rideFrom(bytes);
  if (ride && ride->record["id"].asString() == id) return ride;
  pv::moveAside(pathOf(id));
  return std::nullopt;
}

std::vector<KeptRide> KeptRides::leftBehind() {
  std::vector<KeptRide> left;
  for (const pv::FolderEntry& entry : pv::listFolder(folder_)) {
    if (entry.folder || !entry.name.ends_with(ending)) continue;
    const std::string id = entry.name.substr(0, entry.name.size() - ending.size());
    pv::LockedFile file = pv::LockedFile::take(pathOf(id));
    if (!file || !pv::isValidRideId(id)) continue;
    std::optional<KeptRide> ride = read(id);
    if (!ride) continue;
    left.push_back(std::move(*ride));
    const std::lock_guard lock(lock_);
    rides_[id].file = std::move(file);
  }
  return left;
}

}  // namespace pvw
