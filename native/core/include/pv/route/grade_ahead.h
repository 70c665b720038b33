#pragma once
#include "pv/route/route_line.h"

namespace pv {

// The slope in percent over 20 m around the point that the rider reaches in leadSeconds. A looped road goes
// on at its start.
float gradeAhead(const RouteLine& line, float distanceM, float speedMps, float leadSeconds, bool looped);

// The slope in percent between two points of a road that lie so far apart along it; 0 within a metre. Through the air
// a hairpin would be twice as steep as it is.
float gradeBetween(float3 from, float3 to, float alongM);

}  // namespace pv
