#pragma once
#include <cstdint>
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "pv/tours/stage_result.h"

// A tour over all its stages so far.
namespace pv::tours {

struct GcEntry {
  std::string id;
  double timeS = 0, gapS = 0;  // behind the leader
};
struct ClassificationEntry {
  std::string id;
  double value = 0;  // points, or seconds
};

// First place first in each. The general classification has only those who finished every stage.
struct TourStandings {
  int stageCount = 0;
  std::vector<GcEntry> gc;
  std::vector<ClassificationEntry> pointsBoard, komBoard, combativeBoard;
};
TourStandings computeStandings(const std::vector<StageResult>& stages);

// Of one of races::jerseyKinds: "gc", "points", "kom", "combative".
std::vector<std::string> boardIds(const TourStandings& standings, std::string_view kind);
// Nobody wears two jerseys: the next in line gets the second.
std::map<std::string, std::string> jerseyHolders(const TourStandings& standings);

struct StartSlot {
  std::string id;
  double startOffsetS = 0;
};
// The leader starts last; those outside the general classification first.
std::vector<StartSlot> timeTrialStartOrder(const std::vector<std::string>& field,
                                           const std::vector<GcEntry>& gc);

// Each stage races differently, and the same when it is ridden again. stage counts from 0.
std::uint32_t stageSeed(std::uint32_t tourSeed, int stage);

}  // namespace pv::tours
