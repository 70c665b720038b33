#pragma once
#include <functional>
#include <span>
#include <string>
#include <vector>

#include "pv/base/file.h"
#include "pv/rideimport/records.h"

// Rides from elsewhere: single files and whole exports become records and sample streams for the log.
namespace pv::rideimport {

// Every fault ends in the summary; nothing is thrown. Both callbacks may be empty and run on this thread.
ImportSummary importFiles(const std::vector<std::string>& paths, const ImportOptions& options,
                          ProgressCallback onProgress, CancelCallback cancel);

// Whether a file holds a ride that is in the log: the same start within a minute, and about the same length.
bool isSameRide(const KnownRide& known, double startS, double durationS);

// At least one. Throws Failure.
std::vector<ParsedActivity> readActivities(std::span<const unsigned char> bytes, const std::string& name);

// Older imports believed every power of a file, and one second of nonsense is in all figures of such a record.
bool hasImpossiblePower(const Json& record);
// Works them out anew. False when the record has none, or the samples give none.
[[nodiscard]] bool mendFigures(Json& record, const std::vector<RideSample>& samples);

// --- for the archive's walk ---

// One call of importFiles.
struct ImportRun {
  const ImportOptions& options;
  ProgressCallback onProgress;
  CancelCallback cancel;
  std::vector<KnownRide> knownRides;  // with those of this run
  Progress progress = {};
  ImportSummary summary = {};

  bool cancelled();  // asks, and notes it in the summary
  void beginFile(const std::string& name);
};

// Where a record says that its ride comes from.
inline constexpr const char* fromFile = "file";

struct ActivityFile {
  std::function<Bytes()> load;  // may throw Failure
  std::string name;
  const ActivityRow* row = nullptr;  // of the export's table
  const char* source = fromFile;
};
void importActivity(ImportRun& run, const ActivityFile& file);

}  // namespace pv::rideimport
