#pragma once
#include <cstdint>
#include <functional>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "pv/math/vector.h"

namespace pv {
struct SceneData;
}

// Finds the place along a road from which its world shows best.
namespace pvw {

// Metres, relative to the stage's origin; y is up.
struct RouteViewInput {
  std::vector<pv::double3> points;  // of the road, evenly spaced
  double spacingM = 25;
  std::function<std::optional<double>(double x, double z)> groundHeightAt;  // none where there is no land
  std::function<std::optional<double>(double x, double z)> canopyTopAt;     // empty: no trees
  double visibilityM = 0;                                                   // 0: no haze
};
RouteViewInput buildRouteViewInput(const pv::SceneData& stage, double hazeFactor);

struct CardView {
  pv::double3 eye, target;
  double score = 0;
  double stationM = 0, azimuthDeg = 0, pitchDeg = 0;
  double relief = 0, skyline = 0, depth = 0, facing = 0, road = 0;  // 0 to 1
  double sky = 0;                                                   // share of the picture
  double reliefM = 0, roadM = 0, horizonM = 0;
};
inline constexpr double cardFovDeg = 42;

// The best view of each part of the road, the best first.
std::vector<CardView> findCardViews(const RouteViewInput& input, std::size_t maxCount);

// Why a picture shows nothing: "black", "all sky" and so on; empty for a good one.
std::string cardPictureFault(std::span<const std::uint8_t> rgba, double* lumaStd = nullptr);

}  // namespace pvw
