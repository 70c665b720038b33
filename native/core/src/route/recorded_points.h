#pragma once
#include <cstddef>
#include <vector>

namespace pv {

struct GpxPoint;

// What receivers, barometers and terrain models get wrong in a recorded road. It goes before anybody looks for a road
// in the points: later it would be a wall, a bridge or a ramp.

// Heights that can't be count as missing: zeros of devices that don't know theirs yet, and a few that jump away and
// back.
void dropWrongHeights(std::vector<GpxPoint>& points);

// Two points between which the rider stood still, as numbers in the list.
struct Rest {
  std::size_t first = 0, last = 0;
};
std::vector<Rest> findRests(const std::vector<GpxPoint>& points);  // in the order of the way

// What a height changes during a rest is the barometer's drift: taken off all that follows.
void takeOffDrift(std::vector<GpxPoint>& points, const std::vector<Rest>& rests);
// Of a rest the first point stays: a receiver wanders meanwhile.
void leaveOutRests(std::vector<GpxPoint>& points, const std::vector<Rest>& rests);

}  // namespace pv
