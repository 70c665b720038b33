#pragma once
#include <string>
#include <string_view>
#include <vector>

// A road as the stage of a tour: how long, how high, which climbs.
namespace pv::tours {

struct Climb {
  std::string name;
  std::string category;      // "HC", "Cat 1" to "Cat 4"; others are no categorised climbs
  double startDistance = 0;  // metres from the start
  double summitDistance = 0;
};

struct Summary {
  double totalDistance = 0;  // metres, above 0
  double elevationGain = 0;
  double step = 0;  // metres between two heights
  std::vector<Climb> climbs;
  std::vector<double> ele;
};

double elevationAt(const Summary& summary, double distance);

// Feet a mile, to one decimal; 0 when there is no such road.
double climbRate(double distanceM, double gainM);
// "flat", "hilly", "mountain".
std::string_view stageKind(double distanceM, double gainM);

}  // namespace pv::tours
