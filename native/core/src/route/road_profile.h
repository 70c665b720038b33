#pragma once
#include <vector>

namespace pv {

struct ImportedRoute;

// A recorded road on its way to an ImportedRoute: equally long lists, one entry every 5 m. Recordings waver
// and jump; here they become something that can be ridden.
struct RoadProfile {
  explicit RoadProfile(std::size_t count) : east(count), north(count), elevations(count), distances(count) {}

  std::vector<double> east, north;  // metres
  std::vector<double> elevations;
  std::vector<double> distances;  // along the smoothed plan

  void smoothPlan();                          // and measures the distances
  void measure();                             // after any change of the plan
  void levelCliffs();                         // before the heights are smoothed
  int smoothElevations();                     // how often more than usual; 5: slopes were limited too
  void describe(ImportedRoute& route) const;  // samples, grades, totals and climbs
};

// Each value becomes the mean of its neighbours; of fewer toward both ends, so that these stay in place.
void centeredAverage(std::vector<double>& values, std::size_t halfWidth);

}  // namespace pv
