// The program's icon: a road that climbs towards a mountain, under a low sun.
#include <cmath>
#include <string>

#include "shared/painter.h"

void makeIcon(const std::string& file) {
  using pv::float3;
  constexpr int size = 256;
  tools::Painter picture(size, size);
  for (int y = 0; y < size; ++y) {
    for (int x = 0; x < size; ++x) {
      const float u = (static_cast<float>(x) + 0.5f) / size, v = (static_cast<float>(y) + 0.5f) / size;
      // A square with round corners.
      const float dx = std::max(std::abs(u - 0.5f) - 0.27f, 0.0f),
                  dy = std::max(std::abs(v - 0.5f) - 0.27f, 0.0f);
      const float cover = pv::clamp01((0.20f - std::sqrt(dx * dx + dy * dy)) * size + 0.5f);
      if (cover <= 0) continue;
      const auto edge = [&](float distance) { return pv::clamp01(distance * size + 0.5f); };
      float3 colour =
          pv::mix(float3{0.98f, 0.62f, 0.36f}, float3{0.16f, 0.36f, 0.55f}, pv::clamp01(1.15f - 1.75f * v));
      const float sun = std::sqrt((u - 0.70f) * (u - 0.70f) + (v - 0.36f) * (v - 0.36f));
      colour = pv::mix(colour, float3{1, 0.93f, 0.76f}, edge(0.085f - sun));
      const float back = 0.30f + 1.05f * std::abs(u - 0.40f), snow = 0.41f + 0.035f * std::sin(u * 60);
      colour = pv::mix(colour, v < snow ? float3{0.95f, 0.95f, 0.97f} : float3{0.25f, 0.34f, 0.46f},
                       edge(v - back));
      const float hill = 0.62f + 0.09f * std::sin(u * 5.2f + 0.6f);
      colour = pv::mix(colour, float3{0.13f, 0.33f, 0.27f}, edge(v - hill));
      if (v > hill) {
        const float near = (v - 0.58f) / 0.42f;
        const float middle = 0.52f + 0.15f * std::sin((1 - near) * 4.6f) * (1.1f - near);
        const float half = 0.012f + 0.19f * near * near;
        colour = pv::mix(colour, float3{0.93f, 0.94f, 0.93f}, edge(half - std::abs(u - middle)));
        colour = pv::mix(colour, float3{0.17f, 0.20f, 0.24f}, edge(half * 0.88f - std::abs(u - middle)));
        const bool dash = std::sin(14 / (near + 0.18f)) > 0;
        if (dash)
          colour = pv::mix(colour, float3{0.95f, 0.95f, 0.92f}, edge(half * 0.07f - std::abs(u - middle)));
      }
      picture.blend(x, y, colour, cover);
    }
  }
  picture.savePng(file);
}
