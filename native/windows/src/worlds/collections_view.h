#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "pv/world/home_card.h"

// The journeys that can be ridden, as the pages show them. Distances in metres.
namespace pvw {

struct StageView {
  std::string id, title;
  std::string from, to;  // where it begins and ends
  std::string state;     // "published", "built", anything else: planned
  double distanceM = 0, ascentM = 0;
  double offsetM = 0;  // from the journey's start
  bool ridable = false, done = false;
  int completions = 0;
  double riddenM = 0, fraction = 0;
  std::optional<double> bestTimeS;
  std::string worldId;  // "" unless it can be ridden

  std::int32_t previous = -1;    // the stage that leads to this one
  double gapM = 0;               // of road between the two
  double finishPreviousAtM = 0;  // > 0: the rider has stopped there
};

struct CollectionView {
  std::string id, title, location, blurb;
  std::string kind;  // "loop", "expedition", anything else: stages
  double distanceM = 0, ascentM = 0;
  std::int32_t completedCount = 0, ridableCount = 0;
  double riddenM = 0, ridableM = 0;  // ridableM: of what can be ridden today
  bool allDone = false;              // all of that
  std::vector<StageView> stages;     // at least one can be ridden
  std::int32_t resumeStage = -1;     // where to go on
  double resumeM = 0;
  std::string course;         // a road that has the whole journey in one; may be ""
  std::int32_t picture = -1;  // the interface's number

  // A loop that is complete can be begun once more, but nobody has to.
  bool isToGoOn() const { return resumeStage >= 0 && (!allDone || resumeM > 0); }
};

struct CollectionsView {
  std::vector<CollectionView> list;  // WorldEntry::collection counts these
  std::string note;
};

const char* collectionKindLabel(const CollectionView& collection);
std::vector<pv::HomeSeries> homeSeries(const CollectionsView& view);  // for the home page's large card

}  // namespace pvw
