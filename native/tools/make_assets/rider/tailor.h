#pragma once
#include <vector>

#include "make_assets/rider/piece.h"

namespace rider {

// The cloth atlas is this wide and high, in metres of cloth.
constexpr float atlasMetres = 1.45f;

// Where a garment lies on the atlas, as shares of it. Left and right ones have places of their own.
Chart atlasChart(const Piece& piece);

// Where each vertex of a garment is when the rider stands upright with hanging arms: x to the right, y up
// from the seat, z ahead. Patterns and texts lie in this space, so they run on from one garment to the next.
std::vector<pv::float3> standingUpright(const Piece& piece);

// --- the measures of garments in that space ---
constexpr float jerseyHem = .150f, jerseyTop = .774f, shortsTop = .190f;

// The panels of the clothes, in the order of their numbers.
enum class Panel : unsigned char {
  front,
  back,
  sides,
  shoulders,
  collar,
  hem,
  zipper,
  sleeves,
  cuffs,
  bibs,
  grippers,
  gloves,
  socks
};
Panel panelAt(Garment garment, float around, float along);

}  // namespace rider
