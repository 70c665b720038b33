#pragma once
#include <vector>

#include "pv/base/json.h"
#include "pv/math/vector.h"
#include "shared/pack_writer.h"

namespace worldgen {

// A place with a level direction: x to the right of whoever looks along it, y up, z towards the viewer.
struct Spot {
  pv::double3 at;
  pv::double2 right = {1, 0};  // x, z; of length 1

  pv::double3 point(double x, double y, double z) const {
    return {at.x + right.x * x - right.y * z, at.y + y, at.z + right.y * x + right.x * z};
  }
  Spot moved(double x, double y, double z) const { return {point(x, y, z), right}; }
  Spot turned() const { return {at, {-right.y, right.x}}; }  // x is where z was
};

// Things made of boxes, as a package keeps them. What is added takes the material that was set last.
class StructureList {
 public:
  void use(int material) { material_ = material; }

  void box(const Spot& middle, pv::float3 half);
  void beam(pv::double3 from, pv::double3 to, float halfHeight, float halfWidth);  // a box that may slope
  void post(const Spot& foot, float radius, float height);
  void bar(const Spot& middle, float radius, float half);  // along x
  void tube(pv::double3 from, pv::double3 to, float radius);
  // Faces the viewer. offset: metres from the picture's left side to the panel's.
  void panel(const Spot& middle, float halfWidth, float halfHeight, float offset = 0);
  void quad(pv::double3 a, pv::double3 b, pv::double3 c, pv::double3 d);
  void slab(pv::double3 a, pv::double3 b, pv::double3 c,
            pv::double3 d);  // its picture runs on over neighbours

  // shift and lift move all of it, as they move the finished world.
  void write(const std::string& name, double shift, double lift, const pv::Json& meta,
             tools::PackWriter& pack);

 private:
  void addCorners(pv::double3 a, pv::double3 b, pv::double3 c, pv::double3 d, int kind);
  void add(pv::double3 middle, pv::double3 a, pv::double3 b, pv::float3 half, int kind, float offset = 0);

  int material_ = 0;
  std::vector<double> records_;
};

}  // namespace worldgen
