#pragma once
#include <array>
#include <vector>

#include "make_assets/rider/loft.h"
#include "make_assets/rider/skeleton.h"

namespace rider {

// In the order of the file, which all levels of detail share. The program knows them by their names.
enum class Material { cloth, hat, bicycle, shoes, head, arm, leg, glass };
constexpr std::array<const char*, 8> materialNames = {
    "cloth", "hat", "bicycle", "shoes", "Std_Skin_Head", "Std_Skin_Arm", "Std_Skin_Leg", "glass"};

// How finely a level is made.
struct Detail {
  float spacing;                // between rings of the body, metres
  int body, small, tube, hoop;  // points round a body, a small part, a tube; parts of a wheel's ring
  int spokes;
  bool smallParts;  // fingers, cogs: what nobody sees from afar
  bool fine() const { return spacing < .02f; }
};

// A rectangle of a material's picture; u runs round the surface, v along it.
struct Chart {
  float u0 = 0, v0 = 0, u1 = 1, v1 = 1;
  pv::float2 at(pv::float2 p) const { return {u0 + (u1 - u0) * p.x, v0 + (v1 - v0) * p.y}; }
};

// Which joints a vertex follows.
struct Hold {
  int first = 0, second = 0, third = 0;
  float share = 0, thirdShare = 0;  // of the second beside the first, and of the third beside both
};

// What a piece of cloth is part of; none: not cloth.
enum class Garment { none, hips, thigh, jersey, sleeve, glove, sock };

using Paint = pv::float3 (*)(float around, float along);

struct Piece {
  Material material = Material::cloth;
  Surface surface;
  std::vector<Hold> holds;  // one a vertex
  Chart chart;
  Garment garment = Garment::none;
  Paint paint = nullptr;  // none: its part of the picture is painted elsewhere
  pv::float2 (*unwrap)(pv::float3, pv::float3) = nullptr;  // from place and normal, instead of the chart
  pv::float3 moved;  // from where it was drawn, which is the place that unwrap knows
};

using Pieces = std::vector<Piece>;

// Every row follows the joint whose bone it lies along and changes over within 4 cm of the next.
std::vector<Hold> holdsAlong(const Surface& surface, const std::vector<int>& joints);
std::vector<Hold> holdAll(const Surface& surface, int joint);
// Near the hips cloth and flesh follow the thighs little by little, whatever piece they belong to: so no seam
// opens when the legs go round.
void yieldToThighs(const Surface& surface, std::vector<Hold>& holds);

void addBody(Pieces& pieces, const Detail& detail);
void addBicycle(Pieces& pieces, const Detail& detail);

// The bodies that darken what is near them.
std::vector<std::vector<Ring>> shadingBodies();

}  // namespace rider
