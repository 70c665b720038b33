#include "make_assets/stonework.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "shared/noise.h"
#include "shared/tiling.h"

namespace {
using tools::Painter;

constexpr int size = 1024;

// Stones side by side in courses, each course begun half a stone further on.
struct Bond {
  int courses, stones;
  double uneven;  // how far a joint may lie off its place, as a share of a stone
  std::uint32_t seed;

  struct Place {
    double beside, above;  // to the nearest joint in the course, and to the nearest course
    int stone, course;
  };
  Place at(double u, double v) const {
    const int course = static_cast<int>(v * courses);
    int stone = -1;
    while (joint(course, stone + 1) <= u) ++stone;
    return {
        std::min(u - joint(course, stone), joint(course, stone + 1) - u),
        std::min(v - static_cast<double>(course) / courses, static_cast<double>(course + 1) / courses - v),
        (stone + stones) % stones, course};
  }

 private:
  double joint(int course, int stone) const {  // where a stone begins
    const int wrapped = (stone + stones) % stones, turns = (stone - wrapped) / stones;
    return turns +
           (wrapped + 0.5 * (course % 2) + uneven * (tools::hashUnit(wrapped, course, seed) - 0.5)) / stones;
  }
};

void save(Painter& picture, pv::float3 mean, const std::string& file) {
  tools::evenOut(picture);
  tools::setMean(picture, mean);
  picture.saveJpeg(file, 91);
}

}  // namespace

// Two metres of a wall that a mason laid from field stones, lit from above as it mostly is.
void makeMasonry(const std::string& folder) {
  constexpr Bond bond = {9, 5, 0.72, 140};
  Painter picture(size, size, Painter::Edges::Wrap);
  const auto wave = [](double at, int cells, std::uint32_t seed) {
    return tools::fbm(at, at + 0.3, 2, seed, cells) - 0.5;
  };
  for (int y = 0; y < size; ++y) {
    for (int x = 0; x < size; ++x) {
      const double u = static_cast<double>(x) / size, v = static_cast<double>(y) / size;
      // No course is level, and none as high as the next one.
      const double bentV =
          v + 0.030 * (tools::fbm(u * 5, v * 3, 2, 145, 15) - 0.5) + 0.05 * wave(v * 4, 4, 146);
      const double bentU = u + 0.022 * (tools::fbm(u * 9, v * 9, 2, 147, 9) - 0.5);
      const double inV = bentV - std::floor(bentV), inU = bentU - std::floor(bentU);
      const Bond::Place place = bond.at(inU, inV);
      const auto own = [&](std::uint32_t seed) { return tools::hashUnit(place.stone, place.course, seed); };
      const double rough = 0.010 * (tools::fbm(u * 24, v * 24, 3, 141, 24) - 0.5);
      const auto edge = static_cast<float>(std::min(place.beside, place.above) + rough);
      const float face = pv::smoothstep01((edge - 0.0045f) / 0.0035f);
      const auto high = static_cast<float>(inV * bond.courses - place.course);  // 0 at a stone's upper side
      const float round = (1 - pv::smoothstep01((edge - 0.004f) / 0.022f)) * (0.5f - high);
      const float grain = tools::fbm(u * 34, v * 34, 5, 143, 34) - 0.5f;
      // Riders stop a metre before it: it is as rough as what lies on the wall.
      const float fine = tools::fbm(u * 230, v * 230, 3, 149, 230) - 0.5f;
      const float pits = pv::smoothstep01((tools::fbm(u * 96, v * 96, 3, 139, 96) - 0.60f) / 0.06f);
      const float tone =
          0.42f + 0.15f * own(142) + 0.26f * grain + 0.34f * fine + 0.20f * round - 0.13f * pits;
      const float warm = 0.065f * (own(144) - 0.10f);
      pv::float3 colour = {tone + warm, tone + 0.15f * warm, tone - warm};
      const float mortar = 0.30f + 0.16f * grain + 0.30f * fine;
      colour = pv::mix(pv::float3{mortar + 0.02f, mortar, mortar - 0.03f}, colour, face);
      const float moss =
          pv::smoothstep01((tools::fbm(u * 6, v * 6, 4, 148, 6) - 0.56f - 0.12f * face) / 0.10f);
      picture.blend(
          x, y, pv::mix(colour, pv::float3{0.25f, 0.29f, 0.14f} * (0.8f + grain + 1.6f * fine), 0.5f * moss),
          1);
    }
  }
  save(picture, {134, 128, 114}, folder + "masonry.jpg");
}

