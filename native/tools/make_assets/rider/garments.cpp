/*
 * Paints the atlas that the clothes share, as pictures of regions, body coordinates and material,
 * and lists where on it the corners of the cloth lie. writeGarments makes a Pattern for each
 * garment of the first level. For a texel, patternAt picks the nearest Pattern, aroundAlong turns
 * the place into shares round and along the garment, and the Pattern answers from its surface or
 * from formulas in metres. The heights of creaseAt feed both the fold and the shading of the
 * material. Regions must be painted before the material, which measures its seams on that picture.
 */
#include "make_assets/rider/garments.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <numbers>
#include <stdexcept>

#include "make_assets/rider/fabrics.h"
#include "make_assets/rider/shade.h"
#include "make_assets/rider/tailor.h"
#include "pv/apparel/garment_map.h"
#include "pv/base/parallel.h"
#include "shared/noise.h"

namespace rider {
namespace {

using pv::float2, pv::float3;
using pv::apparel::GarmentImage;

// Ways on the atlas are stored as bytes, which end at these lengths.
constexpr float seamReach = .0128f, edgeReach = .040f, foldReach = .008f;

// Creases that run round the body, a few centimetres apart; 0 to 1.
float creases(float turns, float metres, float apart, std::uint32_t seed) {
  // The noise is read by cosine and sine of the turn, so 0 and 1 turn give the same crease and
  // none breaks off where the surface closes.
  const float turn = turns * 2 * std::numbers::pi_v<float>, aside = std::cos(turn), slant = std::sin(turn);
  const float place = metres / apart + .5f * slant;
  // Folding the noise about its middle makes narrow crests: a value of .5 gives ridge 0 and so the
  // full .75 below.
  const float ridge = std::fabs(2 * tools::valueNoise(1.6f * aside + 7, place + .6f * aside, seed) - 1);
  return .75f * (1 - ridge) + .25f * tools::valueNoise(4 * aside + 9, 2.3f * place + slant, seed + 1);
}

// Pulls that spread from a point where cloth is held, as below an arm.
float pulls(float2 way, float rays, float reach, std::uint32_t seed) {
  // The noise runs mainly with the angle, so its crests spread like rays, and the distance bends
  // them. They begin 2 cm from the held point, have faded in at 7 cm, and are gone at reach.
  const float away = std::hypot(way.x, way.y), angle = std::atan2(way.y, way.x);
  const float bent = rays * angle / std::numbers::pi_v<float> + 5 + 2.5f * away / reach;
  const float ridge = std::fabs(2 * tools::valueNoise(bent, 1.2f * away / reach, seed) - 1);
  return (1 - ridge) * pv::smoothstep01((away - .02f) / .05f) * (1 - pv::smoothstep01(away / reach));
}

// Takes the shorter way round: .99 turns seen from .01 gives .98 - 1 = -.02, which is -1.9 cm on a
// girth of .95 m, instead of almost a whole girth.
float2 wayFrom(float2 held, float around, float metres, float girth) {
  const float aside = around - held.x;
  return {(aside - std::round(aside)) * girth, metres - held.y};
}

// How high the cloth stands, in metres: it is taut along the back and creased where the body bends.
float creaseAt(Garment garment, float around, float metres) {
  // 1 at the middle, 0 from reach onwards, both in turns. The distance is taken either way round,
  // so .95 lies only .05 from a middle of 0.
  const auto at = [&](float middle, float reach) {
    const float away = std::fabs(around - middle);
    return 1 - pv::smoothstep01(std::min(away, 1 - away) / reach);
  };
  switch (garment) {
    case Garment::jersey: {
      const float side = std::max(at(0, .16f), at(.5f, .16f)), belly = at(.25f, .22f), back = at(.75f, .2f);
      // 1 up to a height of 30 cm and 0 from 46 cm, so creases higher up keep 35 % of their depth.
      const float waist = 1 - pv::smoothstep01((metres - .30f) / .16f);
      float out =
          .0062f * std::max(side * .9f, belly) * (.35f + .65f * waist) * creases(around, metres, .036f, 72);
      out += .0036f * back * std::exp(-std::pow((metres - .315f) / .035f, 2.0f)) *
             creases(around, metres, .020f, 74);
      // Long drapes from each shoulder blade to the other side's pocket.
      for (const float way : {-1.0f, 1.0f}) {
        // The sign mirrors the slant about the middle of the back, at .75 turns. It also moves the
        // noise below, so the two sides are not copies of each other.
        const float aslant = (around - .75f) * way + .42f * (metres - .44f);
        out += .0040f * back * std::exp(-std::pow((metres - .44f) / .085f, 2.0f)) *
               pv::smoothstep01(2 * tools::valueNoise(aslant * 24 + 5, metres * 5 + way, 81) - .6f);
      }
      for (const float2 armpit : {float2{-.01f, .610f}, float2{.51f, .610f}})
        out += .0075f * pulls(wayFrom(armpit, around, metres, .95f), 11, .27f, 75);
      // The zip stands out, with its teeth in a groove.
      constexpr float girth = .95f;
      // Creases die out towards the zip, from 16 mm away to 4 mm, so that they don't cross it. The
      // zip itself rises between .5 and 2.5 mm from the middle, which leaves the groove, and falls
      // off between 5 and 8 mm.
      const float zip = std::fabs(around - .25f) * girth;
      return out * pv::smoothstep01((zip - .004f) / .012f) +
             .0022f * (1 - pv::smoothstep01((zip - .005f) / .003f)) *
                 pv::smoothstep01((zip - .0005f) / .002f);
    }
    case Garment::sleeve:
      return .0066f * pulls(wayFrom({.46f, .11f}, around, metres, .36f), 7, .20f, 76) +
             .0044f * at(.40f, .50f) * creases(around, metres, .030f, 77);
    case Garment::sock:
      return .0034f * pv::smoothstep01((metres - .055f) / .05f) * creases(around, metres, .020f, 80);
    case Garment::hips:
      return .0022f * creases(around, metres, .045f, 78);
    case Garment::thigh:  // towards the hip, and a little where the leg bends
      return (.0052f * at(.75f, .3f) * (1 - pv::smoothstep01((metres - .08f) / .14f)) +
              .0036f * at(.25f, .3f) * (1 - pv::smoothstep01((metres - .20f) / .12f))) *
             creases(around, metres, .030f, 79);
    default:
      return 0;
  }
}

// One garment on the atlas: what it knows about any point round and along it.
class Pattern {
 public:
  // Openness is worked out once for each point of the surface and later only mixed. The length
  // follows the centres of the rows and leaves out the rows of both end faces, as mixOf does, so
  // that a share along the garment means cloth only.
  Pattern(const Piece& piece, const Shade& shade)
      : piece_(piece), chart_(atlasChart(piece)), upright_(standingUpright(piece)) {
    const Surface& s = piece.surface;
    for (std::size_t i = 0; i < s.positions.size(); ++i)
      open_.push_back(shade.openness(s.positions[i], s.normals[i]));
    for (std::size_t row = cap; row + 1 + cap < s.rows.size(); ++row)
      length_ += pv::length(s.rows[row + 1].centre - s.rows[row].centre);
  }

