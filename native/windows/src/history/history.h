#pragma once
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "history/import_view.h"
#include "history/ride_rows.h"
#include "pv/base/file.h"
#include "pv/base/json.h"
#include "pv/rides/merge.h"
#include "rider/rider_settings.h"

namespace pv {
class RideStore;
}

namespace platform {
struct DialogOwner;
}

namespace pvw {

struct AnalysisOutcome;  // analysis.cpp
struct HistoryShared;    // history_shared.h: what jobs write
struct HistoryState;     // history_state.h: what only the history's own files read
struct LogReading;       // ride_list.h, like the next two
struct MadeRideList;
struct RideListSources;
struct TurnEnd;
class JobQueue;
class Rider;
class TrainingLogLink;
class Ui;
struct Click;
struct UiAction;

struct RideLog {
  std::vector<pv::Json> localRides;  // the records on this PC, newest first
  std::vector<RideRow> rideRows;
  std::string rideListStatus;
  bool cloudRidesLoading = false;
  bool cloudRidesMissing = false;  // the account has more than was read of it
  std::int32_t unsyncedCount = 0;
  std::vector<pv::Json> mergedRides;  // what the rows were made from, in their order
  pv::RideCopies copies;
  std::uint32_t mergedGeneration = 0;
  RideDetail detail;
  bool analysisBusy = false;

  std::vector<CalendarDay> calendarDays;    // oldest first
  std::vector<CalendarWeek> calendarWeeks;  // newest first
  std::int32_t todayIndex = 0;
  double calendarMaxHr = 0, calendarRestHr = 0;
  bool maxHrAutomatic = false;
  std::vector<pv::PowerCurvePoint> recentTrainingBests;
};

// The outside service that rides are sent to and read from.
struct TrainingLogView {
  bool shown = false;
  bool connected = false, busy = false;
  std::string line, message;
  bool messageIsError = false;
};

// What stands behind the training log: the rider's rides, their import, and their exchange with the account.
// Main thread only; screens read the structs, jobs write to shared. Each group of functions has a source file
// of its own.
class History {
 public:
  explicit History(Rider& rider);
  ~History();
  History(const History&) = delete;
  History& operator=(const History&) = delete;

  const std::shared_ptr<HistoryShared> shared;
  bool ready = false;       // opened: screens may use it
  bool sampleMode = false;  // shows samples for pictures and writes nothing

  const RiderSettings& settings;  // the rider's
  bool diagnosticsAvailable = false;
  RideLog log;
  ImportView importView;
  TrainingLogView trainingLogView;

  // --- the program's calls ---
  struct Setup {
    Ui& ui;
    const platform::DialogOwner& dialogs;
    JobQueue& worker;  // makes the requests, and reads the rides' files
    pv::RideStore& rides;
    TrainingLogLink& trainingLog;
    std::string folder;
    bool offline = false;      // no request is ever posted
    bool readsBehind = false;  // a thread reads the rides' files, while the pages are there already
    bool diagnosticsAvailable = false;
  };
  void open(const Setup& setup);  // once, at the start
  // Before the interface. Whether the network is there and no ride is disturbed: what isn't urgent waits for it.
  void frame(bool mayAskAgain);
  void forgetRider();  // somebody else has signed in, or nobody is any more
  std::vector<Click> clicks();

  void refreshAccount();
  double maxHrUsed() const;

  // --- rides ---
  // Completes a ride's record before it is saved, on any thread: whose it is, and the training metrics by the
  // rider's numbers of now. A FIT file that can't be read adds none.
  std::function<void(pv::Json& record, const pv::Bytes& fit)> rideSummary() const;
  void markRidesForReload();  // from any thread

  // --- the training log ---
  void openRideDetail(const std::string& rideId);
  void deleteRide(const std::string& rideId, RideDeletion how);
  void exportRideFit(const std::string& rideId);
  void showRideFile(const std::string& rideId);
  std::string fitnessLine() const;  // for the home page; empty without rides
  void installSamples(const std::string& screen);

  // --- the import of a ride history ---
  bool startRideImport(const std::vector<std::string>& paths);
  void askToStop();  // at the end of the program: what was read is kept
  bool joinUntil(double nowSeconds);
  void updateImportView();

  // --- the account's copy of the rides ---
  void startRideSync();
  void requestEarlySync();
  void sendSavedRide();  // the rider waits for news of it
  // owner: whose account has to hear of it; "": whoever is signed in.
  void markRidesDeleted(const std::vector<std::string>& rideIds, const std::string& owner = {});
  void forgetAccountRides(const std::string& owner);

 private:
  // To the screen that asked for what is being done.
  void done(const std::string& text = {}) const;
  void refuse(const std::string& reason) const;
  std::function<LogReading()> firstReading();
  void readLog();
  void takeLog(LogReading read);
  pv::Json ftpMark() const;
  RideListSources listSources();
  void renewList();
  void takeList(MadeRideList made);
  void tickAccountSync(bool mayAskAgain);
  void endRideSync(const std::optional<TurnEnd>& end);
  std::string ridesFromElsewhere() const;  // how many, as a text that changes with them
  void askAccountAgain();                  // also for the rides that it has refused
  void chooseImport();
  void dismissImport();
  void removeAllImported();

  // --- the training log ---
  void startAnalysis(bool mayAskAgain);
  void takeAnalysis(const std::optional<AnalysisOutcome>& outcome);
  void forgetGoneRides();
  void saveAnalytics() const;
  void forgetMetrics(const std::vector<std::string>& rideIds);
  void findRecentBests();  // for the ride whose page is open
  void fetchRideFile(const RideRow& row);
  void takeRideFile(const pv::Bytes& bytes, bool isStream);
  std::string ownerOf(const RideRow& ride) const;
  bool removeCopy(const RideRow& ride);
  void saveFitAs(const std::string& name, const pv::Bytes& fit);
  void addSampleRides();

  void stepHeartRate(const UiAction& action);

  std::int32_t today() const;  // by pv::dayNumber
  bool canPost() const;        // requests to the account are possible

  Rider& rider_;
  const std::unique_ptr<HistoryState> state_;
};

}  // namespace pvw
