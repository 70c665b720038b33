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
constexpr float seamReach = .0128f, edgeReach = .040f;

// One garment on the atlas: what it knows about any point round and along it.
class Pattern {
 public:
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

  // Sleeves and legs are closed by a seam where nobody looks.
  float toOwnSeam(float2 at) const {
    if (garment() != Garment::sleeve && garment() != Garment::thigh) return seamReach;
    constexpr float girth = .42f;
    return std::fabs(at.x - .5f) * girth;
  }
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

  template <typename T>
  T mixOf(const std::vector<T>& values, float2 at) const {
    const Surface& s = piece_.surface;
    const std::size_t last = s.rows.size() - cap - 1;
    std::size_t row = cap;
    while (row + 1 < last && s.rows[row + 1].along < at.y) ++row;
    const std::size_t next = std::min(row + 1, last);
    const float between =
        pv::clamp01((at.y - s.rows[row].along) / std::max(s.rows[next].along - s.rows[row].along, 1e-6f));
    const float place = at.x * static_cast<float>(s.round);
    const std::size_t column = std::min(static_cast<std::size_t>(place), s.columns() - 2);
    const float beside = place - static_cast<float>(column);
    const auto value = [&](std::size_t r) {
      const std::size_t i = r * s.columns() + column;
      return pv::mix(values[i], values[i + 1], beside);
    };
    return pv::mix(value(row), value(next), between);
  }

  const Piece& piece_;
  const Chart chart_;
  std::vector<float3> upright_;
  std::vector<float> open_;
  float length_ = 0;
};

// How high the cloth lies, 0 to 1: it is taut along the back and creased where the body bends.
float foldAt(Garment garment, float2 at) {
  float creased = 0, creases = 1;  // how many from one end to the other
  switch (garment) {
    case Garment::jersey:  // across the waist, and below the arms
      creased = std::max(1 - pv::smoothstep01(at.y / .34f), .8f * pv::smoothstep01((at.y - .70f) / .2f));
      creases = 15;
      break;
    case Garment::sleeve:
      creased = .9f, creases = 4;
      break;
    case Garment::hips:
      creased = .7f, creases = 6;
      break;
    case Garment::thigh:  // towards the hip
      creased = 1 - pv::smoothstep01((at.y - .1f) / .5f), creases = 9;
      break;
    default:
      break;
  }
  // Aslant, and the same again after one turn round the body.
  const float turn = at.x * 2 * std::numbers::pi_v<float>, aside = std::cos(turn), slant = std::sin(turn);
  const float ridge = .7f * tools::valueNoise(1.5f * aside + 7, creases * at.y + 1.2f * slant, 72) +
                      .3f * tools::valueNoise(3 * aside + 9, 2.1f * creases * at.y + 2.4f * slant, 73);
  return .5f + creased * (ridge - .5f);
}

using Patterns = std::vector<Pattern>;

// Every point of the atlas belongs to the garment that is nearest.
const Pattern& patternAt(const Patterns& patterns, float2 p) {
  return *std::min_element(patterns.begin(), patterns.end(),
                           [&](const Pattern& a, const Pattern& b) { return a.outside(p) < b.outside(p); });
}

using Write = std::function<void(float2 place, std::uint8_t* texel)>;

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
      const long stored = std::lround(metres * pv::apparel::coordinateSteps) + 32768;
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
  const int reach = static_cast<int>(seamReach / texel) + 1;
  const int x = static_cast<int>(place.x * static_cast<float>(regions.width));
  const int y = static_cast<int>(place.y * static_cast<float>(regions.height));
  const std::uint8_t own = at(x, y);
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
    const float seam = std::min(toOtherPanel(regions, place), pattern.toOwnSeam(at));
    texel[0] = toByte(seam / seamReach);
    texel[1] = toByte(pattern.opennessAt(at));
    texel[2] = toByte(pattern.toEdge(at) / edgeReach);
    texel[3] = toByte(foldAt(pattern.garment(), at));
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
    for (const std::uint32_t i : trianglesOf(s)) {
      if (i / s.columns() < firstRow) continue;
      const float2 uv = chart.at(s.uv(i / s.columns(), i % s.columns()));
      corners.push_back({first + i, uv.x, uv.y});
    }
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
