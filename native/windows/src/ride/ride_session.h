#pragma once
#include <optional>
#include <string>
#include <utility>

#include "pv/rides/recorder.h"
#include "pv/route/laps.h"
#include "ride/ride_road.h"
#include "ride/ride_saver.h"
#include "ride/ride_state.h"
#include "ride/ride_totals.h"
#include "ride/sensor_input.h"
#include "sensors/sensor_view.h"

namespace pv {
struct Ride;
}

namespace pvw {

class ClientLog;
class RiddenRoad;
class TrainerAndSensors;

// Both clocks of the program; a test moves them by hand.
struct RideMoment {
  double seconds = 0;       // from any origin, never going back
  double wallSeconds = 0;   // since 1970
  double sleptSeconds = 0;  // by the PC: they are in no other but the wall's
};

// A message over the road for a while.
struct RideBanner {
  std::string title, detail, note;
  double until = 0;         // seconds
  std::string saving = {};  // what becomes of the ride that has just ended: read before the note
};

// What is special about the end of a ride that was ridden to the end of its road.
struct RideFinish {
  std::string nextRoad = {};  // the title of the one behind it; "": another lap
  bool ofRace = false;        // what follows is a way out at first
};

// The climb that the rider is on.
struct ClimbTracker {
  int index = -1;         // of the road's climbs
  double enteredAtS = 0;  // of the riding time
  bool fromBelow = true;  // ridden from its start: its time counts
};

// The ride in progress beyond its physics: where power comes from, what has been ridden, what is recorded,
// when a lap is done. One for the program's run; begin makes it new. Main thread.
class RideSession {
 public:
  // Null pointers for what is not there.
  TrainerAndSensors* sensors = nullptr;
  ClientLog* log = nullptr;
  RideSaver saver;
  const RiddenRoad* ridden = nullptr;  // names the whole course, if one is ridden
  bool remembersPlace = false;         // for "Resume"

  bool recording = false;  // this run saves rides
  bool imperial = false;
  double trainerDifficulty = 1;
  RideHabits habits;
  std::string title;        // of the whole course; "": the road's own
  bool beginsAgain = true;  // the road, at its end: the trainer hears of its first slope before the line

  // The rider stands on the road. laps: of a circuit.
  void begin(RideRoad road, std::optional<pv::LapPlan> laps, const pv::Ride& ride);

  // Its document may come when the ride has begun: climbs, and places on earth.
  bool knowsRoad() const { return road_.profile.totalDistance > 0; }
  void learnRoad(RideRoad road);

  // Before the ride's step. What the screen has to do about a power sensor that is lost, or doesn't come:
  enum class SensorSheet { leave, open, close };
  SensorSheet readSensors(pv::Ride& ride, const pv::RouteLine& line, const RideMoment& now);
  // After it.
  void afterStep(const pv::Ride& ride, const RideMoment& now);

  // The rider has come to the end of the road, and the ride ends with it: it is saved, and the banner says
  // so. The next one begins there: another lap, or on the next road. Then beginBehindFinish brings the road, and
  // the figures on the screen run on.
  void finish(const pv::Ride& ride, const RideMoment& now, const RideFinish& finish = {});
  void beginBehindFinish(RideRoad road, std::optional<pv::LapPlan> laps, const pv::Ride& ride);
  // Or it goes on, on another road or back on this one. Puts the rider where the next one has begun.
  void rideOn(RideRoad road, std::optional<pv::LapPlan> laps, pv::Ride& ride);
  enum class Way { there, back };
  void turnRound(pv::Ride& ride, Way way);
  void rideRoundAgain(const pv::Ride& ride);  // the same road begins anew, without a finish

  // Behind a race, which was saved at its finish, and not for long: nobody means to keep that.
  bool rollOut() const { return behindRace_ && totals_.distanceM < longestRollOutM; }
  // What has become of the ride that ended at the last finish: "Saved to your rides.", or why not.
  const std::string& finishNote() const { return finishNote_; }
  void showBanner(RideBanner banner) { banner_ = std::move(banner); }

  // On failure the ride can be saved again; saveError says why.
  RideSaver::Outcome save(const pv::Ride& ride);
  std::string saveError;
  void end();  // a flat road for the trainer; a ride that isn't saved is discarded

  std::optional<RidePlace> place(const pv::Ride& ride) const;  // on the road or the course
  const RideRoad& road() const { return road_; }
  const RideTotals& totals() const { return totals_; }
  const RideTotals& figures() const { return figures_; }  // for the screen: a gap doesn't end them
  const pv::RideRecorder& recorder() const { return recorder_; }
  const SensorInput& input() const { return input_; }
  const SensorRoles& roles() const { return roles_; }  // of the last frame
  SensorInput& input() { return input_; }
  const ClimbTracker& climb() const { return climb_; }
  const pv::Climb* currentClimb() const;
  const RideBanner& banner() const { return banner_; }
  double trainerGrade() const { return trainerGrade_; }  // as the trainer heard it last; 0.05 is 5 %
  std::optional<pv::LapStatus> lapStatus(double distanceM) const;

 private:
  static constexpr double longestRollOutM = 2000;

  SensorSheet sheetForPower(double now);
  void trackClimb(const pv::Ride& ride, const RideMoment& now);
  void showSummit(const pv::Climb& climb, const RideMoment& now);
  void beginRecord(const pv::Ride& ride);
  void recordFromHere(const pv::Ride& ride);  // the ride's own figures go on
  void noteStage(const pv::Ride& ride, double reachedM);
  void addRoad(RideRoad road, double movingS);
  void continueOn(RideRoad road, pv::Ride& ride);
  void record(const pv::Ride& ride, const RideMoment& now);
  void keep(const pv::Ride& ride, const RideMoment& now);
  pv::RideInfo info(const pv::Ride& ride) const;
  void logEvent(const char* kind, pv::Json fields) const;

  RideRoad road_;
  std::optional<RideRoad> roadThere_;  // while it is ridden back
  pv::RouteMap map_;                   // of all roads of this ride
  double behindM_ = 0;                 // how long those are that the rider has left
  struct {
    double rideS = 0, rideM = 0;  // of the ride
    double atM = 0;               // of the road
  } stageBegan_;
  std::optional<pv::LapPlan> laps_;
  RideTotals totals_, figures_;
  pv::RideRecorder recorder_;
  SensorInput input_;
  SensorRoles roles_;
  ClimbTracker climb_;
  RideBanner banner_;
  std::string finishNote_;
  int finishes_ = 0;              // counted, for answers that come late
  bool askedAboutPower_ = false;  // since it is missing
  bool behindRace_ = false;
  std::string rideId_;      // once it is kept, or its saving was tried
  double clockOffset_ = 0;  // of the wall clock, as it was at the first sample: nobody sets it in a ride
  double trainerGrade_ = 0;
  struct {
    double at = 0;  // seconds
    std::size_t samples = 0;
  } kept_;
};

}  // namespace pvw
