#include "history/ride_sync.h"

#include <algorithm>
#include <optional>
#include <span>
#include <utility>

#include "history/history_shared.h"
#include "history/ride_importer.h"
#include "history/training_log_link.h"
#include "platform/clock.h"
#include "platform/http_status.h"
#include "pv/base/text.h"
#include "pv/rides/account_form.h"
#include "pv/rides/places.h"
#include "pv/rides/store.h"
#include "rider/account.h"

namespace pvw {
namespace {

struct PendingUpload {
  std::string id, digest;
  pv::Json document;
};

std::string idOf(const pv::Json& ride) {
  return pv::jsonStringOr(ride["id"], "");
}

bool answerNeeds(const pv::Json& result, std::string_view file) {
  const std::vector<pv::Json>& needs = result["need"].items();
  return std::ranges::any_of(needs, [&](const pv::Json& need) { return need.asString() == file; });
}

// A server that is busy or broken may say something else later.
bool isRefusal(int status) {
  constexpr int tooSlow = 408, tooMany = 429, noRoom = 507;
  return status == noRoom || (status / 100 == 4 && status != tooSlow && status != tooMany);
}

// One run. Whatever ends it, the outcome reaches the history.
class RideSync {
 public:
  RideSync(const RideSyncJob& job, const AccountUser& user) : job_(job), user_(user), shared_(*job.shared) {}
  ~RideSync() { finish(); }

  void run() {
    read_ = pullChanges();
    if (!lost_) sendSavedRides();
    tellAboutSavedRides();
    if (!read_ || !goesOn() || !sendDeletions()) return;
    if (job_.trainingLog) job_.trainingLog->refreshIfStale();
    sendOtherRides();
    if (goesOn()) sendStreams();
    if (!goesOn()) return;
    if (sent_) pullChanges();
    settleTraining();
    if (job_.trainingLog) job_.trainingLog->uploadPending();
  }

 private:
  using Lock = std::lock_guard<std::mutex>;

  // False when the rest is for the next exchange: without an answer, or after a while, as others wait behind
  // this one.
  bool goesOn() {
    yields_ = yields_ || platform::nowSeconds() - startedAt_ > job_.seconds;
    return !lost_ && !yields_;
  }

  std::string reasonOf(const AccountError& error) {
    lost_ |= error.status == 0 || platform::saysLater(error.status);
    return error.message.empty() ? "no answer" : error.message;
  }

  // --- what the account tells ---

  bool pullChanges() {
    constexpr int mostPages = 400;  // the next run reads on
    for (int number = 0; number < mostPages; ++number) {
      double cursor = 0;
      {
        const Lock lock(shared_.mutex);
        cursor = shared_.library.cursor;
      }
      AccountError error;
      const std::optional<ActivitySyncPage> page = job_.account->syncActivities(cursor, error);
      if (!page) {
        const std::string reason = reasonOf(error);
        if (error.status == 401) job_.account->getSession();  // so that the rider hears of its end
        message_ = "Your rides could not be synced: " +
                   (error.status ? reason : "no connection. They are sent when you are online.");
        return false;
      }
      batch_ = static_cast<std::size_t>(page->batch);
      for (const std::string& id : applyPage(*page)) removeHere(id);
      if (!page->more || !goesOn()) break;
    }
    return true;
  }

  // Answers the rides that another device has deleted. What was deleted here comes back as well: then the
  // rider has already said whether this PC keeps its copy.
  std::vector<std::string> applyPage(const ActivitySyncPage& page) {
    const Lock lock(shared_.mutex);
    const std::set<std::string> deletedBefore = shared_.library.tombstones;
    std::vector<std::string> removed = shared_.library.applyPage(page.activities, page.cursor);
    shared_.forgetIds.insert(shared_.forgetIds.end(), removed.begin(), removed.end());
    std::erase_if(removed, [&](const std::string& id) { return deletedBefore.contains(id); });
    return removed;
  }

  // An import that the account hasn't taken is a new ride, whatever was deleted under its id.
  void removeHere(const std::string& id) {
    const std::optional<pv::Json> saved = job_.rides ? job_.rides->load(id) : std::nullopt;
    if (saved && pv::isRideFor(user_.id, *saved)) job_.rides->remove(id);
    const std::vector<pv::Json> imports = job_.imports->rides(user_.id);
    const auto import = std::ranges::find(imports, id, idOf);
    if (import != imports.end() && pv::accountHasRide(*import)) job_.imports->remove(id, user_.id);
  }

  // --- rides that were recorded on this PC ---

  void sendSavedRides() {
    if (!job_.rides) return;
    for (const pv::Json& ride : job_.rides->listUnsynced(user_.id)) {
      if (isLeftAlone(idOf(ride))) continue;
      if (savedSent_ > 0 && !goesOn()) return;
      AccountError error;
      if (job_.account->uploadRide(*job_.rides, ride, error)) {
        ++savedSent_;
        sent_ = true;
        continue;
      }
      const std::string reason = reasonOf(error);
      if (lost_) return;
      if (whyNot_.empty()) whyNot_ = reason;
      if (error.status == 401) return;  // the session has run out: it is no matter of this ride
      if (!isRefusal(error.status)) continue;
      const Lock lock(shared_.mutex);
      shared_.refusedRides[idOf(ride)] = reason;
    }
  }

