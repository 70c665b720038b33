/*
 * Carries out one exchange with the account: it reads the account's changes, sends deletions,
 * rides and their streams, and settles whose training settings count. The library in HubShared
 * remembers how far the account has been read and what was sent, so a run that stops early is
 * taken up by the next. The shared mutex is held for short steps on that state and not while the
 * account is asked. The destructor of RideSync publishes the outcome, and with no user runRideSync
 * only clears the flags.
 */
#include "training/ride_sync.h"

#include <algorithm>
#include <optional>
#include <span>

#include "backend/account.h"
#include "pv/base/text.h"
#include "pv/rides/account_form.h"
#include "pv/rides/merge.h"
#include "pv/rides/store.h"
#include "training/hub_shared.h"
#include "training/ride_importer.h"

namespace pvw {
namespace {

// digest is taken before the document may be built anew with its stream mentioned, so it does not
// depend on whether a sample file is there.
struct PendingUpload {
  std::string id, digest;
  pv::Json document;
};

bool answerNeeds(const pv::Json& result, std::string_view file) {
  const std::vector<pv::Json>& needs = result["need"].items();
  return std::ranges::any_of(needs, [&](const pv::Json& need) { return need.asString() == file; });
}

std::string reasonOf(const AccountError& error) {
  return error.message.empty() ? "no answer" : error.message;
}

// One run. Whatever ends it, the outcome reaches the hub.
class RideSync {
 public:
  RideSync(const RideSyncJob& job, const AccountUser& user) : job_(job), user_(user), shared_(*job.shared) {}
  // Runs on every way out of run. Without it syncRunning would stay set and no further run could
  // start.
  ~RideSync() { finish(); }

  // The order matters. Changes are read first, so that rides deleted elsewhere are not uploaded
  // again, and streams come after the rides because the answers to those say which are needed. If
  // anything was sent, a second read fetches what that changed on the account.
  void run() {
    bindLibrary();
    read_ = pullChanges();
    if (!read_ || !sendDeletions()) return;
    sendRides(chooseUploads());
    sendStreams();
    if (sent_) pullChanges();
    settleTraining();
  }

 private:
  using Lock = std::lock_guard<std::mutex>;

  void bindLibrary() {
    // Fetched before the lock, so the log is not asked while the mutex is held.
    const std::vector<std::string> hidden =
        job_.hiddenRides ? pv::hiddenRideIds(job_.hiddenRides()) : std::vector<std::string>();
    const Lock lock(shared_.mutex);
    pv::RideLibrary& library = shared_.library;
    // Must come before the first read: the cursor and the marks of what was sent belong to one
    // account.
    if (library.account != user_.id) library.bindAccount(user_.id);
    // Rides hidden in the log are turned into deletions once; migrated keeps later runs from doing
    // it again.
    if (library.migrated || !job_.hiddenRides) return;
    for (const std::string& id : hidden) library.markDeletedHere(id);
    library.migrated = true;
  }

  bool pullChanges() {
    constexpr int mostPages = 400;  // the next run reads on
    for (int number = 0; number < mostPages; ++number) {
      double cursor = 0;
      {
        const Lock lock(shared_.mutex);
        // Read anew for each page, because applyPage has moved it on.
        cursor = shared_.library.cursor;
      }
      AccountError error;
      const std::optional<ActivitySyncPage> page = job_.account->syncActivities(cursor, error);
      if (!page) {
        message_ = "Your rides could not be synced: " +
                   (error.status ? error.message : "no connection. They are sent when you are online.");
        return false;
      }
      // The account sets how many records go into one post; the sending steps below keep to it.
      batch_ = static_cast<std::size_t>(page->batch);
      // The lock in applyPage is gone by now, which matters because the importer calls onChange
      // when it removes a ride.
      for (const std::string& id : applyPage(*page)) {
        if (job_.rides) job_.rides->remove(id);
        job_.imports->remove(id);
      }
      if (!page->more) return true;
    }
    return true;
  }

