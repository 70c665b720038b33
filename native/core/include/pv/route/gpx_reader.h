#pragma once
#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "pv/math/vector.h"

namespace pv {

inline constexpr std::size_t largestGpxBytes = 25 * 1024 * 1024;

struct GpxPoint {
  double lat = 0, lon = 0;  // degrees
  double ele = 0;           // metres, when hasEle
  bool hasEle = false;
  std::int32_t segment = 0;     // points of one unbroken recording share a number
  std::optional<double> timeS;  // since 1970
};

// Everything that a GPX file says about its road, in the order of the file. A file that is damaged somewhere
// keeps what stood before the damage.
struct GpxParse {
  std::vector<GpxPoint> trackPoints;
  std::vector<GpxPoint> routePoints;
  std::string name;                // at most 80 characters; empty when the file has none
  std::int32_t invalidPoints = 0;  // left out for their coordinates
  bool rootIsGpx = false;
  bool complete = false;  // read to the end without a fault
  bool limitHit = false;  // stopped at 400,000 points

  // What the road is made of: the track where there is one.
  const std::vector<GpxPoint>& points() const { return trackPoints.empty() ? routePoints : trackPoints; }
};

GpxParse parseGpx(std::string_view bytes);

// Only the places, as (latitude, longitude). Empty for a file above largestGpxBytes.
std::vector<double2> readGpxPoints(std::string_view bytes);

}  // namespace pv