// Two metres of stone without a joint: what lies on a wall, and the flags of a footway.
void makeDressedStone(const std::string& folder) {
  Painter picture(size, size, Painter::Edges::Wrap);
  for (int y = 0; y < size; ++y) {
    for (int x = 0; x < size; ++x) {
      const double u = static_cast<double>(x) / size, v = static_cast<double>(y) / size;
      const float grain = tools::fbm(u * 210, v * 210, 3, 161, 210) - 0.5f;
      const float worn = tools::fbm(u * 6, v * 6, 4, 162, 6) - 0.5f;
      // Strokes of the chisel, all one way, and what weather has picked out of them.
      const float chisel = tools::fbm(u * 90, v * 12, 2, 164, 6) - 0.5f;
      const float pits = pv::smoothstep01((tools::fbm(u * 120, v * 120, 2, 165, 120) - 0.66f) / 0.08f);
      const float light = 0.48f + 0.26f * grain + 0.20f * worn + 0.10f * chisel - 0.12f * pits;
      const float lichen = pv::smoothstep01((tools::fbm(u * 26, v * 26, 5, 163, 26) - 0.64f) / 0.06f);
      const pv::float3 stone = {light + 0.015f, light, light - 0.03f};
      picture.blend(x, y, pv::mix(stone, pv::float3{0.58f, 0.57f, 0.46f}, 0.45f * lichen), 1);
    }
  }
  save(picture, {131, 126, 113}, folder + "dressed_stone.jpg");
}

// Two metres of weathered boards, whose grain runs along the picture.
void makeTimber(const std::string& folder) {
  Painter picture(size, size, Painter::Edges::Wrap);
  for (int y = 0; y < size; ++y) {
    for (int x = 0; x < size; ++x) {
      const double u = static_cast<double>(x) / size, v = static_cast<double>(y) / size;
      const double bent = v + 0.012 * (tools::fbm(u * 4, v * 4, 2, 171, 4) - 0.5);
      const float grain = tools::fbm(u * 4, bent * 128, 3, 172, 4) - 0.5f;
      const float crack = pv::smoothstep01((tools::fbm(u * 6, bent * 60, 2, 173, 6) - 0.68f) / 0.05f);
      const float light = 0.48f + 0.30f * grain - 0.16f * crack;
      picture.blend(x, y, {light + 0.02f, light, light - 0.03f}, 1);
    }
  }
  save(picture, {131, 126, 113}, folder + "timber.jpg");
}

// 2.4 m of a cobbled road: setts of 10 by 14 cm, worn round, with earth between them.
void makeSetts(const std::string& folder) {
  constexpr Bond bond = {24, 17, 0.3, 150};
  constexpr double corner = 0.014;  // shares of the tile
  std::vector<float> relief;
  relief.reserve(size * size);
  Painter picture(size, size, Painter::Edges::Wrap);
  for (int y = 0; y < size; ++y) {
    for (int x = 0; x < size; ++x) {
      const double u = static_cast<double>(x) / size, v = static_cast<double>(y) / size;
      const Bond::Place place = bond.at(u, v);
      const double rough = 0.004 * (tools::fbm(u * 60, v * 60, 3, 151, 60) - 0.5);
      const double inside =
          corner - std::hypot(std::max(corner - place.beside, 0.0), std::max(corner - place.above, 0.0)) +
          rough;
      const float round = std::sqrt(pv::clamp01(static_cast<float>((inside - 0.0015) / (corner - 0.0015))));
      const float grain = tools::fbm(u * 90, v * 90, 4, 152, 90) - 0.5f;
      const auto own = [&](std::uint32_t seed) { return tools::hashUnit(place.stone, place.course, seed); };
      relief.push_back(round * (0.85f + 0.15f * own(153)) + 0.10f * grain);
      const float face = pv::smoothstep01(round * 1.5f);
      const float tone = (0.46f + 0.20f * own(154) + 0.22f * grain) * (0.78f + 0.22f * round);
      const float warm = pv::mix(0.035f, 0.035f * own(155), face), light = pv::mix(0.21f, tone, face);
      picture.blend(x, y, {light + warm, light, light - warm}, 1);
    }
  }
  save(picture, {127, 124, 118}, folder + "cobblestone05_diff.jpg");
  tools::saveNormals(folder + "cobblestone05_nor.jpg", size, 5,
                     [&](int x, int y) { return relief[static_cast<std::size_t>(y * size + x)]; });
}
