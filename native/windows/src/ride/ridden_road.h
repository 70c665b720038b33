#pragma once
#include <cstddef>
#include <string>
#include <vector>

#include "pv/route/stage_spans.h"
#include "ride/ride_road.h"
#include "ride/ride_start.h"

namespace pvw {

// Where the rider rides: the road or the course, which of its stages, and how far that is along the whole. App owns
// one; main thread.
class RiddenRoad {
 public:
  // --- the road ---
  void begin(const RideStart& start);
  // One that is ridden in stages, each a world with a length in metres.
  void begin(const RideStart& start, std::vector<std::string> stages, const std::vector<double>& lengths);
  // The ridden stage's road was built, and is so long: its start moves there, and counts as its length until all stages
  // are measured.
  void standOn(double roadLengthM);
  void measure(const std::vector<double>& lengths);  // of all stages; nothing happens while one is unknown
  bool measured() const;                             // a road that isn't ridden in stages always is
  void rideOn(const std::string& world);             // behind the end of this one
  void end() { stages_.clear(); }                    // the ride is over: what was ridden last stays known

  const std::string& world() const { return world_; }  // whose road is under the wheels
  const std::string& id() const { return onCourse() ? id_ : world_; }
  double startM() const { return startM_; }      // on the first stage's road
  bool groupRide() const { return groupRide_; }  // with simulated riders of the rider's own level
  RideRoad shape;  // of that road, from the loaded world to the ride's begin: then the session has it

  // --- the course; its metres are those of its document ---
  bool onCourse() const { return !stages_.empty(); }
  const std::vector<std::string>& stages() const { return stages_; }
  std::size_t stagesLeft() const { return onCourse() ? stages_.size() - stage_ - 1 : 0; }
  bool hasNextStage() const { return stagesLeft() > 0; }
  const std::string& nextStage() const { return stages_[(stage_ + 1) % stages_.size()]; }
  double courseM() const { return spans_.starts.back(); }
  // The way between both: metres of the ridden stage's built road, which is so long.
  double alongCourse(double roadM, double roadLengthM) const;
  double onRoad(double courseM, double roadLengthM) const;  // below 0 before the stage
  double scale(double roadLengthM) const;  // metres of the built road for one of the document

 private:
  std::string id_, world_;
  double startM_ = 0;
  std::vector<std::string> stages_;  // worlds' ids; empty: no course is ridden
  pv::StageSpans spans_;
  std::size_t stage_ = 0;
  bool groupRide_ = false;
};

}  // namespace pvw