  // Deleted; or refused, and the account isn't sent a file of many megabytes again and again.
  bool isLeftAlone(const std::string& id) {
    const Lock lock(shared_.mutex);
    return shared_.refusedRides.contains(id) || shared_.library.tombstones.contains(id);
  }

  void tellAboutSavedRides() {
    if (savedSent_ == 0 && !job_.afterSave) return;
    const std::string here = "Ride saved on this PC. ";
    const Lock lock(shared_.mutex);
    if (!whyNot_.empty())
      shared_.syncNotice = here + "Your account did not take it: " + whyNot_;
    else if (savedSent_ > 0 && lost_)
      shared_.syncNotice = "Some rides are saved on this PC and will sync when you are back online.";
    else if (savedSent_ > 0)
      shared_.syncNotice = savedSent_ == 1 ? "Ride saved to your account." : "Rides saved to your account.";
    else if (lost_)
      shared_.syncNotice = here + "It will sync when you are back online.";
  }

  // --- deletions ---

  // False when nothing more can be sent.
  bool sendDeletions() {
    std::vector<pv::Json> waiting;
    {
      const Lock lock(shared_.mutex);
      for (const std::string& id : shared_.library.deletes)
        waiting.push_back(pv::Json::object().set("id", id).set("deleted", true));
    }
    for (std::size_t first = 0; first < waiting.size(); first += batch_) {
      const std::vector<pv::Json> slice(waiting.begin() + first,
                                        waiting.begin() + std::min(first + batch_, waiting.size()));
      AccountError error;
      const auto results = job_.account->postActivityBatch(slice, device, error);
      if (!results) {
        message_ = "Deleted rides could not reach your account yet: " + reasonOf(error);
        return false;
      }
      std::vector<std::string> taken;
      for (const pv::Json& result : *results)
        if (result["status"].asString() != "error") taken.push_back(idOf(result));
      {
        const Lock lock(shared_.mutex);
        shared_.library.deletesAcknowledged(taken);
      }
      saveRideLibrary(shared_);
      sent_ = true;
    }
    return true;
  }

  // --- rides from elsewhere ---

  // The account's answer may be that a ride was removed under this id earlier: then it goes out under
  // another.
  void sendOtherRides() {
    constexpr int mostRounds = 5;
    renameRemovedImports();
    for (int round = 0; round < mostRounds; ++round) {
      sendRides(chooseUploads());
      if (!goesOn() || !renameRemovedImports()) return;
    }
  }

  bool renameRemovedImports() {
    bool renamed = false;
    for (const pv::Json& ride : job_.imports->rides(user_.id)) {
      const std::string id = idOf(ride);
      if (pv::accountHasRide(ride)) continue;
      std::string free;
      {
        const Lock lock(shared_.mutex);
        free = pv::freeRideId(id, shared_.library.tombstones);
      }
      if (free == id) continue;
      job_.imports->rename(id, free, user_.id);
      renamed = true;
    }
    return renamed;
  }

  std::vector<PendingUpload> chooseUploads() {
    std::vector<pv::Json> rides = job_.imports->rides(user_.id);
    if (job_.trainingLog)
      for (pv::Json& ride : job_.trainingLog->importedRides(user_.id)) rides.push_back(std::move(ride));

    std::vector<PendingUpload> uploads;
    const Lock lock(shared_.mutex);
    const pv::RideLibrary& library = shared_.library;
    for (const pv::Json& ride : rides) {
      const std::string id = idOf(ride);
      if (!pv::isValidRideId(id) || library.tombstones.contains(id)) continue;
      std::optional<pv::Json> document = pv::rideUploadDocument(ride);
      if (!document) continue;
      std::string digest = pv::rideDocumentHash(*document);
      const auto sent = library.sent.find(id);
      if (sent != library.sent.end() && sent->second == digest) continue;
      if (pv::rideSourceKind(ride) == pv::RideSource::import && pv::isFile(job_.imports->samplesPath(id)))
        document = pv::rideUploadDocument(ride, pv::RideStream::canBeSent);
      uploads.push_back({id, std::move(digest), std::move(*document)});
    }
    return uploads;
  }

  void sendRides(const std::vector<PendingUpload>& uploads) {
    for (std::size_t first = 0; first < uploads.size() && goesOn(); first += batch_) {
      const auto slice = std::span(uploads).subspan(first, std::min(batch_, uploads.size() - first));
      std::vector<pv::Json> documents;
      for (const PendingUpload& upload : slice) documents.push_back(upload.document);
      AccountError error;
      const auto results = job_.account->postActivityBatch(documents, device, error);
      if (!results) {
        message_ = "Your rides could not all reach your account yet: " + reasonOf(error);
        return;
      }
      sent_ = true;
      if (takeResults(slice, *results)) continue;
      message_ = "Your account’s training history is full: older rides were not sent.";
      return;
    }
  }

