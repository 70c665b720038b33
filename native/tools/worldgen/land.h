#pragma once
#include <algorithm>
#include <cstdint>
#include <memory>
#include <vector>

#include "worldgen/preset.h"
#include "worldgen/road_field.h"

namespace worldgen {

// One place of the land.
struct Ground {
  float height = 0;
  float shore = -1e6f;       // metres into the nearest water; negative on land
  float waterLevel = -1e6f;  // of that water
  RoadView road;
};

// Something that changes the land around the road: a lake, later a stream or a bridge. One file each in
// features/.
class LandFeature {
 public:
  virtual ~LandFeature() = default;
  virtual void shape(double x, double z, Ground& ground) const = 0;
  // Metres to where the land is shaped so finely that it needs small triangles.
  virtual float distance(double, double) const { return 1e6f; }
};

class Stream;

// The height of every place, from the roads and a seed. Asked from several threads.
class Land {
 public:
  explicit Land(const Preset& preset);

  Ground at(double x, double z) const;
  float height(double x, double z) const { return at(x, z).height; }
  pv::float3 normal(double x, double z, double reach) const;
  // 0 in a meadow and above the treeline, 1 in a wood.
  float wood(double x, double z) const;
  float roadDistance(double x, double z) const { return ownRoad_.distance(x, z); }  // the ridden road only
  // The same with what leads on from its ends.
  float asphaltDistance(double x, double z) const {
    return std::min(ownRoad_.distance(x, z), leadingOn_.distance(x, z));
  }
  // To the next place that needs small triangles: the ridden road, or what a feature made.
  float detailDistance(double x, double z) const;
  const Stream* stream() const { return stream_; }  // may be null
  // Metres over the lowest point of all roads: what grows changes with it.
  float aboveValley(float height) const { return height - valley_; }
  std::uint32_t seed() const { return seed_; }

 private:
  pv::double2 folded(double x, double z) const;

  RoadField roads_, ownRoad_, leadingOn_;
  std::uint32_t seed_;
  float valley_, treeline_, mountainsWithin_;
  bool lake_;
  std::vector<pv::double3> alps_;  // cleared of trees
  std::vector<std::unique_ptr<LandFeature>> features_;
  const Stream* stream_ = nullptr;  // one of them
};

// Refuses a road whose ground would rise above it, or whose legs come closer than 40 m: throws a text that
// names the place.
void checkRoad(const Preset& preset, const Land& land);

}  // namespace worldgen
