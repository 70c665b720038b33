#pragma once
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "ride/next_stage.h"
#include "ride/ride_hud.h"
#include "ride/ride_road.h"
#include "ui/clicks.h"

namespace pv {
struct Ride;
}

namespace pvw {

class ClientLog;
class JobQueue;
class Journeys;
class KnownRoads;
class RiddenRoad;
class RideSession;
struct Options;
struct Worlds;

// Another stage beside the ridden one, joined to it: first the next one, ahead; then the one that was left.
struct StageBeside {
  std::shared_ptr<pv::SceneData> stage;
  std::shared_ptr<const pv::stage::StageLink> link;
  std::shared_ptr<StageCopy> copy;  // for the picture; null where none is drawn
  std::string worldId;
  bool ahead = true;
  bool rowsReleased = false;  // what stands on it is gone already
};

enum class BehindTheLine {
  wayBack,   // the rider turns round, in the same ride
  sameRide,  // which goes on in the next stage
  notYet,    // the same, but nobody can ride on yet
  nextRoad,  // behind a finish; it may still be on its way
  sameRoad,  // behind a finish
  nothing    // the rider stops
};
enum class NextRide { same, another };  // another: a finish lies between the two roads

// How a ride goes on in the next stage without a break. While a stage is ridden the next one is chosen, loaded
// built and joined to the road's end, all beside the ride; at the end the two change places. Main thread.
class StageStream {
 public:
  // ride and stage: what is ridden now.
  StageStream(const Options& options, pv::Ride& ride, std::shared_ptr<pv::SceneData>& stage, RiddenRoad& road,
              RideSession& session, const Worlds& worlds, const KnownRoads& roads, const Journeys& journeys,
              ClientLog& log, JobQueue& work)
      : options_(options),
        ride_(ride),
        stage_(stage),
        road_(road),
        session_(session),
        worlds_(worlds),
        roads_(roads),
        journeys_(journeys),
        log_(log),
        work_(work) {}

  // Every frame of a ride, before its step. Then it may want a world, or the loaded one prepared, and the rider
  // may come onto the next road.
  void update();
  std::string takeWanted();  // "": none
  using Place = std::function<pv::CreatorBatches(const pv::SceneData& stage)>;
  void load(const std::string& worldId, Place place, Store& store);
  bool wantsPreparing() const;
  using Copy = std::function<bool(NextStage& next, Store& store)>;  // for the picture; may be empty
  void prepare(Copy copy, Store& store);
  bool takeRideOn();  // who waited behind a finish rides on now

  // --- the rider is at the end of the road ---
  BehindTheLine behindTheLine() const;
  std::string whyRoadEnds(bool imperial) const;  // of a journey; "" when nothing is missing
  void waitBehindFinish();
  // Onto the next stage. Answers it as it was.
  std::shared_ptr<NextStage> rideOn(NextRide ride);
  void turnRound();  // and rides the same road back
  void beginLap();   // or the same road once more
  void end();        // the ride is over

  // The picture follows whenever the stages have changed, and then nobody needs what was left.
  bool takeChange() { return std::exchange(changed_, false); }
  void freeLeft();

  std::vector<Click> clicks();
  HudStageEnd view() const;

  void joinNext();  // when it is ready, so that it is seen beyond the end of this one from now on

  std::shared_ptr<NextStage> next;
  std::unique_ptr<StageBeside> beside;
  bool chosen = false;  // what follows this stage: next, or nothing
  enum class AtEnd { rideOn, loop };
  AtEnd atEnd = AtEnd::rideOn;

 private:
  // --- stage_stream.cpp: the next stage comes nearer ---
  std::string worldAfter(const std::string& worldId);
  std::string refusal() const;
  void lookAhead(double remainingM);
  void offerTheChoice(double remainingM);
  void rideOnBehindFinish();
  void waitForNext(double remainingM);
  void say(const char* title, const char* detail, const char* note, double seconds);
  void choose(const UiAction& action);

  // --- stage_change.cpp: two stages beside each other ---
  void keepBeside();
  void letGo();
  void release();
  void chooseAnew();

  const Options& options_;
  pv::Ride& ride_;
  std::shared_ptr<pv::SceneData>& stage_;
  RiddenRoad& road_;
  RideSession& session_;
  const Worlds& worlds_;
  const KnownRoads& roads_;
  const Journeys& journeys_;
  ClientLog& log_;
  JobQueue& work_;

  std::string wanted_;
  double gapM_ = 0;       // of road before the next stage begins
  bool waiting_ = false;  // the rider stands: the next stage isn't ready
  bool behindLine_ = false,
       ridesOn_ = false;      // the ride is finished, and the road after it still to come; or there
  bool picked_ = false;       // the end, by the rider, not by default
  double offeredUntil_ = -1;  // seconds; -1: the rider was not asked yet
  double retryAt_ = 0;

  bool changed_ = false;
  std::vector<std::shared_ptr<void>> left_;  // freeing a stage takes longer than a frame may
};

}  // namespace pvw
