/*
 * Keeps an account's rides on this device, together with what has been deleted and what has been
 * sent. Pages from the account arrive through applyPage, deletions made here through
 * markDeletedFor; the latter wait in deletes until deletesAcknowledged takes them out, and
 * meanwhile keep the account's copy from coming back. bindAccount changes the account without
 * losing deletions that still wait for another one. read and document carry the whole state from
 * and to JSON. The functions at the end deal with the numbered ids of imported rides.
 */
#include "pv/rides/library.h"

#include <algorithm>
#include <cmath>

#include "pv/base/number.h"
#include "pv/base/text.h"
#include "pv/rides/account_form.h"
#include "pv/rides/merge.h"
#include "pv/rides/places.h"
#include "pv/rides/store.h"

namespace pv {
namespace {

Json textList(const std::set<std::string>& texts) {
  Json out = Json::array();
  for (const std::string& text : texts) out.push(text);
  return out;
}
std::set<std::string> readTexts(const Json& list) {
  std::set<std::string> out;
  for (const Json& item : list.items()) out.insert(jsonStringOr(item, ""));
  return out;
}

Json textMap(const std::map<std::string, std::string>& texts) {
  Json out = Json::object();
  for (const auto& [key, text] : texts) out.set(key, text);
  return out;
}
std::map<std::string, std::string> readTextMap(const Json& object) {
  std::map<std::string, std::string> out;
  for (const auto& [key, value] : object.members()) out[key] = jsonStringOr(value, "");
  return out;
}

}  // namespace

RideLibrary RideLibrary::read(const Json& document) {
  RideLibrary library;
  library.account = jsonStringOr(document["account"], "");
  // A missing cursor becomes -1, so that even a page with cursor 0 moves it forward.
  const double cursor = document["cursor"].asNumber().value_or(-1);
  if (std::isfinite(cursor)) library.cursor = cursor;
  library.whole = document["whole"].asBool().value_or(false);
  for (const auto& [id, row] : document["rows"].members()) library.rowsById[id] = row;
  library.tombstones = readTexts(document["tombstones"]);
  library.deletes = readTexts(document["deletes"]);
  library.sent = readTextMap(document["sent"]);
  library.files = readTextMap(document["files"]);
  for (const auto& [owner, ids] : document["otherDeletes"].members())
    library.otherDeletes[owner] = readTexts(ids);
  library.migrated = document["migrated"].asBool().value_or(false);
  return library;
}

// The counterpart of read: a field added to one needs adding to the other, or it is gone after the
// next load. otherDeletes is written only when there are some.
Json RideLibrary::document() const {
  Json rows = Json::object();
  for (const auto& [id, row] : rowsById) rows.set(id, row);
  Json out = Json::object();
  out.set("v", 1).set("account", account).set("cursor", cursor).set("whole", whole).set("rows", rows);
  out.set("tombstones", textList(tombstones)).set("deletes", textList(deletes));
  out.set("sent", textMap(sent)).set("files", textMap(files)).set("migrated", migrated);
  Json others = Json::object();
  for (const auto& [owner, ids] : otherDeletes) others.set(owner, textList(ids));
  if (!otherDeletes.empty()) out.set("otherDeletes", others);
  return out;
}

void RideLibrary::bindAccount(const std::string& id) {
  if (account == id) return;
  // Starting afresh drops rows, cursor, sent and files, which belong to the old account alone.
  RideLibrary next;
  next.account = id;
  next.otherDeletes = std::move(otherDeletes);
  // Tombstones set while no account was bound go along to the first one; those of a real account
  // stay behind with it.
  if (account.empty()) next.tombstones = std::move(tombstones);
  if (!account.empty() && !deletes.empty()) next.otherDeletes[account] = std::move(deletes);
  // Must come after the old account's deletes are parked. Going from A to B with r1 waiting stores
  // r1 under A; on the way back extract takes it out again, so that it isn't kept in two places.
  if (const auto waiting = next.otherDeletes.extract(id)) {
    for (const std::string& ride : waiting.mapped()) next.markDeletedHere(ride);
  }
  *this = std::move(next);
}

void RideLibrary::forget(const std::string& id) {
  rowsById.erase(id);
  sent.erase(id);
  files.erase(id);
}

std::vector<std::string> RideLibrary::applyPage(const std::vector<Json>& items, double pageCursor) {
  std::vector<std::string> deleted;
  for (const Json& item : items) {
    const std::string id = rideId(item);
    if (id.empty()) continue;
    // Comes first, so a deletion on the account holds even for a ride whose own delete is still
    // waiting here.
    if (item["deleted"].asBool().value_or(false)) {
      markDeletedOnAccount(id);
      deleted.push_back(id);
    } else if (deletes.contains(id)) {
      continue;  // another device has changed it, and doesn't know yet either
    } else if (const std::optional<Json> row = rideFromAccount(item)) {
      // A ride that the account has again loses its tombstone. An item that rideFromAccount can't
      // turn into a row changes nothing.
      rowsById[id] = *row;
      tombstones.erase(id);
    }
  }
  // A page that arrives late can't move the cursor back.
  if (pageCursor > cursor) cursor = pageCursor;
  return deleted;
}

std::vector<Json> RideLibrary::rows() const {
  std::vector<Json> out;
  out.reserve(rowsById.size());
  for (const auto& [id, row] : rowsById) out.push_back(row);
  // Stable, so rides that compare equal keep the order they have in rowsById.
  std::ranges::stable_sort(out, rideNewerFirst);
  return out;
}

void RideLibrary::markDeletedFor(const std::string& owner, const std::string& id) {
  if (!isValidRideId(id)) return;
  if (owner.empty()) {
    // A ride without an owner gets a tombstone only if no row of the account has the same id, for
    // that row would otherwise count as deleted too.
    if (!rowsById.contains(id)) tombstones.insert(id);
    return;
  }
  if (owner != account) {
    // Only noted here; bindAccount picks it up once that account is bound.
    otherDeletes[owner].insert(id);
    return;
  }
  markDeletedOnAccount(id);
  deletes.insert(id);
}

void RideLibrary::markDeletedOnAccount(const std::string& id) {
  forget(id);
  tombstones.insert(id);
}

void RideLibrary::deletesAcknowledged(const std::vector<std::string>& ids) {
  // The tombstones stay: the account knows of the deletion now, but the ride is still deleted.
  for (const std::string& id : ids) deletes.erase(id);
}

void RideLibrary::markSent(const std::string& id, const std::string& digest, const std::string& need) {
  sent[id] = digest;
  if (need.empty())
    files.erase(id);
  else
    files[id] = need;
}

std::string freeRideId(const std::string& id, const std::set<std::string>& deleted) {
  if (!deleted.contains(id)) return id;
  // "imp-START-LENGTH" may have a number behind it already.
  std::size_t end = 0;
  // Stops at the third dash, or at the end when there is none. For "imp-1700-3600-2" first becomes
  // "imp-1700-3600", which is tried itself before "-2", "-3" and so on; this avoids "-2-2".
  for (int dashes = 0; end < id.size() && (id[end] != '-' || ++dashes < 3); ++end) continue;
  const std::string first = id.starts_with("imp-") ? id.substr(0, end) : id;
  std::string free = first;
  for (int number = 2; deleted.contains(free); ++number) free = first + "-" + std::to_string(number);
  return free;
}

int importNumber(const std::string& id) {
  const std::vector<std::string> parts = splitText(id, '-');
  // "imp-1700-3600-3" gives 3. Without a fourth part, or with one that is no number, it is 1,
  // matching freeRideId, which starts counting at 2.
  return parts.size() > 3 ? static_cast<int>(parseNumber(parts[3]).value_or(1)) : 1;
}

bool staysRemoved(std::ptrdiff_t rides, int number, const std::vector<int>& there) {
  // With number 3 and 1, 2 and 5 there, two are counted: true for up to two rides, false for
  // three.
  return rides <= std::ranges::count_if(there, [&](int other) { return other <= number; });
}

}  // namespace pv
