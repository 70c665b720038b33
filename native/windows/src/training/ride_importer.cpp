/*
 * Holds the imported rides as a list of records in one JSON file, with a sample stream for a ride
 * in a folder beside it. start hands the paths to a worker thread, which reports its progress into
 * status_ and ends in finish, where the new records join the list and are saved. Changes to the
 * list end in tellChange, which measures the disk and calls onChange. The mutex guards the list,
 * the new ids and the status; open must come before start, which does nothing without a folder.
 */
#include "training/ride_importer.h"

#include <algorithm>
#include <set>
#include <system_error>
#include <utility>

#include "app/rider_file.h"
#include "platform/clock.h"
#include "platform/folders.h"
#include "platform/system.h"
#include "pv/base/file.h"
#include "pv/base/number.h"
#include "pv/rideimport/import.h"
#include "pv/rideimport/sample_stream.h"
#include "pv/rides/store.h"

namespace pvw {
namespace {

std::string idOf(const pv::Json& record) {
  return pv::jsonStringOr(record["id"], "");
}

// In milliseconds. A record without a start counts as 0 and so sorts last.
double startOf(const pv::Json& record) {
  return record["started_at"].asNumber().value_or(0);
}

// Stable, so rides with the same start keep their order.
void sortNewestFirst(std::vector<pv::Json>& rides) {
  std::ranges::stable_sort(rides, std::greater(), startOf);
}

// A file that holds no list is moved aside, or the next import would replace it.
std::vector<pv::Json> readList(const std::string& path) {
  const RiderFile file = readRiderText(path);
  if (file.state != RiderFile::State::read) return {};
  const pv::Json list = pv::Json::parse(file.text);
  if (list.type() != pv::Json::Array) pv::moveAside(path);
  std::vector<pv::Json> rides;
  // Records without an id are dropped: removing, comparing and finding samples all go by it.
  for (const pv::Json& record : list.items())
    if (!idOf(record).empty()) rides.push_back(record);
  sortNewestFirst(rides);
  return rides;
}

// A record is added only if its id is not there yet. The one in the list stays, and of two added
// with one id the first is taken.
void addRides(std::vector<pv::Json>& rides, const std::vector<pv::Json>& added) {
  std::set<std::string> ids;
  for (const pv::Json& record : rides) ids.insert(idOf(record));
  for (const pv::Json& record : added)
    if (ids.insert(idOf(record)).second) rides.push_back(record);
  sortNewestFirst(rides);
}

void addKnownRides(std::vector<pv::rideimport::KnownRide>& known, const std::vector<pv::Json>& records) {
  for (const pv::Json& record : records)
    if (startOf(record) > 0)
      known.push_back({startOf(record) / 1000, record["duration_s"].asNumber().value_or(0)});
}

int localHour(double startS) {
  const auto time = platform::toLocalTime(pv::toInt64(startS) * 1000);
  // Noon when the local time cannot be told.
  return time ? time->hour : 12;
}

// A figure of 0 is unknown and leaves the default of ImportOptions in place.
pv::rideimport::ImportOptions makeImportOptions(const ImportRider& rider) {
  pv::rideimport::ImportOptions options;
  if (rider.ftp > 0) options.ftp = rider.ftp;
  if (rider.maxHr > 0) options.maxHr = rider.maxHr;
  if (rider.restHr > 0) options.restHr = rider.restHr;
  options.scratchFolder = platform::tempDir();
  options.now = platform::nowSeconds;
  options.random = platform::randomBytes;
  options.localHour = localHour;
  return options;
}

}  // namespace

// The worker uses this object, so it has to end first. Destroying a thread that can still be
// joined would also end the program.
RideImporter::~RideImporter() {
  cancel();
  if (worker_.joinable()) worker_.join();
}

void RideImporter::open(const std::string& folder, std::function<void()> onChange) {
  root_ = folder;
  onChange_ = std::move(onChange);
  // The files are read before the lock is taken, so nobody waits for the disk. root_ has to be set
  // by now, as listPath is built from it.
  std::vector<pv::Json> rides = readList(listPath());
  const std::uint64_t bytes = diskUsage();
  const std::lock_guard lock(mutex_);
  rides_ = std::move(rides);
  status_.rideCount = static_cast<std::uint32_t>(rides_.size());
  status_.bytesOnDisk = bytes;
}

ImportStart RideImporter::start(const std::vector<std::string>& paths, const ImportRider& rider,
                                const std::vector<pv::Json>& logged) {
  if (paths.empty() || root_.empty()) return ImportStart::NothingToDo;
  pv::rideimport::ImportOptions options = makeImportOptions(rider);
  options.ridesFolder = importsFolder();
  addKnownRides(options.knownRides, logged);
  {
    // Testing and setting the state under one lock lets only one start through. The rides known so
    // far are copied here too, as the worker gets its own options.
    const std::lock_guard lock(mutex_);
    if (status_.state == ImportState::Running) return ImportStart::AlreadyRunning;
    status_.state = ImportState::Running;
    status_.progress = {};
    status_.result = {};
    addKnownRides(options.knownRides, rides_);
  }
  // finish sets Done before tellChange measures the disk, so the old thread can still be busy
  // here. Assigning over it would end the program, and joining it with the mutex held would hang,
  // since tellChange needs that mutex.
  if (worker_.joinable()) worker_.join();  // it may still be measuring the disk
  // A cancel that was meant for the last import must not end this one.
  cancelRequested_ = false;
  try {
    // paths and options are copied, because the thread goes on after this call returns.
    worker_ = std::thread([this, paths, options] { work(paths, options); });
  } catch (const std::system_error&) {
    const std::lock_guard lock(mutex_);
    // Without this the state would stay Running and every later start would be refused.
    status_.state = ImportState::Idle;
    return ImportStart::Failed;
  }
  return ImportStart::Started;
}

void RideImporter::work(const std::vector<std::string>& paths, const pv::rideimport::ImportOptions& options) {
  const auto onProgress = [this](const pv::rideimport::Progress& progress) {
    const std::lock_guard lock(mutex_);
    status_.progress = progress;
  };
  finish(pv::rideimport::importFiles(paths, options, onProgress, [this] { return cancelRequested_.load(); }));
}

// Runs on the worker. The list is merged and saved before the state becomes Done, so whoever sees
// Done also finds the rides. A failed save is noted in the result, while the rides stay in memory.
void RideImporter::finish(pv::rideimport::ImportSummary result) {
  {
    const std::lock_guard lock(mutex_);
    if (!result.rides.empty()) {
      addRides(rides_, result.rides);
      for (const pv::Json& record : result.rides) newIds_.push_back(idOf(record));
      if (!saveList()) noteFailedFile(result, listPath(), "No room left on this device.");
    }
    // status() copies the whole result, so the records are not kept in it a second time.
    result.rides.clear();
    status_.result = std::move(result);
    status_.rideCount = static_cast<std::uint32_t>(rides_.size());
    status_.state = ImportState::Done;
  }
  tellChange();
}

// Call it without the mutex: it takes it itself, and onChange may call back into this object. The
// disk is measured outside the lock for the same reason as in open.
void RideImporter::tellChange() {
  const std::uint64_t bytes = diskUsage();
  {
    const std::lock_guard lock(mutex_);
    status_.rideCount = static_cast<std::uint32_t>(rides_.size());
    status_.bytesOnDisk = bytes;
  }
  if (onChange_) onChange_();
}

ImportStatus RideImporter::status() const {
  const std::lock_guard lock(mutex_);
  return status_;
}

void RideImporter::dismiss() {
  const std::lock_guard lock(mutex_);
  // A running import is left alone.
  if (status_.state != ImportState::Done) return;
  status_.state = ImportState::Idle;
  status_.result = {};
}

std::vector<pv::Json> RideImporter::rides() const {
  const std::lock_guard lock(mutex_);
  return rides_;
}

std::vector<std::string> RideImporter::takeNewIds() {
  const std::lock_guard lock(mutex_);
  // Emptied while it is read, so an id is handed out once for each time it came.
  return std::exchange(newIds_, {});
}

bool RideImporter::remove(const std::string& id) {
  bool removed = false, running = false;
  {
    const std::lock_guard lock(mutex_);
    removed = std::erase_if(rides_, [&](const pv::Json& record) { return idOf(record) == id; }) > 0;
    running = status_.state == ImportState::Running;
    if (removed) (void)saveList();  // when it fails the ride is back at the next start
  }
  // An id that is not in the list may belong to the running import, whose streams are on disk
  // before its records arrive. Its samples are then left; with no import running, a stray file
  // goes too.
  if (removed || !running) removeSamples(id);
  if (removed) tellChange();
  return removed;
}

void RideImporter::removeAll() {
  std::vector<pv::Json> removed;
  bool running = false;
  {
    const std::lock_guard lock(mutex_);
    removed.swap(rides_);
    (void)saveList();
    running = status_.state == ImportState::Running;
    // The shown result tells of rides that are gone now, so it is dismissed as well.
    if (status_.state == ImportState::Done) {
      status_.state = ImportState::Idle;
      status_.result = {};
    }
  }
  if (running) {  // it has put the streams of its own rides beside them
    for (const pv::Json& record : removed) removeSamples(idOf(record));
  } else {
    // With no import running the whole folder can go, including files that no record names.
    for (const pv::FolderEntry& entry : pv::listFolder(importsFolder()))
      (void)pv::removeFile(pv::joinPath(importsFolder(), entry.name));
    (void)pv::removeEmptyFolder(importsFolder());
  }
  tellChange();
}

std::optional<std::vector<pv::RideSample>> RideImporter::loadSamples(const std::string& id) const {
  pv::Bytes stream;
  // The id becomes part of a path, so it is checked before the file is opened.
  if (!pv::isValidRideId(id) || !pv::readFile(samplesPath(id), stream)) return std::nullopt;
  return pv::rideimport::decodeSampleStream(stream);
}

void RideImporter::removeSamples(const std::string& id) const {
  if (pv::isValidRideId(id)) (void)pv::removeFile(samplesPath(id));
}

bool RideImporter::saveList() const {
  pv::Json list = pv::Json::array();
  for (const pv::Json& record : rides_) list.push(record);
  return writeRiderFileAt(listPath(), list.dump());
}

std::uint64_t RideImporter::diskUsage() const {
  // A negative size counts as 0; in an otherwise empty folder, -1 would turn into a huge number in
  // the unsigned result.
  std::int64_t bytes = std::max<std::int64_t>(0, pv::fileSize(listPath()));
  for (const pv::FolderEntry& entry : pv::listFolder(importsFolder())) bytes += entry.bytes;
  return static_cast<std::uint64_t>(bytes);
}

std::string RideImporter::listPath() const {
  return pv::joinPath(root_, "imported-rides.json");
}
std::string RideImporter::importsFolder() const {
  return pv::joinPath(root_, "imports");
}
std::string RideImporter::samplesPath(const std::string& id) const {
  return pv::joinPath(importsFolder(), id + ".pvs");
}

// Replaces the status alone: the list, the files and the worker are not touched. Sample::None
// gives an empty status.
void RideImporter::showSample(Sample sample) {
  ImportStatus shown;
  if (sample == Sample::Running) {
    shown.state = ImportState::Running;
    shown.progress = {412, 1850, 351, "activities/11873422051.fit.gz"};
  }
  if (sample == Sample::Done) {
    shown.state = ImportState::Done;
    shown.rideCount = 1287;
    shown.bytesOnDisk = 29'870'000;
    shown.result.imported = 1287;
    shown.result.duplicates = 64;
    shown.result.files = 1850;
    shown.result.seconds = 131;
    shown.result.reasons = {{"Run: not cycling", 238},
                            {"Entered by hand on Strava, without a recording", 47},
                            {"Walk: not cycling", 12},
                            {"Shorter than a minute", 3}};
    shown.result.failureCount = 2;
    shown.result.failures = {{"11873400017.tcx.gz", "This is not a .tcx file this app can read."},
                             {"9988123.fit.gz", "This .gz file ends early."}};
  }
  const std::lock_guard lock(mutex_);
  status_ = std::move(shown);
}

// Any other source, an empty one too, counts as a file.
std::string importSourceLabel(const std::string& source) {
  if (source == "strava") return "from a Strava export";
  return source == "garmin" ? "from a Garmin export" : "from a file";
}

}  // namespace pvw