  Garment garment() const { return piece_.garment; }

  // How far a point of the atlas lies outside.
  float outside(float2 p) const {
    const float x = std::max({chart_.u0 - p.x, p.x - chart_.u1, 0.0f});
    const float y = std::max({chart_.v0 - p.y, p.y - chart_.v1, 0.0f});
    return std::hypot(x, y);
  }
  // Beyond its sides a garment goes on round the body, so that smaller copies of the atlas show no seam
  // there.
  float2 aroundAlong(float2 p) const {
    const float around = (p.x - chart_.u0) / (chart_.u1 - chart_.u0);
    return {around - std::floor(around), pv::clamp01((p.y - chart_.v0) / (chart_.v1 - chart_.v0))};
  }

  float3 uprightAt(float2 at) const { return mixOf(upright_, at); }
  float opennessAt(float2 at) const { return mixOf(open_, at); }

  // Shares count from the garment's own start. The jersey adds jerseyHem, so that the fixed
  // heights in creaseAt and toPocket are measured from the same zero.
  float metresAt(float2 at) const { return at.y * length_ + (garment() == Garment::jersey ? jerseyHem : 0); }
  float foldAt(float2 at) const { return creaseAt(garment(), at.x, metresAt(at)); }

  // Compares the fold with the higher of its neighbours 9 mm up and down. A fold of 2 mm beside
  // one of 4 mm gives .25 and .5, so 1.6 * .25 = .4 of the light is lost. Crests lose nothing this
  // way, and the limit of .8 keeps a fifth of the light in the deepest place.
  float hollowAt(float2 at) const {
    const float fold = foldAt(at) / foldReach,
                near = std::max(creaseAt(garment(), at.x, metresAt(at) + .009f),
                                creaseAt(garment(), at.x, metresAt(at) - .009f)) /
                       foldReach;
    const float pocket = garment() == Garment::jersey ? 1 - pv::smoothstep01(toPocket(at) / .006f) : 0;
    return std::min(1.6f * std::max(near - fold, 0.0f) + .55f * pocket, .8f);
  }

