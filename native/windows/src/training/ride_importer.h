#pragma once
#include <atomic>
#include <cstdint>
#include <functional>
#include <mutex>
#include <optional>
#include <string>
#include <thread>
#include <vector>

#include "pv/rideimport/records.h"
#include "training/import_view.h"

namespace pvw {

struct ImportStatus {
  ImportState state = ImportState::Idle;
  pv::rideimport::Progress progress;
  pv::rideimport::ImportSummary result;  // of the last import, without its rides
  std::uint32_t rideCount = 0;
  std::uint64_t bytesOnDisk = 0;
};

enum class ImportStart { Started, NothingToDo, AlreadyRunning, Failed };

// The figures that a ride's metrics are measured against; 0: unknown.
struct ImportRider {
  double ftp = 0, maxHr = 0, restHr = 0;
};

// The rides from elsewhere: their list, their sample streams, and the thread that reads new ones. From any
// thread, but for open and start, which are the main thread's. The records are shared: never change one.
class RideImporter {
 public:
  RideImporter() = default;
  ~RideImporter();  // ends a running import at its next file, and keeps what it brought
  RideImporter(const RideImporter&) = delete;
  RideImporter& operator=(const RideImporter&) = delete;

  // onChange is called after every change of the list, on the thread that made it.
  void open(const std::string& folder, std::function<void()> onChange);

  // logged: the rides that the log has from other sources. They are not imported again.
  ImportStart start(const std::vector<std::string>& paths, const ImportRider& rider,
                    const std::vector<pv::Json>& logged);
  void cancel() { cancelRequested_ = true; }
  ImportStatus status() const;
  void dismiss();  // the result has been read

  std::vector<pv::Json> rides() const;  // newest first
  // The rides that came since the last call. One that was removed earlier has its old id again.
  std::vector<std::string> takeNewIds();
  bool remove(const std::string& id);   // false when there was none
  void removeAll();                     // the rides of a running import come when it ends
  std::optional<std::vector<pv::RideSample>> loadSamples(const std::string& id) const;

  std::string samplesPath(const std::string& id) const;  // the id must be valid

  enum class Sample { None, Running, Done };
  void showSample(Sample sample);  // for pictures

 private:
  std::string listPath() const;
  std::string importsFolder() const;
  void removeSamples(const std::string& id) const;
  std::uint64_t diskUsage() const;

  void work(const std::vector<std::string>& paths, const pv::rideimport::ImportOptions& options);
  void finish(pv::rideimport::ImportSummary result);
  [[nodiscard]] bool saveList() const;  // with the mutex held
  void tellChange();

  std::string root_;
  std::function<void()> onChange_;

  mutable std::mutex mutex_;  // for these three; never held during onChange
  std::vector<pv::Json> rides_;
  std::vector<std::string> newIds_;
  ImportStatus status_;

  std::atomic<bool> cancelRequested_ = false;
  std::thread worker_;
};

// "from a Strava export": of a record's "_imp".
std::string importSourceLabel(const std::string& source);

}  // namespace pvw
