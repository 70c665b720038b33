#pragma once
#include <string>
#include <string_view>
#include <vector>

namespace pv {

// A climb worth a name. Distances in metres from the start of the road, grades in percent.
struct Climb {
  std::string name;      // "Climb 1", counted along the road
  std::string category;  // "Cat 4" to "Cat 1", "HC"
  double startDistance = 0;
  double summitDistance = 0;
  double elevationGain = 0;  // between start and summit
  double avgGrade = 0;
  double maxGrade = 0;
};

// From samples along the road: distance and elevation in metres, grade in percent. The lists are equally
// long.
std::vector<Climb> detectClimbs(const std::vector<double>& distances, const std::vector<double>& elevations,
                                const std::vector<double>& grades);

bool isClimbName(std::string_view name);  // "Climb 7" was only counted

}  // namespace pv
