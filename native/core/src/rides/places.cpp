#include "pv/rides/places.h"

#include "pv/rides/library.h"

namespace pv {

std::string rideId(const Json& record) {
  return jsonStringOr(record["id"], "");
}

std::string rideOwner(const Json& record) {
  return jsonStringOr(record["owner"], "");
}

bool accountHasRide(const Json& record) {
  return record["synced"].asBool().value_or(false);
}

bool isInAccount(const RideLibrary& library, const Json& record) {
  if (!accountHasRide(record)) return false;
  const bool listIsKnown = library.whole && rideOwner(record) == library.account;
  return !listIsKnown || library.rowsById.contains(rideId(record));
}

void markRideTaken(Json& record, const std::string& owner) {
  record.set("synced", true).set("owner", owner);
}

Json rideWith(const Json& record, const char* key, const Json& value) {
  Json copy = Json::object();
  for (const auto& [name, old] : record.members()) copy.set(name, old);
  return copy.set(key, value);
}

bool isRideFor(const std::string& rider, const Json& record) {
  const std::string owner = rideOwner(record);
  return rider.empty() || owner.empty() || owner == rider;
}

RidePlaces ridePlaces(const RideLibrary& library, const std::string& id, const Json& record) {
  using enum RidePlaces::Account;
  RidePlaces places = {.onThisPc = record.type() == Json::Object, .owner = rideOwner(record)};
  const bool known = library.rowsById.contains(id) || library.sent.contains(id);
  if (places.owner.empty() && known) places.owner = library.account;

  const bool others = !places.owner.empty() && places.owner != library.account;
  const auto deletions = library.otherDeletes.find(places.owner);
  if (others ? deletions != library.otherDeletes.end() && deletions->second.contains(id)
             : library.deletes.contains(id))
    places.account = deletionWaits;
  else if (!others && library.tombstones.contains(id))
    places.account = deleted;
  else if (places.onThisPc ? isInAccount(library, record) : known)
    places.account = has;
  else if (!places.owner.empty())
    places.account = waits;
  return places;
}

}  // namespace pv
