#pragma once
#include <span>

#include "pv/rideimport/records.h"

namespace pv::rideimport {

enum class TrackFormat { Gpx, Tcx };

// A recorded ride. A file that is cut off gives the points that it holds. Throws Failure.
ParsedActivity readTrackXml(std::span<const unsigned char> bytes, TrackFormat format);

}  // namespace pv::rideimport
