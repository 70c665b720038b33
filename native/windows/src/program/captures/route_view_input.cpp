/*
 * Turns a loaded stage into what a view along the route needs: points on the road, the ground's
 * height, the tops of the trees and how far one can see. Heights and places are given relative to
 * the stage's origin, so they fit together. The ground index and the tree grid are built once and
 * shared with the returned functions, which look things up in them at each call.
 */
#include <algorithm>
#include <cmath>
#include <memory>
#include <unordered_map>

#include "program/captures/card_view.h"
#include "pv/edits/ground_index.h"
#include "pv/stage/scene.h"

namespace pvw {
namespace {

constexpr float canopyCellM = 8;

// Packs a cell's column into the high and its row into the low 32 bits. The floor keeps cells
// equally wide on both sides of zero, and the step through uint32 keeps a negative row from
// spilling its sign into the column: (20, -3) is column 2, row -1 and gives 0x00000002FFFFFFFF.
std::uint64_t canopyCell(float x, float z) {
  const auto column = static_cast<std::int32_t>(std::floor(x / canopyCellM));
  const auto row = static_cast<std::int32_t>(std::floor(z / canopyCellM));
  return static_cast<std::uint64_t>(static_cast<std::uint32_t>(column)) << 32 |
         static_cast<std::uint32_t>(row);
}

// The highest tree in each cell, relative to the stage's origin.
using Canopy = std::unordered_map<std::uint64_t, float>;

Canopy treeTops(const pv::SceneData& stage) {
  Canopy canopy;
  for (const pv::CardBatch& batch : stage.cardBatches) {
    if (!batch.forest) continue;
    for (const pv::CardInstance& tree : batch.instances) {
      // A share of the card's scaled width, but at least 2 m. The signs of the scales are dropped
      // here and for the height, as only their size matters.
      const float half = std::max(std::abs(tree.position.w) * batch.draw.a.x * 0.3f, 2.0f);
      const float top = tree.position.y + std::abs(tree.params.x) * batch.draw.a.y - stage.origin.y;
      const float x = tree.position.x - stage.origin.x, z = tree.position.z - stage.origin.z;
      for (float u = x - half; u <= x + half; u += canopyCellM)
        for (float v = z - half; v <= z + half; v += canopyCellM) {
          // try_emplace leaves an existing entry alone, so a second tree in the cell is compared
          // with the first. The result doesn't depend on the order of the trees.
          const auto [cell, added] = canopy.try_emplace(canopyCell(u, v), top);
          if (!added) cell->second = std::max(cell->second, top);
        }
    }
  }
  return canopy;
}

// Where fog and air leave 40 % of the light.
double visibilityDistance(const pv::Json& look, double haze) {
  const pv::Json experience = look["experience"], solar = look["solar"];
  // The fog under "solar" goes before the one under "experience".
  const pv::Json fog = solar["fog"] ? solar["fog"] : experience["fog"];
  const double density = fog["density"].asNumber().value_or(0.00014) * haze;
  double air = 0;
  if (const pv::Json perceptual = experience["perceptual"]; perceptual["enabled"].asBool().value_or(false))
    air = perceptual["atmosphere"].asNumber().value_or(1) *
          solar["atmosphere"]["density"].asNumber().value_or(0) * haze;
  double distance = 100;
  // Tries distances from 100 m upwards in steps of 10 %, so the result is the first one at or past
  // the limit. With a density of 0.00014 and no air, 6626 m still leaves 42 % and the answer is
  // about 7289 m. With neither fog nor air the search ends just past its bound, at about 40527 m.
  while (distance < 40000 && std::exp(-std::pow(distance * density, 2) - distance * air) > 0.4)
    distance *= 1.1;
  return distance;
}

}  // namespace

RouteViewInput buildRouteViewInput(const pv::SceneData& stage, double hazeFactor) {
  RouteViewInput input;
  const double length = stage.roadLine.length();
  // At least two points, so that even a road shorter than the spacing has a start and an end: the
  // second is held to the road's length below. With a spacing of 20 a road of 50 m gets points at
  // 0, 20 and 40.
  const auto count = std::max<std::size_t>(2, static_cast<std::size_t>(length / input.spacingM) + 1);
  for (std::size_t i = 0; i < count; ++i) {
    const pv::float3 point =
        stage.roadLine.pointAt(static_cast<float>(std::min(static_cast<double>(i) * input.spacingM, length)));
    input.points.push_back({point.x, point.y, point.z});
  }
  const auto ground = std::make_shared<const pv::GroundIndex>(stage);
  input.groundHeightAt = [ground, origin = stage.origin](double x, double z) -> std::optional<double> {
    // The index works in absolute places, so the origin is added for the lookup and taken off the
    // height again. Where there is no ground the answer is empty, not zero.
    const auto height = ground->heightAt(static_cast<float>(x) + origin.x, static_cast<float>(z) + origin.z);
    return height ? std::optional<double>(*height - origin.y) : std::nullopt;
  };
  const auto canopy = std::make_shared<const Canopy>(treeTops(stage));
  // Without forest trees the function isn't set at all, which is different from one that finds no
  // tree at a place.
  if (!canopy->empty())
    input.canopyTopAt = [canopy](double x, double z) -> std::optional<double> {
      const auto cell = canopy->find(canopyCell(static_cast<float>(x), static_cast<float>(z)));
      return cell == canopy->end() ? std::nullopt : std::optional<double>(cell->second);
    };
  input.visibilityM = visibilityDistance(stage.look, hazeFactor);
  return input;
}

}  // namespace pvw