  // Sleeves and legs are closed by a seam where nobody looks.
  float toOwnSeam(float2 at) const {
    // seamReach means no seam near, since the stored way ends there. Returning it leaves the
    // result to the borders between panels.
    if (garment() == Garment::jersey) return toPocket(at);
    if (garment() == Garment::hips) return toSeatSeam(at);
    if (garment() != Garment::sleeve && garment() != Garment::thigh) return seamReach;
    constexpr float girth = .42f;
    return std::fabs(at.x - .5f) * girth;
  }
  // The seat's middle, and a panel that widens from the saddle to the waist.
  float toSeatSeam(float2 at) const {
    constexpr float girth = .85f;
    // In turns: .06 at the start and .12 at the end, which is 5.1 cm and 10.2 cm on this girth to
    // either side of the middle.
    const float aside = std::fabs(at.x - .75f), panel = .060f + .060f * at.y * at.y;
    return std::min({aside * girth, std::fabs(aside - panel) * girth, seamReach});
  }
  // Three pockets on the back: their openings, and the seams between them.
  float toPocket(float2 at) const {
    constexpr float girth = .95f, opening = .300f, half = .135f, middle = .046f;
    const float aside = std::fabs(at.x - .75f), metres = metresAt(at);
    if (aside > half + seamReach) return seamReach;
    // The opening bows down towards its ends: at half, .135 turns out, it lies .5 * .135 * .135 m,
    // or about 9 mm, lower than in the middle.
    const float above = metres - opening + .5f * aside * aside;
    // The upright seams stand at .046 and .135 turns on both sides, which makes three pockets.
    // They end at the opening: above it, the height over it counts as distance too.
    const float across = std::min(std::fabs(aside - middle), std::fabs(aside - half)) * girth;
    return std::min(std::hypot(above, std::max(aside - half, 0.0f) * girth),
                    std::hypot(across, std::max(above, 0.0f)));
  }
  // Names only ends where cloth meets skin or another garment openly. Sleeves and thighs start
  // inside the trunk, so their start doesn't count, and garments without such an end answer
  // edgeReach, the farthest that is stored.
  float toEdge(float2 at) const {
    const float toStart = at.y * length_, toEnd = (1 - at.y) * length_;
    switch (garment()) {
      case Garment::jersey:
        return std::min(toStart, toEnd);
      case Garment::sleeve:
      case Garment::thigh:
        return toEnd;
      case Garment::glove:
      case Garment::sock:
        return toStart;
      default:
        return edgeReach;
    }
  }

 private:
  static constexpr std::size_t cap = 2;  // rows of each end's face

  // Mixes values kept for each surface point, first between two columns and then between two rows.
  // values must be in the order of the surface's positions. The end faces are skipped, because
  // their points lie across the opening and not along the cloth.
  template <typename T>
  T mixOf(const std::vector<T>& values, float2 at) const {
    const Surface& s = piece_.surface;
    const std::size_t last = s.rows.size() - cap - 1;
    std::size_t row = cap;
    while (row + 1 < last && s.rows[row + 1].along < at.y) ++row;
    const std::size_t next = std::min(row + 1, last);
    // The lower limit keeps two rows at the same place, or the last row paired with itself, from
    // dividing by zero.
    const float between =
        pv::clamp01((at.y - s.rows[row].along) / std::max(s.rows[next].along - s.rows[row].along, 1e-6f));
    const float place = at.x * static_cast<float>(s.round);
    // A row repeats its first point at the end, so there is one column more than steps round. At a
    // share of 1 the limit picks the last pair, with beside at 1, and column + 1 stays within the
    // row.
    const std::size_t column = std::min(static_cast<std::size_t>(place), s.columns() - 2);
    const float beside = place - static_cast<float>(column);
    const auto value = [&](std::size_t r) {
      const std::size_t i = r * s.columns() + column;
      return pv::mix(values[i], values[i + 1], beside);
    };
    return pv::mix(value(row), value(next), between);
  }

