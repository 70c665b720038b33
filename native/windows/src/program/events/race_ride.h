#pragma once
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "pv/races/persona.h"
#include "pv/social/race.h"
#include "pv/tours/stage_tracker.h"
#include "pv/tours/standings.h"
#include "races/race_commentary.h"
#include "races/race_hud.h"
#include "races/time_checks.h"
#include "ride/ride_entry.h"
#include "ride/ride_session.h"
#include "worlds/route_profile.h"

namespace pv::social {
struct SocialTour;
}

namespace pvw {

struct App;

// Holds the riders until the start, by the wall clock in milliseconds since 1970.
struct StartPen {
  double opensAtMs = 0;  // 0: nobody waits
  double goUntilMs = 0;  // "GO" is shown

  double startIn(double nowMs) const;  // seconds; 0 is "GO", -1 nothing
};

// The race of one ride beside its simulation, which the renderer has. Each ride begins with a new one.
struct RaceOfRide {
  bool on = false;               // with others, until the ride ends
  std::optional<RaceJoin> race;  // none of both: a race or group ride without anybody else
  std::optional<TourStageJoin> stage;
  pv::tours::TourStandings standings;  // of the tour before this stage
  std::optional<RouteProfile> course;  // all of its stages, when a course is raced
  std::uint32_t seed = 0;
  StartPen pen;

  std::vector<double> startOffsets;  // of a time trial, seconds: the simulated riders, then the rider
  double riderStartOffset = 0;
  TimeChecks checks;
  std::unique_ptr<pv::tours::StageTracker> tracker;  // of the tour's stage, made by who scores it
  bool stageDone = false;

  std::optional<RaceHud> hud;                    // from the first second of any race
  double nextSecond = 0;                         // of the race: when its texts are written anew
  std::optional<pv::social::RaceResult> finish;  // the rider is at the end
  double finishedAt = 0;                         // of the race, seconds
  std::optional<RideBanner> result;              // takes the place of the banner at the finish
};

// A member of App; main thread.
struct RaceRide : RaceOfRide {
  RaceCommentary commentary;
  bool castRead = false;  // see racePersonas
  std::vector<pv::races::Persona> cast;

  // --- for who scores a tour's stages; set at start-up ---
  std::function<void(double raceTime)> trackStage;  // once for each second of the race, before its texts
  std::function<void()> finishStage;                // the rider is at the end; stageDone is set already
};

std::string raceTitle(const RaceOfRide& ride);  // the race, or the tour's stage; "" without a name

// --- what the ride calls ---

void startRace(App& app);        // a ride begins: against whom, if anybody
void holdAtStart(App& app);      // before each step
void followRace(App& app);       // after it
void placeRaceOnRoad(App& app);  // a course's next stage is ridden now
// The rider came to the end of the road, so many seconds ago.
void finishRace(App& app, double agoS);
RideBanner raceBanner(const RaceOfRide& ride, RideBanner finish);  // the finish's own without a race
void showRace(App& app, RideHud& hud, RideSummary& summary);

// --- what the pages of the communities call ---

// Both open the world's page, where the rider starts the ride. Ignored unless the rider is on the start pages.
void joinRace(App& app, const RaceJoin& race, const std::string& room);
void joinTourStage(App& app, const pv::social::SocialTour& tour, int stage, const std::string& category,
                   const std::vector<pv::tours::StageResult>& earlier);

// The cast of simulated riders, read once from the file beside the program.
const std::vector<pv::races::Persona>& racePersonas(App& app);

}  // namespace pvw
