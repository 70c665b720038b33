#pragma once
#include <functional>
#include <vector>

#include "pv/tiles/tile_doc.h"

// From the points that a rider sets to a road that can be ridden.
namespace pv::tile {

// Lists run along the road, one entry for each sample; metres.
struct RoadLayout {
  Path samples;  // every 10 m
  std::vector<double> distances;
  std::vector<double> ground;
  std::vector<double> profile;  // height of the road
  std::vector<bool> cut;        // more than 2 m into the hill or above the ground
  double length = 0;
  double ascent = 0;
  double steepest = 0;  // climb over 100 m, rise over run
  bool loop = false;
};

// A smooth line through the points, with a point every so many metres. On a loop the last one is not the
// first again.
Path smoothRoad(const Path& controls, bool loop, double spacing);
Path resamplePolyline(const Path& points, bool loop, double spacing);
std::vector<double> pathDistances(const Path& points);

std::vector<double> movingAverage(const std::vector<double>& values, const std::vector<double>& distances,
                                  double window, bool loop);
std::vector<double> gradeLimit(const std::vector<double>& values, const std::vector<double>& distances,
                               double maxGrade, bool loop);
// A climb counts once the road has turned by the threshold.
double totalAscent(const std::vector<double>& values, double threshold);

using GroundSampler = std::function<double(double x, double y)>;
RoadLayout layoutRoad(const Path& centreLine, bool loop, double maxGrade, const GroundSampler& groundAt);

}  // namespace pv::tile
