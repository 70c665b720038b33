#pragma once
#include <cstdint>

#include "shared/noise.h"
#include "shared/painter.h"

// Trees painted from the side, back to front, with light from the upper left. Sizes are pixels; foot is where
// the trunk meets the ground.
namespace trees {

struct Broadleaf {
  float height = 500;
  float crownWidth = 400;
  float crownFrom = 0.2f;     // where leaves begin, as a share of the height
  float trunkWidth = 0.021f;  // share of the height
  float leaf = 3.2f;          // half length of a leaf
  float airy = 0;             // 0 dense, 1 thin: sky shows through
  int lobes = 46;
  pv::float3 dark = {0.085f, 0.120f, 0.050f};
  pv::float3 light = {0.430f, 0.500f, 0.205f};
  pv::float3 bark = {0.230f, 0.190f, 0.150f};
  bool whiteBark = false;
};
void paintBroadleaf(tools::Painter& picture, pv::float2 foot, const Broadleaf& tree, tools::Random& random);

struct Conifer {
  float height = 500;
  float width = 300;
  float crownFrom = 0.06f;
  float droop = 0.30f;   // how far a branch sinks, as a share of its length
  float narrow = 0.85f;  // exponent of the outline: below 1 fuller, above 1 slimmer at the top
  pv::float3 dark = {0.055f, 0.080f, 0.045f};
  pv::float3 light = {0.300f, 0.365f, 0.180f};
  pv::float3 bark = {0.200f, 0.155f, 0.120f};
};
void paintConifer(tools::Painter& picture, pv::float2 foot, const Conifer& tree, tools::Random& random);

// A pine: flat clouds of needles high on a reddish stem.
void paintPine(tools::Painter& picture, pv::float2 foot, float height, float width, tools::Random& random);

}  // namespace trees
