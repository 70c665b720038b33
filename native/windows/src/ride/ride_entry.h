#pragma once
#include <cstdint>
#include <string>
#include <variant>
#include <vector>

#include "pv/races/field.h"
#include "pv/tours/stage_plan.h"
#include "pv/tours/stage_result.h"

// What a ride is entered for: joined on the pages of the communities, and taken by the next ride on its road.
namespace pvw {

struct GroupRide {};  // with simulated riders
struct RoomRide {};   // with those of the room that was joined

struct RaceJoin {
  std::string id, title;
  std::string world;
  pv::races::RaceField field;
  double startsAtMs = 0;  // since 1970

  bool missed(double nowMs) const { return nowMs >= startsAtMs + 15 * 60000; }  // who comes now rides alone
};

struct TourStageJoin {
  std::string tourId, tourTitle;
  std::string world;
  int stage = 0, stageCount = 1;  // from 0
  std::string category;
  std::uint32_t seed = 0;  // of the tour
  pv::tours::StagePlan plan;
  std::vector<std::string> riderIds;            // the simulated riders
  std::vector<pv::tours::StageResult> earlier;  // of the stages before this one
};

// One thing at a time.
using RideEntry = std::variant<std::monostate, GroupRide, RoomRide, RaceJoin, TourStageJoin>;

}  // namespace pvw