  // Answers the rides that another device has deleted. What was deleted here comes back as well: then the
  // rider has already said whether this PC keeps its copy.
  std::vector<std::string> applyPage(const ActivitySyncPage& page) {
    const Lock lock(shared_.mutex);
    // Copied before the page is applied, so that rides deleted here earlier can be told from those
    // it newly deletes.
    const std::set<std::string> deletedBefore = shared_.library.tombstones;
    std::vector<std::string> removed = shared_.library.applyPage(page.activities, page.cursor);
    // All of the ids go to the hub, also those that the next line takes out of the answer.
    shared_.forgetIds.insert(shared_.forgetIds.end(), removed.begin(), removed.end());
    std::erase_if(removed, [&](const std::string& id) { return deletedBefore.contains(id); });
    return removed;
  }

  // False when nothing more can be sent.
  bool sendDeletions() {
    std::vector<pv::Json> waiting;
    {
      // Copied out, so the mutex is free while the batches are posted.
      const Lock lock(shared_.mutex);
      for (const std::string& id : shared_.library.deletes)
        waiting.push_back(pv::Json::object().set("id", id).set("deleted", true));
    }
    // 95 deletions with a batch of 40 go out as 40, 40 and 15.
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
      // A deletion that was answered with an error is not acknowledged, so it waits for the next
      // run.
      for (const pv::Json& result : *results)
        if (result["status"].asString() != "error") taken.push_back(pv::jsonStringOr(result["id"], ""));
      {
        const Lock lock(shared_.mutex);
        shared_.library.deletesAcknowledged(taken);
      }
      // Saved after each batch, so that what the account has taken is not lost if a later batch
      // fails.
      saveRideLibrary(shared_);
      sent_ = true;
    }
    return true;
  }

  // Picks the rides of the log and the importer that the account lacks or has in an older form.
  // Those without a valid id, deleted ones and those whose document hash equals the one last sent
  // are passed over.
  std::vector<PendingUpload> chooseUploads() {
    std::vector<pv::Json> rides = job_.trainingLogRides ? job_.trainingLogRides() : std::vector<pv::Json>();
    for (pv::Json& ride : job_.imports->rides()) rides.push_back(std::move(ride));

    std::vector<PendingUpload> uploads;
    const Lock lock(shared_.mutex);
    const pv::RideLibrary& library = shared_.library;
    for (const pv::Json& ride : rides) {
      const std::string id = pv::jsonStringOr(ride["id"], "");
      if (!pv::isValidRideId(id) || library.tombstones.contains(id)) continue;
      std::optional<pv::Json> document = pv::rideUploadDocument(ride);
      if (!document) continue;
      std::string digest = pv::rideDocumentHash(*document);
      const auto sent = library.sent.find(id);
      if (sent != library.sent.end() && sent->second == digest) continue;
      // Only an imported ride whose sample file is on disk offers its stream.
      if (pv::rideSourceKind(ride) == pv::RideSource::import && pv::isFile(job_.imports->samplesPath(id)))
        document = pv::rideUploadDocument(ride, pv::RideStream::canBeSent);
      uploads.push_back({id, std::move(digest), std::move(*document)});
    }
    return uploads;
  }

