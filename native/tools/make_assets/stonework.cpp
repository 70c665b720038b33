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

// Two metres of squared stone.
void makeMasonry(const std::string& folder) {
  constexpr Bond bond = {8, 5, 0.5, 140};
  Painter picture(size, size, Painter::Edges::Wrap);
  for (int y = 0; y < size; ++y) {
    for (int x = 0; x < size; ++x) {
      const double u = static_cast<double>(x) / size, v = static_cast<double>(y) / size;
      const Bond::Place place = bond.at(u, v);
      const double rough = 0.005 * (tools::fbm(u * 24, v * 24, 3, 141, 24) - 0.5);
      const double edge = std::min(place.beside, place.above) + rough;
      const float face = pv::smoothstep01(static_cast<float>((edge - 0.003) / 0.008));
      const float tone = 0.5f + 0.22f * tools::hashUnit(place.stone, place.course, 142) +
                         0.3f * (tools::fbm(u * 30, v * 30, 5, 143, 30) - 0.5f);
      const float warm = 0.05f * (tools::hashUnit(place.stone, place.course, 144) - 0.4f),
                  light = pv::mix(0.2f, tone, face);
      picture.blend(x, y, {light + warm, light, light - warm}, 1);
    }
  }
  save(picture, {150, 144, 132}, folder + "masonry.jpg");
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
