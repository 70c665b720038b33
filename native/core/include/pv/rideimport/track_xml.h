#pragma once
#include <span>
#include <vector>

#include "pv/rideimport/records.h"

namespace pv::rideimport {

enum class TrackFormat { Gpx, Tcx };

// The recorded ride, or those of several days. A file that is cut off gives the points that it holds. Throws
// Failure.
std::vector<ParsedActivity> readTrackXml(std::span<const unsigned char> bytes, TrackFormat format);

}  // namespace pv::rideimport
