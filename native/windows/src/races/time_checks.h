#pragma once
#include <string>
#include <vector>

#include "pv/base/json.h"

namespace pv::tours {
class StageTracker;
struct StagePlan;
}  // namespace pv::tours

namespace pvw {

struct HudRace;

// The time checks of a time trial as they are announced to the rider: for ten seconds at a check, then where the next
// one is.
class TimeChecks {
 public:
  TimeChecks() = default;
  TimeChecks(const pv::tours::StagePlan& plan, bool imperial);

  struct Riders {
    std::vector<std::string> names;    // of the simulated ones
    std::vector<double> startOffsets;  // seconds, the rider's last
  };
  // Once a second, behind the tracker's own step. Answers a record for the log for each check just passed.
  std::vector<pv::Json> update(const pv::tours::StageTracker& tracker, const Riders& riders, double now,
                               bool imperial);
  void show(HudRace& hud, double now) const;

  std::string summary;   // the last announcement in one line
  std::string nextLine;  // where the next check is, and the best time there

 private:
  std::size_t next_ = 0;
  double shownUntil_ = 0;  // seconds, as now
  bool fastest_ = false;
  std::string headline_, detail_;
};

}  // namespace pvw