  void sendRides(const std::vector<PendingUpload>& uploads) {
    for (std::size_t first = 0; first < uploads.size(); first += batch_) {
      const auto slice = std::span(uploads).subspan(first, std::min(batch_, uploads.size() - first));
      std::vector<pv::Json> documents;
      for (const PendingUpload& upload : slice) documents.push_back(upload.document);
      AccountError error;
      const auto results = job_.account->postActivityBatch(documents, device, error);
      if (!results) {
        // Batches that got through are marked as sent already, so the next run chooses only the
        // rest.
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
    std::vector<std::string> deleted;
    {
      const Lock lock(shared_.mutex);
      // All answers are gone through even after one reports a full account, since others in the
      // batch may have been taken. A ride with any other error stays unmarked and is chosen again.
      for (const pv::Json& result : results) {
        const std::string id = pv::jsonStringOr(result["id"], "");
        const auto upload = std::ranges::find(uploads, id, &PendingUpload::id);
        if (upload == uploads.end()) continue;
        const std::string status = pv::jsonStringOr(result["status"], "");
        if (status == "created" || status == "updated" || status == "unchanged") {
          // One need is kept for a ride, and the stream goes before the fit.
          const char* need = answerNeeds(result, "stream") ? "stream" : answerNeeds(result, "fit") ? "fit" : "";
          shared_.library.markSent(id, upload->digest, need);
        } else if (status == "deleted") {
          shared_.library.markDeletedOnAccount(id);
          deleted.push_back(id);
        } else if (result["code"].asString() == "quota" ||
                   pv::jsonStringOr(result["error"], "").find("quota") != std::string::npos) {
          room = false;
        }
      }
    }
    saveRideLibrary(shared_);
    // Collected above and removed here, after the lock, as in pullChanges.
    for (const std::string& id : deleted) job_.imports->remove(id);
    return room;
  }

  void sendStreams() {
    std::map<std::string, std::string> wanted;
    {
      const Lock lock(shared_.mutex);
      // A copy, because clearNeed changes the library's files during the loop.
      wanted = shared_.library.files;
    }
    for (const auto& [id, kind] : wanted) {
      pv::Bytes stream;
      // Only streams can be sent. For another kind, or when the file is missing or empty, the need
      // is just cleared below.
      const bool there = kind == "stream" && pv::isValidRideId(id) &&
                         pv::readFile(job_.imports->samplesPath(id), stream) && !stream.empty();
      AccountError error;
      // A 404 clears the need like a success. Any other failure ends the step and leaves this need
      // and those after it for the next run.
      if (there && !job_.account->putActivityStream(id, stream, error) && error.status != 404) {
        // A full storage replaces an earlier message; the general one does not.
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
    // A missing time counts as 0. If the account has 200 and this PC 100, the account's settings
    // are left for tickAccountSync; the other way round the own ones are sent, and equal times
    // change nothing.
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
    // Before the lock, since saveRideLibrary takes the same mutex and would hang.
    saveRideLibrary(shared_);
    const Lock lock(shared_.mutex);
    // Cleared even if the rider has signed out, or no further run could start.
    shared_.syncRunning = shared_.cloudRidesLoading = false;
    shared_.dirty = true;
    if (shared_.userId != user_.id) return;  // the rider has signed out meanwhile
    shared_.cloudRides = shared_.library.rows();
    // Once the rides have been read they stay known, even if a later run fails.
    shared_.cloudRidesKnown |= read_;
    shared_.syncMessage = message_;
    // Only a failed read is an error of the list; trouble with sending shows in syncMessage alone.
    shared_.cloudRidesError = read_ ? "" : message_;
  }

  static constexpr const char* device = "windows";

  const RideSyncJob& job_;
  const AccountUser user_;
  HubShared& shared_;
  std::string message_;
  bool read_ = false;  // the account's changes
  bool sent_ = false;  // so that there are new ones
  std::size_t batch_ = 40;
};

}  // namespace

// The temporary RideSync ends with its statement, so finish has run when this returns. Without a
// user there is none, and the flags that startRideSync set are cleared here.
void runRideSync(const RideSyncJob& job) {
  if (const std::optional<AccountUser> user = job.account->currentUser())
    return RideSync(job, *user).run();
  const std::lock_guard lock(job.shared->mutex);
  job.shared->syncRunning = job.shared->cloudRidesLoading = false;
  job.shared->dirty = true;
}

// Call it without shared.mutex. That one is held just for the copy, so the hub does not wait while
// the file is written.
void saveRideLibrary(HubShared& shared) {
  const std::lock_guard order(shared.libraryFile);  // or an older copy could be written last
  pv::RideLibrary copy;
  {
    const std::lock_guard lock(shared.mutex);
    copy = shared.library;
  }
  (void)copy.save();  // when it fails, the next change writes it
}

}  // namespace pvw
