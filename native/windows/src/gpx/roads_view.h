#pragma once
#include <string>
#include <vector>

#include "platform/canvas.h"
#include "pv/route/climbs.h"

namespace pvw {

// One of the rider's own roads, as lists and pages show it. Metres and percent.
struct RouteEntry {
  std::string id;
  std::string name;
  std::string elevation = "full";  // or "partial", "none", "terrain": where its heights come from
  double totalDistance = 0;
  double elevationGain = 0, elevationLoss = 0;
  double minElevation = 0, maxElevation = 0;
  double maxGrade = 0;
  double importedAt = 0;               // seconds since 1970
  std::vector<float> profile;          // heights, evenly spaced
  std::vector<platform::Point> track;  // seen from above, y downwards
  std::vector<pv::Climb> climbs;
  std::vector<std::string> findings;  // what the rider should know about the file
};

struct RoadsView {
  const std::vector<RouteEntry>* roads = nullptr;  // never null in a frame; newest first
  std::string noticeTitle, notice;                 // why the last file is no road
};

}  // namespace pvw
