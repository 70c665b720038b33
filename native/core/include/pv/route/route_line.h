#pragma once
#include <string>
#include <utility>
#include <vector>

#include "pv/base/json.h"
#include "pv/math/vector.h"

namespace pv {

// A stretch of rough road, in source distances.
struct RoadSurfaceRange {
  std::string kind;  // "cobble"
  double from = 0;
  double to = 0;
  double resistanceFactor = 0;  // multiplies the rolling resistance
};

// The line that the rider follows: a place on it is a distance in metres. Positions are relative to the
// stage's origin, y up. Built once with the stage, replaced as a whole, read by ride and renderer.
//
// Two scales: a *line distance* runs along positions; a *source distance* is the one that the package counts
// in (laps, traversals, surfaces). They differ on "centre" lines only.
struct RouteLine {
  std::vector<RoadSurfaceRange> surfaces;  // ordered by from
  std::vector<float3> positions;
  std::vector<float> distances;  // one for each position, from 0
  std::string kind = "road";  // "road" from the road's meshes, "centre" of a physical road, "route" document
  std::vector<float> breaks;  // line distances where the road turns back on itself, ascending
  double sourceSpacing = 0;   // between the samples of a "centre" line, else 0
  double sourceLength = 0;
  bool back = false;  // ridden from its end: source distances count down

  float length() const { return distances.empty() ? 0 : distances.back(); }
  // Whether it ends beside its start: who rides on begins it anew.
  bool closes() const;
  static constexpr float closesWithinM = 80;

  float3 pointAt(float distance) const;
  // The point as seen from another distance: beyond a break it goes straight on instead of turning back.
  float3 pointThroughBreaks(float distance, float from) const;
  // The widest part of distance ± radius that crosses no break; it may reach beyond the line's ends.
  std::pair<float, float> breakWindow(float distance, float radius) const;
  double sourceDistance(float distance) const;
  double lineDistance(double source) const;
  std::vector<float> elevationProfile(int count) const;

  RouteLine reversed() const;  // the same road ridden the other way

  // Adds height(position) to every position.
  template <typename Height>
  void drape(Height&& height) {
    for (float3& position : positions) position.y += height(position);
    measure();
  }
  // After any change of positions.
  void measure();

  // The index of the position at or before distance, never the last one. Needs two positions.
  std::size_t segmentAt(float distance) const;
};

// The level direction from one point of a road to another; along x when they are in one place.
float3 levelDirection(float3 from, float3 to);

// Far from (0, 0) single precision is too coarse, so a stage counts from a point near its road.
float3 snapOrigin(double x, double z);
float3 originForRoute(const std::vector<float3>& roadCentre, const Json& document);

// A "centre" line. Points in stage axes but not yet relative to the origin; breaks in source distances.
RouteLine roadCentreLine(const std::vector<double3>& points, double sourceSpacing, double sourceLength,
                         const std::vector<double>& sourceBreaks, float3 origin);
// A "road" line from the candidates (relative to the origin) where they are as long as the document says,
// else a "route" line from the document's own points.
RouteLine routeLineFromDocument(std::vector<float3> candidates, const Json& document, float3 origin);

// Appends the middle of a road mesh whose vertices come in pairs, left then right. A mesh of another layout
// (u is not 0 and 1) empties the list: half a road is worse than none.
void appendRibbonCentre(const std::vector<float>& positions, const std::vector<float>& uvs,
                        std::vector<float3>& points);
// Lifts a road mesh to the crown of the cobbles that lie on it.
void levelRibbonToCobble(std::vector<float>& positions, const std::vector<float>& uvs,
                         const std::vector<float>& cobblePositions, const std::vector<float>& cobbleUvs);

// "experience"."road"."surfaces" of a look.
std::vector<RoadSurfaceRange> roadSurfaces(const Json& surfaces);

}  // namespace pv