  // Only referred to, so the pieces must outlive the Pattern and must not move while it is used.
  const Piece& piece_;
  const Chart chart_;
  std::vector<float3> upright_;
  std::vector<float> open_;
  float length_ = 0;
};

using Patterns = std::vector<Pattern>;

// Every point of the atlas belongs to the garment that is nearest.
const Pattern& patternAt(const Patterns& patterns, float2 p) {
  // A point inside a chart is 0 away, so its own garment wins, and the first one wins a tie. The
  // gaps are filled as well, which keeps smaller copies of the picture from mixing in an empty
  // colour. patterns must not be empty.
  return *std::min_element(patterns.begin(), patterns.end(),
                           [&](const Pattern& a, const Pattern& b) { return a.outside(p) < b.outside(p); });
}

using Write = std::function<void(float2 place, std::uint8_t* texel)>;

// Calls write for the middle of each texel, with rows running in parallel. write must therefore
// change nothing but its own texel and may only read what it shares with other calls.
GarmentImage paint(int size, int channels, int bytesPerChannel, const Write& write) {
  GarmentImage image = {size, size, channels, bytesPerChannel, 1, {}};
  const auto texelBytes = static_cast<std::size_t>(channels * bytesPerChannel);
  image.bytes.resize(static_cast<std::size_t>(size) * static_cast<std::size_t>(size) * texelBytes);
  pv::parallelFor(size, [&](int y) {
    for (int x = 0; x < size; ++x) {
      const float2 place = {(static_cast<float>(x) + .5f) / static_cast<float>(size),
                            (static_cast<float>(y) + .5f) / static_cast<float>(size)};
      write(place, &image.bytes[static_cast<std::size_t>(y * size + x) * texelBytes]);
    }
  });
  return image;
}

GarmentImage paintRegions(const Patterns& patterns) {
  return paint(2048, 1, 1, [&](float2 place, std::uint8_t* texel) {
    const Pattern& pattern = patternAt(patterns, place);
    const float2 at = pattern.aroundAlong(place);
    *texel = static_cast<std::uint8_t>(panelAt(pattern.garment(), at.x, at.y));
  });
}

GarmentImage paintCoords(const Patterns& patterns) {
  return paint(512, 4, 2, [&](float2 place, std::uint8_t* texel) {
    const Pattern& pattern = patternAt(patterns, place);
    const float3 p = pattern.uprightAt(pattern.aroundAlong(place));
    for (const float metres : {p.x, p.y, p.z}) {
      // Moves 0 to the middle of 16 bits, so that places on both sides of it fit. A coordinate of
      // 0 becomes 32768, stored low byte first as 0 and 128. The fourth channel is left at zero.
      const long stored = std::lround(metres * pv::apparel::coordinateSteps) + 32768;
      // Without the limit, a place too far out would wrap round to the opposite end of the range.
      const long kept = std::clamp(stored, 0L, 65535L);
      *texel++ = static_cast<std::uint8_t>(kept & 255);
      *texel++ = static_cast<std::uint8_t>(kept >> 8);
    }
  });
}

// The way to the nearest panel of another number, in metres.
float toOtherPanel(const GarmentImage& regions, float2 place) {
  const auto at = [&](int x, int y) {
    x = std::clamp(x, 0, regions.width - 1), y = std::clamp(y, 0, regions.height - 1);
    return regions.bytes[static_cast<std::size_t>(y * regions.width + x)];
  };
  const float texel = atlasMetres / static_cast<float>(regions.width);
  // Rounded down and one added, so the square of texels covers the whole of seamReach. The cost
  // grows with the square of this number, for each texel of the material.
  const int reach = static_cast<int>(seamReach / texel) + 1;
  const int x = static_cast<int>(place.x * static_cast<float>(regions.width));
  const int y = static_cast<int>(place.y * static_cast<float>(regions.height));
  const std::uint8_t own = at(x, y);
  // Also the answer when the square holds a single panel, so the result never exceeds seamReach.
  float nearest = seamReach;
  for (int dy = -reach; dy <= reach; ++dy)
    for (int dx = -reach; dx <= reach; ++dx)
      if (at(x + dx, y + dy) != own)
        nearest = std::min(nearest, texel * std::hypot(static_cast<float>(dx), static_cast<float>(dy)));
  return nearest;
}

GarmentImage paintMaterial(const Patterns& patterns, const GarmentImage& regions) {
  const auto toByte = [](float share) {
    return static_cast<std::uint8_t>(std::lround(255 * pv::clamp01(share)));
  };
  return paint(1024, 4, 1, [&](float2 place, std::uint8_t* texel) {
    const Pattern& pattern = patternAt(patterns, place);
    const float2 at = pattern.aroundAlong(place);
    // The nearer of two kinds of seam: borders seen in the regions picture, and seams that run
    // within a panel, which that picture can't show. 0 is on the seam and 255 is seamReach or
    // farther.
    const float seam = std::min(toOtherPanel(regions, place), pattern.toOwnSeam(at));
    texel[0] = toByte(seam / seamReach);
    const float fold = pattern.foldAt(at) / foldReach;
    // Light reaches the ground between creases less, and what lies behind a pocket's edge.
    texel[1] = toByte(pattern.opennessAt(at) * (1 - pattern.hollowAt(at)));
    texel[2] = toByte(pattern.toEdge(at) / edgeReach);
    // Folds that add up to more than foldReach are cut off at 255 by toByte.
    texel[3] = toByte(fold);
  });
}

std::vector<pv::apparel::UvPoint> cornersOf(const Pieces& pieces) {
  std::vector<pv::apparel::UvPoint> corners;
  std::uint32_t first = 0;
  for (const Piece& piece : pieces) {
    if (piece.material != Material::cloth) continue;
    const Surface& s = piece.surface;
    const Chart chart = atlasChart(piece);
    // The face that closes a limb inside the trunk would only bend the light on what comes out of it.
    const bool limb = piece.garment == Garment::sleeve || piece.garment == Garment::thigh;
    const std::size_t firstRow = limb ? 2 : 0;
    // Goes through the triangles' corners, so a point is listed as often as triangles use it.
    for (const std::uint32_t i : trianglesOf(s)) {
      if (i / s.columns() < firstRow) continue;
      const float2 uv = chart.at(s.uv(i / s.columns(), i % s.columns()));
      corners.push_back({first + i, uv.x, uv.y});
    }
    // Points are numbered through the cloth pieces in their order, those of skipped rows included.
    // If the first piece has 100 points, point 3 of the second is 103. Other materials don't
    // count, so the numbers fit only a mesh that joins the cloth in this same order.
    first += static_cast<std::uint32_t>(s.positions.size());
  }
  return corners;
}

void write(const std::string& folder, const char* name, const pv::Bytes& bytes) {
  const std::string path = pv::joinPath(folder, name);
  pv::makeParentDirs(path);
  if (!pv::writeFile(path, bytes.data(), bytes.size())) throw std::runtime_error("cannot write " + path);
}

}  // namespace

// The pictures are drawn from the first level alone, which must exist; the other levels add only
// their corners. A file that can't be written ends the run by an exception, and the files before
// it stay.
void writeGarments(const std::string& folder, const std::vector<Pieces>& levels) {
  const Shade shade;
  Patterns patterns;
  for (const Piece& piece : levels[0])
    if (piece.garment != Garment::none) patterns.emplace_back(piece, shade);
  const GarmentImage regions = paintRegions(patterns);
  write(folder, "regions.pvt", writeGarmentImage(regions));
  write(folder, "coords.pvt", writeGarmentImage(paintCoords(patterns)));
  write(folder, "material.pvt", writeGarmentImage(paintMaterial(patterns, regions)));
  write(folder, "detail.pvt", writeGarmentImage(fabricTiles()));
  std::vector<std::vector<pv::apparel::UvPoint>> corners;
  for (const Pieces& pieces : levels) corners.push_back(cornersOf(pieces));
  write(folder, "cloth-uv.bin", pv::apparel::writeClothUv(corners));
}

}  // namespace rider
