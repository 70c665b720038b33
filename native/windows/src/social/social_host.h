#pragma once
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "pv/base/json.h"
#include "pv/races/persona.h"
#include "pv/social/groups.h"
#include "pv/social/tour.h"
#include "pv/social/world_build.h"
#include "pv/tours/summary.h"
#include "ride/ride_choice.h"

namespace pvw {

class KnownRoads;
class Rider;

// What the program lends the communities. All are called on the main thread; whatever is missing is skipped.
// Races and tours add theirs where they need more of the program.
struct SocialHost {
  std::string webBase;  // the account service's address, with the pages about rules and help

  std::function<bool()> mayAskAgain;  // the network is there, and no ride is disturbed; missing: never
  const Rider* rider = nullptr;       // null: as for somebody who has not signed in
  KnownRoads* knownRoads = nullptr;

  std::function<bool(const std::string& world)> hasWorld;
  std::function<std::string(const std::string& world)> worldName;
  std::function<std::string(const std::string& world)> worldLine;  // its length and climbing
  std::function<int(const std::string& world)> worldPicture;       // -1 until it is there; asking loads it
  std::function<std::vector<pv::social::SocialChoice>()> worldChoices;
  std::function<void(const std::string& world)> openWorld;  // its page
  std::function<void(const std::string& world)> rideWorld;
  std::function<void(const std::string& world, const std::string& instance)> joinEvent;

  std::function<std::vector<pv::races::Persona>(const pv::races::RaceField& field)> simulatedRiders;
  std::function<void(const Joined& joined)> joinRace;
  // --- races and tours ---
  std::function<std::string(const std::string& id)> simulatedRiderName;
  std::function<bool(pv::social::TourStage& stage)>
      measureStage;  // its road's length and climbing; false: unknown
  // Its profile with the climbs; none until it is there. Asking loads it.
  std::function<std::optional<pv::tours::Summary>(const std::string& world)> tourSummary;
  std::function<void(const pv::social::SocialTour& tour, int stage, const std::string& category,
                     const std::vector<pv::tours::StageResult>& earlier)>
      rideTourStage;

  // --- what riders share with groups ---
  std::string roads;                                                   // the folder of the rider's own
  std::function<void()> roadsChanged;                                  // one was added to the folder
  std::function<void(const std::string& road)> openRoad;               // its page
  std::function<std::vector<pv::social::SocialChoice>()> ownTraining;  // plans, then workouts
  std::function<void(const pv::social::WorldBuild& build)> rideBuiltWorld;
  std::function<pv::Json(const std::string& id)> training;  // a workout or plan of the rider's own, else null
  std::function<bool(const pv::Json& document)> hasTraining;
  std::function<std::string(const pv::Json& document, const std::string& by)>
      keepTraining;  // "" or what went wrong

  std::function<void(const std::string& text)> copyText;
  std::function<void(const std::string& address)> openUrl;
  std::function<bool()> guidelinesAcknowledged;
  std::function<void()> acknowledgeGuidelines;
  std::function<void(const std::string& name, const pv::Json& fields)> logEvent;
};

}  // namespace pvw
