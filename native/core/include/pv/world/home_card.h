#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "pv/base/json.h"
#include "pv/world/world_list.h"

// What the home page proposes to ride next.
namespace pv {

enum class HomeCardKind : std::int32_t {
  none = 0,
  workout = 2,  // today's, of the plan that the rider follows
  resume = 3,   // a road or a series that was left, or a series' next stage
  roadToday = 4,
};

struct HomeCard {
  HomeCardKind kind = HomeCardKind::none;
  std::string headline = {}, title = {}, detail = {}, action = {};
  std::string world = {};
  std::int32_t seriesIndex = -1;
  std::string workoutId = {};
  double resumeM = 0;
};

struct HomeWorkout {
  std::string planName, id, name, summary;
};

// A journey through several worlds and how far the rider is in it.
struct HomeSeries {
  std::string name;
  std::int32_t stagesRidden = 0, stageCount = 0;
  std::int32_t nextStage = -1;  // from 0; -1: finished, or not here yet
  std::string nextStageName;
  std::string nextWorld = {};
};

struct HomeCardInput {
  const WorldList& list;
  const Json& rideProgress;
  std::string featuredId = {}, lastRoadId = {};
  std::optional<HomeWorkout> workoutToday = {};  // none when the rider has ridden today
  std::vector<HomeSeries> series = {};           // WorldEntry::collection counts these
  bool imperial = false;
};

HomeCard chooseHomeCard(const HomeCardInput& input);

}  // namespace pv
