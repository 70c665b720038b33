#pragma once
#include <functional>
#include <vector>

#include "shared/pack_writer.h"
#include "worldgen/land.h"

namespace worldgen {

// Water that runs down a valley of its own and crosses below the road.
class Stream : public LandFeature {
 public:
  static constexpr float halfWidth = 3.0f;

  // natural: the land's height without the stream.
  Stream(const Road& road, std::size_t crossing, const std::function<float(double, double)>& natural);

  void shape(double x, double z, Ground& ground) const override;
  float distance(double x, double z) const override;

  // Where it hurries down between rocks, every few metres.
  std::vector<pv::double2> wildWater() const;

  // The water's surface, as the package keeps it.
  void write(const Preset& preset, tools::PackWriter& pack) const;

 private:
  struct Point {
    double x, z;
    float level;     // of the water
    float wild = 0;  // 1 where it hurries down between rocks
  };
  static float levelBetween(const Point& a, const Point& b, float share);
  static double bendAt(double up);
  float terrace(double x, double z) const;
  struct Mesh;
  struct Nearest {
    float distance, level, wild;
    float cut = 0;  // 1 a whole valley, 0 where the stream ends
  };
  Nearest nearest(double x, double z) const;

  std::vector<Point> course_;  // downhill, every 4 m
  pv::double3 bridge_;
  pv::double2 upstream_, ahead_;  // ahead: along the road
  Extent extent_;
};

// Metres from its middle to its ends, and from the road's middle to where its footway cuts the verge off.
inline constexpr float bridgeHalfSpan = 11, vergeOnBridge = 3.5f;
// The bridge that carries the road over it: parapets, deck and piers.
void addBridge(const Preset& preset, const Land& land, tools::PackWriter& pack);

}  // namespace worldgen
