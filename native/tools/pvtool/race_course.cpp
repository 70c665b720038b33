/*
 * Builds a road point by point from a table of slopes, which repeats until the length is reached.
 */
#include "race_course.h"

#include <stdexcept>
#include <vector>

// Slopes for every 100 m, from tables instead of sines: the same course on every machine, to the last bit.
pv::RouteLine madeRaceCourse(const std::string& profile, double km) {
  struct Piece {
    int metres;
    float percent;
  };
  const std::vector<Piece> flat = {{800, 0.5f}, {600, 0}, {800, -0.5f}, {700, 1}, {700, -1}};
  const std::vector<Piece> hills = {{900, 0}, {700, 5},     {300, 8},  {900, -4}, {400, -5.5f},
                                    {600, 1}, {1200, 3.5f}, {900, -3}, {300, -5}, {300, 0}};
  if (profile != "flat" && profile != "hills" && profile != "summit") {
    throw std::runtime_error("--profile is flat, hills or summit");
  }
  constexpr float step = 25;
  const auto length = static_cast<float>(km * 1000);
  // A summit course of 20 km climbs from about 13 km on. For the others this is the very end,
  // where no further point uses the slope.
  const float climbFrom = profile == "summit" ? length * 0.65f : length;
  const std::vector<Piece>& pieces = profile == "hills" ? hills : flat;
  pv::RouteLine line;
  float height = 200;
  std::size_t piece = 0;
  float left = static_cast<float>(pieces[0].metres);
  for (float x = 0; x <= length; x += step) {
    line.positions.push_back({x, height, 0});
    // The slope leads to the next point: 5 % over 25 m adds 1.25 m.
    height += step * (x >= climbFrom ? 7 : pieces[piece].percent) / 100;
    left -= step;
    // Pieces are multiples of the step, so each ends exactly on a point.
    if (left > 0) continue;
    piece = (piece + 1) % pieces.size();
    left = static_cast<float>(pieces[piece].metres);
  }
  line.measure();
  return line;
}