  // False when the account is full.
  bool takeResults(std::span<const PendingUpload> uploads, const std::vector<pv::Json>& results) {
    bool room = true;
    std::set<std::string> taken, deleted;
    {
      const Lock lock(shared_.mutex);
      for (const pv::Json& result : results) {
        const std::string id = idOf(result);
        const auto upload = std::ranges::find(uploads, id, &PendingUpload::id);
        if (upload == uploads.end()) continue;
        const std::string status = pv::jsonStringOr(result["status"], "");
        if (status == "created" || status == "updated" || status == "unchanged") {
          const char* need = answerNeeds(result, "stream") ? "stream"
                             : answerNeeds(result, "fit")  ? "fit"
                                                           : "";
          shared_.library.markSent(id, upload->digest, need);
          taken.insert(id);
        } else if (status == "deleted") {
          shared_.library.markDeletedOnAccount(id);
          deleted.insert(id);
        } else if (result["code"].asString() == "quota" ||
                   pv::jsonStringOr(result["error"], "").find("quota") != std::string::npos) {
          room = false;
        }
      }
    }
    job_.imports->markTaken(taken, user_.id);
    saveRideLibrary(shared_);
    for (const std::string& id : deleted) removeHere(id);
    return room;
  }

  void sendStreams() {
    std::map<std::string, std::string> wanted;
    {
      const Lock lock(shared_.mutex);
      wanted = shared_.library.files;
    }
    for (const auto& [id, kind] : wanted) {
      if (!goesOn()) return;
      pv::Bytes stream;
      const bool there = kind == "stream" && pv::isValidRideId(id) &&
                         pv::readFile(job_.imports->samplesPath(id), stream) && !stream.empty();
      AccountError error;
      if (there && !job_.account->putActivityStream(id, stream, error) && error.status != 404) {
        reasonOf(error);
        if (error.status == 507)
          message_ = "Your account’s storage is full: some rides’ charts stay on this PC only.";
        else if (message_.empty())
          message_ = "Some rides’ charts could not reach your account yet.";
        return;
      }
      sent_ |= there;
      const Lock lock(shared_.mutex);
      shared_.library.clearNeed(id);
    }
  }

  // The side that was changed last wins.
  void settleTraining() {
    const pv::Json profile = job_.account->getProfile();
    if (profile.type() != pv::Json::Object) return;
    const double accountsAt = profile["training"]["at"].asNumber().value_or(0);
    const double ownAt = job_.training["at"].asNumber().value_or(0);
    if (accountsAt > ownAt) {
      const Lock lock(shared_.mutex);
      shared_.pendingTraining = profile["training"];
    } else if (accountsAt < ownAt) {
      job_.account->saveProfile(pv::Json::object().set("training", job_.training), job_.stamp);
    }
  }

  void finish() {
    saveRideLibrary(shared_);
    const Lock lock(shared_.mutex);
    shared_.syncRunning = shared_.cloudRidesLoading = false;
    shared_.dirty = true;
    shared_.syncGoesOn = yields_ && !lost_;
    // When the account answers at first and then breaks off, the same file may do it every time.
    shared_.syncsLost = !lost_ ? 0 : read_ ? shared_.syncsLost + 1 : 1;
    if (shared_.userId != user_.id) return;  // the rider has signed out meanwhile
    shared_.cloudRidesKnown |= read_ && !shared_.syncGoesOn;
    shared_.syncMessage = message_;
    shared_.cloudRidesError = read_ ? "" : message_;
  }

  static constexpr const char* device = "windows";

  const RideSyncJob& job_;
  const AccountUser user_;
  HistoryShared& shared_;
  const double startedAt_ = platform::nowSeconds();
  std::string message_;
  std::string whyNot_;  // the first saved ride that the account didn't take
  int savedSent_ = 0;
  bool read_ = false;    // the account's changes
  bool sent_ = false;    // so that there are new ones
  bool lost_ = false;    // a request had no answer
  bool yields_ = false;  // there was no time for the rest
  std::size_t batch_ = 40;
};

}  // namespace

void runRideSync(const RideSyncJob& job) {
  const std::optional<AccountUser> user = job.account->currentUser();
  {
    const std::lock_guard lock(job.shared->mutex);
    if (!user || user->id != job.shared->userId) {  // the next exchange is for whoever is there now
      job.shared->syncRunning = job.shared->cloudRidesLoading = false;
      job.shared->dirty = true;
      return;
    }
    job.shared->library.bindAccount(user->id);
  }
  RideSync(job, *user).run();
}

void saveRideLibrary(HistoryShared& shared) {
  const std::lock_guard order(shared.libraryFile);  // or an older copy could be written last
  pv::RideLibrary copy;
  {
    const std::lock_guard lock(shared.mutex);
    copy = shared.library;
  }
  (void)copy.save();  // when it fails, the next change writes it
}

}  // namespace pvw
