/*
 * Makes a hilly land and brings a land editor to a view of its forest without a user at the
 * controls. showSampleForest works on the land that is open in the editor: it runs frames until
 * the forest is ready, hands over the tree pictures that the editor wants, moves the camera to
 * thick trees and runs frames again until the land is complete. Both waits share one deadline.
 */
#include "studio/sample_land.h"

#include <chrono>
#include <cmath>
#include <limits>
#include <thread>

#include "platform/clock.h"
#include "platform/system.h"
#include "pv/tiles/land_noise.h"
#include "studio/land_editor.h"

namespace pvw {

namespace tile = pv::tile;

namespace {

// The middle of the tile when there is no forest.
pv::float3 thickestNearMiddle(const tile::Cover& cover) {
  constexpr std::uint8_t thick = 160;
  pv::float3 best = {5000, 0, -5000};
  float nearest = std::numeric_limits<float>::infinity();
  for (int row = 0; row < tile::coverSize; ++row) {
    for (int column = 0; column < tile::coverSize; ++column) {
      // Each cell takes two bytes, the kind of cover and then its thickness. The size check also
      // covers an empty cover, which leaves the middle as the answer.
      const std::size_t cell = 2 * tile::coverIndex(column, row);
      if (cell >= cover.size() || !tile::isWooded(cover[cell]) || cover[cell + 1] < thick) continue;
      // The centre of the cell; rows run towards -z, so the middle of the tile is at x 5000, z
      // -5000.
      const pv::float3 at = {(static_cast<float>(column) + 0.5f) * tile::coverCell, 0,
                             -(static_cast<float>(row) + 0.5f) * tile::coverCell};
      const float distance = std::hypot(at.x - 5000, at.z + 5000);
      if (distance >= nearest) continue;
      nearest = distance;
      best = at;
    }
  }
  return best;
}

}  // namespace

tile::LoadedTile sampleLand(const std::string& preset, double now) {
  std::uint64_t seed = 0;
  // The random seed goes into the id only; the heights get the same arguments on each call.
  platform::randomBytes(&seed, sizeof(seed));
  const std::string name = "Capture sample";
  return {tile::newTileDoc(tile::newTileId(name, seed), name, preset, "hills", now),
          tile::startHeights("hills", 1)};
}

std::string showSampleForest(LandEditor& editor, pv::Files& files, double seconds) {
  editor.setTool(static_cast<int>(LandTool::trees));
  // One limit for both waits: of 10 seconds, a forest that takes 7 leaves 3 for the rest.
  const double deadline = platform::nowSeconds() + seconds;
  const auto runFrames = [&](auto done) {
    while (!done() && platform::nowSeconds() < deadline) {
      editor.update(platform::nowSeconds());
      std::this_thread::sleep_for(std::chrono::milliseconds(5));
    }
  };
  runFrames([&] { return editor.forestReady(); });
  pv::TreeCards cards;
  if (const auto set = editor.takeWantedCards()) {
    cards = pv::loadTreeCards(files, *set);
    editor.takeTreeCards(*set, cards);
  }
  // The cover is read only after the wait for the forest.
  editor.orbit.target = thickestNearMiddle(editor.terrain()->cover());
  editor.orbit.pitch = 0.3f;
  editor.orbit.distance = 700;
  editor.clampCamera();
  runFrames([&] { return editor.landComplete(); });
  return cards.error;
}

}  // namespace pvw
