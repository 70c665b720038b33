#pragma once
#include <cstdint>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

#include "pv/math/vector.h"
#include "pv/route/climbs.h"

namespace pv {

// Why a file is no road; what() is shown to the rider as it stands.
struct GpxError : std::runtime_error {
  using std::runtime_error::runtime_error;
};

// Where the heights of a road come from.
enum class ElevationSource : std::int32_t {
  full,     // the file
  partial,  // the file, with single gaps filled
  none,     // nowhere: the road is flat
  terrain,  // a terrain model
};
const char* elevationSourceName(ElevationSource source);

struct RouteGap {
  double distance = 0;  // where it starts, metres along the recording
  double length = 0;    // metres
};

// A road made from a GPX file: a sample every 5 m, in metres around the file's first point. A plain value.
struct ImportedRoute {
  std::string id;       // the same for the same points, on every machine
  std::string version;  // "r1", with terrain heights "r1t"
  std::string name;
  std::vector<float3> samples;  // x to the east, y up, z to the south
  std::vector<float> grades;    // percent, one for each sample
  double originLat = 0, originLon = 0;
  double totalDistance = 0;
  double elevationGain = 0, elevationLoss = 0;
  double minElevation = 0, maxElevation = 0;
  double maxGrade = 0;  // percent, the steepest 100 m upwards
  ElevationSource elevation = ElevationSource::full;
  std::int32_t missingElevation = 0;  // points of the file
  std::int32_t invalidPoints = 0;
  std::int32_t segments = 0;
  std::int32_t pointCount = 0;
  std::int32_t smoothingPasses = 0;  // beyond the usual one; 5: slopes were limited too
  std::vector<RouteGap> gaps;
  std::vector<Climb> climbs;

  double2 toLatLon(double x, double z) const;  // latitude, longitude
};

// Why a file above largestGpxBytes is refused.
std::string gpxSizeRefusal(std::uint64_t bytes);

// Throws GpxError. The fallback names a road whose file has no name. Terrain heights serve a file that lacks
// its own; there must be one for each of its points, as readGpxPoints counts them.
ImportedRoute importGpxRoute(std::string_view bytes, const std::string& fallbackName,
                             const std::vector<double>& terrainHeights = {});

}  // namespace pv
