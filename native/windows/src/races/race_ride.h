#pragma once
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "pv/races/persona.h"
#include "pv/social/race.h"
#include "pv/tours/standings.h"
#include "races/race_commentary.h"
#include "races/race_hud.h"
#include "races/stage_finish.h"
#include "races/time_checks.h"
#include "ride/ride_choice.h"
#include "ride/ride_session.h"
#include "worlds/route_profile.h"

namespace pv {
struct Ride;
struct RouteLine;
}  // namespace pv

namespace pvw {

class ClientLog;
class Company;
class RaceCast;
class RiddenRoad;
class Rider;
class SocialHub;
struct Options;
struct RaceStart;
struct Worlds;

// Holds the riders until the start, by the wall clock in milliseconds since 1970.
struct StartPen {
  double opensAtMs = 0;  // 0: nobody waits
  double goUntilMs = 0;  // "GO" is shown
  double askedAtS = 0;   // whether the race is still on; a clock that is set back doesn't matter here

  double startIn(double nowMs) const;  // seconds; 0 is "GO", -1 nothing
};

// The race of one ride beside its simulation, which the company has.
struct RaceOfRide {
  bool on = false;               // with others, until the ride ends
  std::optional<RaceJoin> race;  // none of both: a race or group ride without anybody else
  std::optional<TourStageJoin> stage;
  pv::tours::TourStandings standings;  // of the tour before this stage
  std::string jersey;                  // that the rider wears in it
  std::optional<RouteProfile> course;  // all of its stages, when a course is raced
  std::uint32_t seed = 0;
  StartPen pen;
  double fieldUntilS = 0;  // of the race: who has entered before changes the field

  std::vector<double> startOffsets;  // of a time trial, seconds: the simulated riders, then the rider
  double riderStartOffset = 0;
  TimeChecks checks;
  std::optional<StageScoring> scoring;  // of the tour's stage
  bool stageDone = false;

  std::optional<RaceHud> hud;                    // from the first second of any race
  double nextSecond = 0;                         // of the race: when its texts are written anew
  std::optional<pv::social::RaceResult> finish;  // the rider is at the end
  double finishedAt = 0;                         // of the race, seconds
  std::int32_t peopleAhead = 0;                  // at that moment
  RideFigures figures;                           // of the ride up to there
  bool past = false;                 // another finish has followed: there is nothing to say any more
  std::optional<RideBanner> result;  // takes the place of the banner at the finish

  bool timeTrial() const { return stage && stage->plan.timeTrial; }
};

// The race on the road, from the start pen to the result. Each ride begins with a new one. Main thread.
class RaceRide {
 public:
  RaceRide(const Options& options, const Rider& rider, const Worlds& worlds, Company& company,
           RiddenRoad& ridden, const RideSession& session, ClientLog& log, RaceCast& cast, SocialHub& hub)
      : options_(options),
        rider_(rider),
        worlds_(worlds),
        company_(company),
        ridden_(ridden),
        session_(session),
        log_(log),
        cast_(cast),
        hub_(hub) {}

  RaceCommentary commentary;

  // --- what the ride calls ---

  // The rider stands on this road: against whom, if anybody. May put the rider on the grid. course: where the road
  // is a stage of one; null when nothing is known about it.
  void begin(Joined joined, pv::Ride& ride, const pv::RouteLine& road, const RouteProfile* course);
  void holdAtStart(pv::Ride& ride);                              // before each step
  void follow(const pv::Ride& ride, const pv::RouteLine& road);  // after it
  void placeOnRoad(const pv::RouteLine& road);                   // a course's next stage is ridden now
  void finish(double agoS);  // the rider came to the end of the road, so many seconds ago
  // The ride is over. Answers the tour whose stage it has brought to its end, "" without one.
  std::string end();

  bool on() const { return race_.on; }
  // That the rider wears as one of the tour's leaders: of races::jerseyKinds, or "".
  const std::string& jersey() const { return race_.jersey; }

  // --- what the rider reads ---

  HudRace view();                                // once a frame
  std::optional<FinishedRace> finished() const;  // until the next finish
  const std::optional<pv::social::RaceResult>& result() const { return race_.finish; }
  RideBanner banner(RideBanner finish) const;  // the finish's own without a race

 private:
  // --- the start: race_start.cpp ---
  void startStage(RaceStart& start);
  void startJoined(RaceStart& start);
  void startAlone(RaceStart& start);
  bool startField(RaceStart start, const pv::RouteLine& road);  // false: nobody rides against the rider
  bool takeFieldAnew(const pv::RouteLine& road);                // whether it has changed
  void orderTimeTrial(RaceStart& start);

  // --- the road and its riders: race_telling.cpp ---
  const RouteProfile& racedRoad() const;
  std::optional<pv::tours::StagePlan> planOfRoad() const;
  RaceHud makeHud(const pv::races::RaceBots& race) const;
  bool commentaryWanted() const;
  pv::commentary::RouteInfo routeInfo(const pv::races::RaceBots& race) const;
  void tellOfTour(const pv::races::RaceBots& race, pv::commentary::Setup& setup) const;
  void startCommentary(const pv::races::RaceBots& race);
  void rememberMoves();

  RaceMoment momentOf(const pv::races::RaceBots& race, double riddenM) const;
  void leaveEndedRace(pv::Ride& ride);
  void passTimeChecks(const pv::races::RaceBots& race);
  void finishStage(const pv::races::RaceBots& race);

  const Options& options_;
  const Rider& rider_;
  const Worlds& worlds_;
  Company& company_;
  RiddenRoad& ridden_;
  const RideSession& session_;
  ClientLog& log_;
  RaceCast& cast_;
  SocialHub& hub_;

  RaceOfRide race_;
};

}  // namespace pvw
