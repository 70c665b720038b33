#pragma once
#include <cstddef>
#include <map>
#include <set>
#include <string>
#include <vector>

#include "pv/base/json.h"

namespace pv {

// This PC's copy of the rides in the rider's account, and what the exchange with it has to remember. The program
// keeps it in training-sync.json, and holds a mutex for every use of it.
struct RideLibrary {
  std::string account;  // whose rides these are; empty: nobody's
  double cursor = -1;   // how far the account's list of changes was read; -1: not at all
  bool whole = false;   // to its end, and nothing was sent since: what is not in the rows is not in the account
  std::map<std::string, Json> rowsById;
  std::set<std::string> tombstones;  // deleted here or on another device
  std::set<std::string> deletes;     // deleted here, and the account doesn't know yet
  std::map<std::string, std::set<std::string>> otherDeletes;  // the same for other accounts, by their ids
  std::map<std::string, std::string> sent;   // rideDocumentHash of what the account last took
  std::map<std::string, std::string> files;  // what it still asks for: "stream" or "fit"
  bool migrated = false;                     // rides hidden in the training log have become deletions

  static RideLibrary read(const Json& document);  // what breaks its rule counts as not there
  Json document() const;
  // Forgets everything about another one but the deletions that it has still to hear of.
  void bindAccount(const std::string& id);

  // One page of changes. Answers the rides that the account says are deleted.
  std::vector<std::string> applyPage(const std::vector<Json>& items, double pageCursor);
  std::vector<Json> rows() const;  // newest first

  void markDeletedHere(const std::string& id) { markDeletedFor(account, id); }
  // May be another account's ride, or nobody's: then no account hears of it, and it only stays away.
  void markDeletedFor(const std::string& owner, const std::string& id);
  void markDeletedOnAccount(const std::string& id);
  void deletesAcknowledged(const std::vector<std::string>& ids);
  void markSent(const std::string& id, const std::string& digest, const std::string& need);
  void clearNeed(const std::string& id) { files.erase(id); }

 private:
  void forget(const std::string& id);
};

// An import's id is made of its ride, so a removed one would come back as what was deleted: it takes the next
// id, with "-2" and so on. By the deletions alone, since two PCs that import one file must agree on it.
std::string freeRideId(const std::string& id, const std::set<std::string>& deleted);
int importNumber(const std::string& id);  // 1 without a number behind it

// Next year's archive has this year's rides again: what was removed from among them stays away. When hardly an import
// is left, the rider begins anew. What has come back since doesn't count: he may do so in several goes.
// number: of the removed ones' ids; there: the numbers of the imports that he has.
bool staysRemoved(std::ptrdiff_t rides, int number, const std::vector<int>& there);

}  // namespace pv
