#pragma once
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "pv/base/file.h"

// FIT activity files: what bicycle computers and ride portals exchange.
namespace pv {

// --- writing ---

// One second of a ride as it is written.
struct FitPoint {
  double timestampMs = 0;                     // since 1970
  std::optional<double> latitude, longitude;  // degrees
  std::optional<double> altitudeM;
  double distanceM = 0;  // from the start of the ride
  double speedMps = 0;
  double powerW = 0;
  std::optional<double> heartRateBpm, cadenceRpm;
  std::optional<double> gradePct;
};

// A whole file with one lap; empty without points. pausedMs: how long the ride's clock stood still.
Bytes writeFitActivity(std::optional<double> startMs, const std::vector<FitPoint>& points, double pausedMs);

// --- reading ---

// One record of a file, with the marks of what it does not carry.
struct FitSample {
  double t = 0;              // seconds since the file's first record
  double power = -1;         // watts
  double speed = 0;          // m/s
  double distance = 0;       // metres
  double altitude = -10000;  // metres
  double heartRate = 0;      // bpm
  double cadence = -1;       // rpm
  bool hasSpeed = false;     // these tell a real 0 from a missing value
  bool hasDistance = false;
  std::optional<double> latitude, longitude;  // degrees
};
using FitActivity = std::vector<FitSample>;

// A file that is cut off gives what it holds; one that is no FIT file or damaged gives none, and error says
// so to the rider. At most 2,000,000 samples.
[[nodiscard]] std::optional<FitActivity> decodeFitActivity(std::span<const unsigned char> bytes,
                                                           std::string& error);

struct FitField {
  std::uint8_t number = 0;
  std::uint8_t size = 0;  // bytes
};

// One data message, valid during the visit.
struct FitMessage {
  std::uint16_t global = 0;  // what it tells: 0 file, 18 session, 19 lap, 20 record
  bool bigEndian = false;
  std::span<const FitField> fields;     // without those of developers
  const unsigned char* data = nullptr;  // of the fields, one behind the other
  std::optional<std::uint32_t> time;    // the message's own, in seconds since the end of 1989

  // The field's first bytes (1, 2 or 4) as a number; none when it is absent, shorter or all ones, which
  // stands for "no value".
  std::optional<std::uint32_t> value(std::uint8_t number, std::uint8_t bytes) const;
};

class FitVisitor {
 public:
  virtual ~FitVisitor() = default;
  virtual bool visit(const FitMessage& message) = 0;  // false ends the walk
};

// Every data message in the order of the file. False when it is no FIT file or damaged; what was visited
// until then does not count.
[[nodiscard]] bool walkFit(std::span<const unsigned char> bytes, FitVisitor& visitor, std::string& error);

// FIT files may stand in one, one behind the other. All bytes as they are when they don't begin as a FIT file.
std::vector<std::span<const unsigned char>> fitFilesIn(std::span<const unsigned char> bytes);

}  // namespace pv
