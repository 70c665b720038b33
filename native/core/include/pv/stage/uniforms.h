#pragma once
#include <cstddef>

#include "pv/math/matrix.h"
#include "pv/math/vector.h"

// The two constant blocks that every world shader reads, byte for byte as common/constants.hlsl declares them. A
// comment after a member names what its components hold, x to w. Colours are linear.
namespace pv {

// What a world with an environment of its own looks like. All zero: off.
struct EnvironmentUniforms {
  float4 tone;    // on, tangent of the sun's height, scale of the skyline map, exposure
  float4 air;     // density, power, amount, high cloud
  float4 mist;    // base, thickness, density, amount
  float4 zen;     // the sky overhead
  float4 hor;     // the sky at the horizon; w: the sun's light at the rider, 0 in a mountain's shadow
  float4 glow;    // the sky below the sun; w: saturation
  float4 sun;     // the sun's colour through leaves and in the sky; w: light through leaves
  float4 levels;  // treeline, snow line, dryness, warp
  // The palette. Each w is a parameter of its own material.
  float4 meadowLow, meadowHigh, dry, forestLow, forestHigh, rockLow, rockHigh, built, floorC, snow;
  float4 road;      // half width, edge line, its inset, repairs
  float4 roadLow;   // w: grain
  float4 roadHigh;  // w: cracks
  float4 dirt;      // w: raggedness
  float4 lineC;
  float4 centre;            // w: centre line, 0 none, 1 dashed, 2 double
  float4 tree;              // desaturation, the foot's shade, gain, cards lit from both sides (0 or 1)
  float4 cool, warm;        // the two ends of a stand's colour
  float4 coverBox, skyBox;  // x0, z0, 1 / width, 1 / depth, relative to the origin
  float4 fade;              // verge from, to; trees from, to; in metres, 0: to the horizon
};

// The sky of the real time. All zero: off.
struct NightUniforms {
  float4 eqX, eqY, eqZ;     // rows that turn an equatorial unit vector of J2000 into the scene
  float4 galX, galY, galZ;  // rows that turn a direction of the scene into galactic coordinates
  float4 moon;              // direction; angular radius in radians, 0: none
  float4 moonP;             // illuminated fraction, brightness, earthshine, halo
  float4 stars;             // faintest magnitude shown, strength, twinkle, size in pixels
  float4 mw;                // strength of the Milky Way
  float4 aurora;            // strength, azimuth from north through east, height of the crest, time
  float4 sun;               // direction of the real sun; weight of the day
  float4 head;              // headlight: position relative to the origin; intensity, 0: off
  float4 headDir;           // beam; range in metres
  float4 headP;  // cosines of the outer half angle, the inner angle and the spill; the spill's share
  float4 on;     // sky on, day 0 to night 1, share of the sky image, height of its sun in radians
};

struct FrameUniforms {
  float4x4 viewProj;  // from the world relative to origin
  float4 camPos;      // w: animation clock in seconds
  float4 camRight;    // w: tangent of half the vertical field of view
  float4 camUp;       // w: width / height
  float4 camFwd;      // w: where cards end, metres from the camera; they dissolve over the last 150; 0: never
  float4 sunDir;      // towards the sun
  float4 sunColor, hemiSky, hemiGround;  // times intensity / pi; sunColor.w: present light / world's own
  float4 fog;                            // w: density, exponential squared
  float4 atmColor;                       // w: density
  float4 atmSun;                         // w: glow
  float4 grade;                          // exposure, contrast, saturation, vignette
  float4 warm;                           // w: toe
  float4 misc;       // desaturation and strength of the atmosphere, viewport width, height
  float4 terrain;    // tile scale, detail fade near, far, ambient of cards
  float4 grassTint;  // w: light through leaves
  float4 grassMacro;
  float4 skyZenith;   // w: exposure of the sky
  float4 sky;         // sky image: turn about the zenith, intensity, present
  float4x4 shadowVP;  // into the sun's shadow map, depth 0 to 1
  float4x4 riderVP[4] = {
      {{}}, {{}}, {{}}, {{}}};  // into each rider's shadow tile, the local one first; zero: nobody
  float4 shadow;                // strength, 1 / size of the map, on, filter radius in texels
  float4 canopyXf;              // x0, z0, 1 / cell in metres, page size (0: one dense raster)
  float4 canopyPg;              // pages across, down (dense: width, height), 1 / texture width, 1 / height
  float4 canopyP;               // sky, dapple, gap, on
  float4 canopyP2;              // glow, fill from the sky, rows of the page table, size of a block
  float4 origin;                // static geometry is drawn relative to it
  float4 joint;                 // mask of a joint of stages: x0, z0, 1 / cell, cells across
  float4 jointRole;             // whose meshes are drawn (1 earlier, 2 later), on, the stage being ridden
  float4 art;                   // ground map: x0, z0, 1 / width, 1 / depth
  float4 artP;        // 0 off, 1 ground map, 2 far forest only; ground detail, 1 / canopy tile, forest detail
  float4 artFloor;    // w: amount; mode 2: tint of the canopy
  float4 artRock;     // w: weight; mode 2: far colour of the canopy
  float4 artSoil;     // of the shoulder
  float4 artVerge;    // mown
  float4 artCool;     // w: desaturation of trees
  float4 artWarm;     // w: brightness at a crown's foot
  float4 artMean[8];  // of the photographs: grass, rock, dirt, scree, canopy, verge, soil, litter
  EnvironmentUniforms e;
  NightUniforms n;
};

// What the five vectors mean is the material's business: the comment at the top of each shader says it.
struct DrawUniforms {
  float4 a, b, tint, c, e;
};

static_assert(sizeof(EnvironmentUniforms) == 480 && sizeof(NightUniforms) == 256);
static_assert(sizeof(FrameUniforms) == 1808 && sizeof(DrawUniforms) == 80);
static_assert(offsetof(FrameUniforms, sunDir) == 128 && offsetof(FrameUniforms, terrain) == 288);
static_assert(offsetof(FrameUniforms, shadowVP) == 368 && offsetof(FrameUniforms, riderVP) == 432);
static_assert(offsetof(FrameUniforms, shadow) == 688 && offsetof(FrameUniforms, origin) == 768);
static_assert(offsetof(FrameUniforms, artMean) == 944 && offsetof(FrameUniforms, e) == 1072);
static_assert(offsetof(FrameUniforms, n) == 1552);

}  // namespace pv
