#pragma once
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "pv/races/persona.h"
#include "pv/tours/stage_tracker.h"
#include "races/race_join.h"
#include "ride/ride_session.h"

namespace pv::social {
struct SocialTour;
}

namespace pvw {

struct App;

// The race of a ride beside its simulation, which the renderer has. A member of App; main thread.
struct RaceRide {
  // --- joined: the next ride on its world takes it ---
  std::optional<RaceJoin> pendingRace;
  std::optional<TourStageJoin> pendingStage;
  bool groupRideWanted = false;

  // --- of this ride; empty without ---
  std::optional<RaceJoin> race;
  std::optional<TourStageJoin> stage;
  std::vector<double> startOffsets;  // of a time trial, seconds: the simulated riders, then the rider
  double riderStartOffset = 0;
  std::unique_ptr<pv::tours::StageTracker> tracker;  // of the tour's stage, made by who scores it
  bool stageDone = false;
  std::optional<RideBanner> result;  // takes the place of the next lap's banner

  bool castRead = false;  // see racePersonas
  std::vector<pv::races::Persona> cast;

  // --- for who scores a tour's stages; set at start-up ---
  std::function<void(double raceTime)> trackStage;  // once for each second of the race
  std::function<void()> finishStage;                // the rider is at the end; stageDone is set already
};

// Both open the world's page, where the rider starts the ride. Ignored unless the rider is on the start pages.
void joinRace(App& app, const RaceJoin& race, const std::string& room);
void joinTourStage(App& app, const pv::social::SocialTour& tour, int stage, const std::string& category,
                   const std::vector<pv::tours::StageResult>& earlier);

// The cast of simulated riders, read once from the file beside the program.
const std::vector<pv::races::Persona>& racePersonas(App& app);

}  // namespace pvw
