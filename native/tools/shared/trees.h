#pragma once

#include "shared/noise.h"
#include "shared/painter.h"

// Trees painted from the side, back to front, with light from the upper left. Sizes are pixels; foot is where
// the trunk meets the ground.
namespace trees {

// The kinds that stand along roads. Of each there are several pictures, named by an ending, or the eye would
// find the same tree again.
inline constexpr const char* kinds[] = {"scan-broadleaf-02", "scan-broadleaf-03", "birch-01", "golden",
                                        "clump-broadleaf-a", "spruce-01",         "fir-02",   "pine-01",
                                        "young-01",          "undergrowth-01",    "fallen-01"};
inline constexpr const char* individuals[] = {"", "-b", "-c"};

// What a tree is painted on: how it looks at noon and, where wanted, how much light gets to its leaves from the left,
// from above and from the right. The second picture may be smaller.
class Canvas {
 public:
  Canvas(tools::Painter& colour, tools::Painter* light = nullptr) : colour_(colour), light_(light) {}

  void leaf(pv::float2 centre, float length, float width, float angle, pv::float3 colour, pv::float3 light);
  void stroke(pv::float2 from, pv::float2 to, float startRadius, float endRadius, pv::float3 startColour,
              pv::float3 endColour, pv::float3 light, float cover = 1);
  void blend(int x, int y, pv::float3 colour, pv::float3 light, float cover);

  int width() const { return colour_.width(); }
  int height() const { return colour_.height(); }
  operator tools::Painter&() const { return colour_; }  // for what has no light of its own

 private:
  float share() const;  // of the first picture's size

  tools::Painter& colour_;
  tools::Painter* light_;
};

struct Broadleaf {
  float height = 500;
  float crownWidth = 400;
  float crownFrom = 0.2f;     // where leaves begin, as a share of the height
  float trunkWidth = 0.017f;  // share of the height
  float leaf = 2.4f;          // half length of a leaf
  float airy = 0;             // 0 dense, 1 thin: sky shows through
  int lobes = 46;             // how finely the crown is divided
  pv::float3 dark = {0.120f, 0.155f, 0.070f};
  pv::float3 light = {0.435f, 0.515f, 0.245f};
  pv::float3 bark = {0.370f, 0.320f, 0.260f};
  bool whiteBark = false;
  float boughHeight = 0.72f;  // of a bough, as a share of its width
  bool needles = false;       // instead of leaves
  // What tells one kind from another at a distance. All are shares of the crown's height.
  float widest = 0.42f;  // where the crown is
  float round = 2.3f;    // its outline: below 2 pointed, above full
  float leader = 0.55f;  // how far up it is one stem
  float hang = 0;        // how far twigs hang
  float lean = 0;        // of the stem, in pixels; chance gives it
};
void paintBroadleaf(Canvas picture, pv::float2 foot, const Broadleaf& tree, tools::Random& random);

struct Conifer {
  float height = 500;
  float width = 300;
  float crownFrom = 0.06f;
  float droop = 0.30f;   // how far a branch sinks, as a share of its length
  float narrow = 0.85f;  // exponent of the outline: below 1 fuller, above 1 slimmer at the top
  pv::float3 dark = {0.090f, 0.120f, 0.070f};
  pv::float3 light = {0.375f, 0.440f, 0.240f};
  pv::float3 bark = {0.330f, 0.260f, 0.205f};
};
void paintConifer(Canvas picture, pv::float2 foot, const Conifer& tree, tools::Random& random);

// Flat boughs of needles high on a reddish stem. Size it like any other.
Broadleaf pine();

}  // namespace trees
