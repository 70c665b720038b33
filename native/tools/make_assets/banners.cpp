// Printed cloth of a finish: over the road, on its barriers and on its flags.
#include <algorithm>
#include <cmath>
#include <cstring>
#include <string>
#include <string_view>
#include <vector>

#include "pv/base/file.h"
#include "shared/noise.h"
#include "shared/painter.h"

namespace {
using pv::float2;
using pv::float3;
using tools::Painter;

constexpr float3 ink = {0.07f, 0.09f, 0.12f}, chalk = {0.93f, 0.93f, 0.90f}, red = {0.74f, 0.11f, 0.10f},
                 orange = {0.93f, 0.46f, 0.16f}, blue = {0.10f, 0.24f, 0.48f}, teal = {0.06f, 0.42f, 0.42f};

// Strokes in a box of 4 by 6, y downward.
using Letter = std::vector<std::vector<float2>>;
Letter letterOf(char name) {
  switch (name) {
    case 'A':
      return {{{0, 6}, {2, 0}, {4, 6}}, {{0.7f, 4}, {3.3f, 4}}};
    case 'E':
      return {{{3.7f, 0}, {0, 0}, {0, 6}, {3.7f, 6}}, {{0, 3}, {3.2f, 3}}};
    case 'F':
      return {{{0, 6}, {0, 0}, {3.6f, 0}}, {{0, 3}, {3, 3}}};
    case 'G':
      return {{{4, 1}, {3, 0}, {1, 0}, {0, 1}, {0, 5}, {1, 6}, {3, 6}, {4, 5}, {4, 3.2f}, {2.3f, 3.2f}}};
    case 'H':
      return {{{0, 0}, {0, 6}}, {{4, 0}, {4, 6}}, {{0, 3}, {4, 3}}};
    case 'I':
      return {{{2, 0}, {2, 6}}};
    case 'L':
      return {{{0, 0}, {0, 6}, {3.6f, 6}}};
    case 'N':
      return {{{0, 6}, {0, 0}, {4, 6}, {4, 0}}};
    case 'O':
      return {{{1, 0}, {3, 0}, {4, 1}, {4, 5}, {3, 6}, {1, 6}, {0, 5}, {0, 1}, {1, 0}}};
    case 'P':
      return {{{0, 6}, {0, 0}, {3, 0}, {4, 1}, {4, 2.4f}, {3, 3.4f}, {0, 3.4f}}};
    case 'R':
      return {{{0, 6}, {0, 0}, {3, 0}, {4, 1}, {4, 2.2f}, {3, 3.2f}, {0, 3.2f}}, {{2, 3.2f}, {4, 6}}};
    case 'S':
      return {{{4, 0.6f},
               {3, 0},
               {1, 0},
               {0, 1},
               {0, 2},
               {1, 3},
               {3, 3},
               {4, 4},
               {4, 5},
               {3, 6},
               {1, 6},
               {0, 5.4f}}};
    case 'T':
      return {{{0, 0}, {4, 0}}, {{2, 0}, {2, 6}}};
    case 'V':
      return {{{0, 0}, {2, 6}, {4, 0}}};
    case 'Z':
      return {{{0, 0}, {4, 0}, {0, 6}, {4, 6}}};
    default:
      return {};
  }
}

// across: the way that one reads; its letters are 6 units high.
void write(Painter& picture, std::string_view text, float2 middle, float unit, float2 across, float3 colour) {
  constexpr float apart = 6.6f, slant = 0.22f;
  const float2 down = {-across.y, across.x};
  float left = -0.5f * (apart * static_cast<float>(text.size()) - (apart - 4));
  for (const char name : text) {
    for (const std::vector<float2>& line : letterOf(name)) {
      for (std::size_t i = 0; i + 1 < line.size(); ++i) {
        const auto place = [&](float2 p) {
          return middle + across * ((left + p.x - slant * (p.y - 3)) * unit) + down * ((p.y - 3) * unit);
        };
        picture.stroke(place(line[i]), place(line[i + 1]), 0.62f * unit, 0.62f * unit, colour, colour);
      }
    }
    left += apart;
  }
}

// Cloth is never flat: soft folds between the places where it is tied.
void drape(Painter& picture, std::uint32_t seed) {
  picture.shadeAll([&](int x, int y) {
    return 0.86f + 0.30f * tools::fbm(x / 46.0 + y / 150.0, y / 90.0, 3, seed) -
           0.03f * static_cast<float>(y % 3 == 0);
  });
}

void makeFinishCloth(const std::string& folder) {
  constexpr int width = 1024, height = 128, square = 32;
  Painter picture(width, height);
  picture.fill(red);
  for (int y = 0; y < height; ++y) {
    for (int x = 0; x < width; ++x) {
      const int inward = std::min(x, width - 1 - x);
      if (inward < 6 * square) picture.blend(x, y, (inward / square + y / square) % 2 ? ink : chalk, 1);
    }
  }
  write(picture, "FINISH", {width / 2, height / 2}, 12, {1, 0}, chalk);
  picture.savePng(folder + "banner.png");
}

struct Print {
  const char* text;
  float3 ground, second, letters;
};
constexpr Print prints[] = {{"PELVANTIR", blue, orange, chalk},
                            {"ALLEZ", chalk, red, ink},
                            {"PELVANTIR", orange, ink, chalk},
                            {"GRAVEL", teal, chalk, chalk}};

// Four boards side by side, each as long as a barrier.
void makeBoards(const std::string& folder) {
  constexpr int width = 512, height = 176, number = 4;
  Painter picture(width * number, height);
  for (int i = 0; i < number; ++i) {
    const Print& print = prints[i];
    const int left = i * width;
    for (int y = 0; y < height; ++y) {
      for (int x = 0; x < width; ++x) {
        const int slanted = x + y / 2;
        const bool stripe = slanted < 74 || (slanted > 88 && slanted < 104) || slanted > width + 8;
        const bool hem = y < 5 || y >= height - 5;
        picture.blend(left + x, y, stripe ? print.second : print.ground * (hem ? 0.85f : 1.0f), 1);
      }
    }
    const float unit = std::strlen(print.text) > 6 ? 6.2f : 10;
    write(picture, print.text, {static_cast<float>(left) + 0.57f * width, height / 2}, unit, {1, 0},
          print.letters);
    for (const float x : {0.03f, 0.35f, 0.66f, 0.97f})
      for (const float y : {9.0f, height - 9.0f})
        picture.disc({static_cast<float>(left) + x * width, y}, 3.5f, {0.55f, 0.56f, 0.58f});
  }
  drape(picture, 180);
  picture.savePng(folder + "boards.png");
}

// Four flags side by side, cut like a feather along a bent pole.
void makeFlags(const std::string& folder) {
  constexpr int width = 160, height = 640, number = 4;
  Painter picture(width * number, height);
  for (int i = 0; i < number; ++i) {
    const Print& print = prints[i];
    const int left = i * width;
    for (int y = 0; y < height; ++y) {
      const float v = static_cast<float>(y) / height;
      // Narrow and round at the top, cut aslant at the foot.
      const float reach = 6 + (width - 14) * std::sqrt(std::min(1.0f, 3.2f * v));
      for (int x = 4; x < width; ++x) {
        const auto at = static_cast<float>(x);
        const float cover =
            pv::clamp01(reach - at) * pv::clamp01(height - 3 - 0.4f * at - static_cast<float>(y) + 1);
        const int slanted = y - x / 2;
        const bool stripe = slanted > 500 || (slanted > 470 && slanted < 486);
        picture.blend(left + x, y, x < 9 ? ink : stripe ? print.second : print.ground, cover);
      }
    }
    write(picture, print.text, {static_cast<float>(left) + 0.48f * width, 0.46f * height}, 5.6f, {0, 1},
          print.letters);
  }
  drape(picture, 181);
  picture.savePng(folder + "flags.png");
}
}  // namespace

void makeBanners(const std::string& folder) {
  const std::string structures = pv::joinPath(folder, "textures/structures/");
  makeFinishCloth(structures);
  makeBoards(structures);
  makeFlags(structures);
}
