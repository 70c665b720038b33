/*
 * Loads pictures of single trees for a landscape and composes wide pictures of many trees from
 * them. loadTreeCards runs loadSet twice, for the set asked for and then for the other one. A run
 * looks up its cards by name, reads, recolours and stretches their pictures, and builds rows from
 * those that arrived, so the rows have to come last. A card that fails is skipped, and the error
 * of the first run alone reaches the caller.
 */
#include "pv/stage/tree_cards.h"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <cstdint>
#include <exception>
#include <span>
#include <utility>

#include "card_set.h"
#include "pv/base/file.h"
#include "pv/base/number.h"
#include "pv/tiles/land_noise.h"
#include "pv/world/files.h"

namespace pv {

namespace {
// The pictures have the olive of trees in low sun. The land's even light wants them greener, or they would look like
// dried bushes.
void makeGreener(RgbaImage& picture) {
  // Shares in 256ths for red, green and blue: an opaque 100, 100, 100 becomes 105, 139, 92. The
  // cap at alpha is needed because the colours are already multiplied by it, and paintTree adds
  // them up on that footing.
  constexpr int shares[3] = {270, 356, 236};
  for (std::size_t i = 0; i < picture.pixels.size(); i += 4) {
    const int alpha = picture.pixels[i + 3];
    for (std::size_t c = 0; c < 3; ++c)
      picture.pixels[i + c] =
          static_cast<std::uint8_t>(std::min(picture.pixels[i + c] * shares[c] / 256, alpha));
  }
}

// A tree of a row: metres from the row's left end and above its foot.
struct InRow {
  // Size scales the tree's own frame, so 1 leaves it as high as its card says.
  float x = 0, foot = 0, size = 1;
  bool mirrored = false;
};

// Walks over the pixels of the row and looks up the nearest texel of the tree for each, so no gaps
// appear when the tree is enlarged. What is painted later covers what was there.
void paintTree(RgbaImage& row, float pixelsPerMetre, const TreeCard& tree, const InRow& place) {
  const RgbaImage& one = tree.picture;
  const float scale = place.size * pixelsPerMetre;
  // Texels of the tree's picture for one pixel of the row.
  const float across = static_cast<float>(one.width) / (tree.frameW * scale),
              up = static_cast<float>(one.height) / (tree.frameH * scale);
  const float left = place.x * pixelsPerMetre,
              ground = static_cast<float>(row.height) - place.foot * pixelsPerMetre;
  // A foot 5 m up gives a shade of 0.8.
  const float shade = 1 - 0.04f * place.foot;  // those behind stand in the shade of the others
  for (int y = 0; y < row.height; ++y) {
    // Lines count from the top. A pixel at the ground would get one.height, the first line below
    // the picture, so the tree's lower edge rests on its foot.
    const int line = toInt32(static_cast<float>(one.height) + (static_cast<float>(y) + 0.5f - ground) * up);
    if (line < 0 || line >= one.height) continue;
    for (int x = 0; x < row.width; ++x) {
      // Mirroring turns the picture about its foot and not about its middle, so the trunk stays at
      // place.x.
      const float u = (static_cast<float>(x) + 0.5f - left) * across * (place.mirrored ? -1.0f : 1.0f);
      const int column = toInt32(std::floor(u + tree.footU * static_cast<float>(one.width)));
      if (column < 0 || column >= one.width) continue;
      const std::uint8_t* from = &one.pixels[4 * static_cast<std::size_t>(line * one.width + column)];
      std::uint8_t* to = &row.pixels[4 * static_cast<std::size_t>(y * row.width + x)];
      for (int i = 0; i < 4; ++i) {
        const float own = static_cast<float>(from[i]) * (i < 3 ? shade : 1.0f);
        // Where the tree is opaque nothing of the old pixel is left, and where its alpha is 0 the
        // old one stays whole.
        to[i] = static_cast<std::uint8_t>(
            std::min(own + static_cast<float>(to[i] * (255 - from[3])) / 255, 255.0f));
      }
    }
  }
}

// Trees of all kinds side by side: one picture for a piece of a far wood.
TreeCard makeRow(const std::vector<TreeCard>& trees, int which) {
  // This makes a picture of 512 by 176 pixels.
  constexpr float width = 64, height = 22, pixelsPerMetre = 8;
  // The eleven behind have the lower numbers and are painted first, so the ten in front cover
  // them.
  constexpr int behind = 11, count = 21;
  // The list must hold at least one tree, as the tint of the first one serves the whole row.
  TreeCard row = {{}, width, height, 0.5f, trees[0].fullTint, true};
  row.picture.width = toInt32(width * pixelsPerMetre);
  row.picture.height = toInt32(height * pixelsPerMetre);
  row.picture.translucent = true;
  row.picture.pixels.resize(std::size_t{4} *
                            static_cast<std::size_t>(row.picture.width * row.picture.height));
  for (int i = 0; i < count; ++i) {
    // Each property of a tree asks with its own number, so its kind, place, size and side are
    // drawn separately.
    const auto chance = [&](int what) { return static_cast<float>(tile::hash01(i, which, what)); };
    const bool back = i < behind;
    const float place = back ? (static_cast<float>(i) + 0.5f) / behind
                             : (static_cast<float>(i - behind) + 0.5f) / (count - behind);
    // The factor keeps the index below the size even for a chance of 1: with 9 trees it is 8.99,
    // which gives 8.
    const auto kind = static_cast<std::size_t>(chance(1) * 0.999f * static_cast<float>(trees.size()));
    paintTree(row.picture, pixelsPerMetre, trees[kind],
              {5 + (width - 10) * place + 3 * (chance(2) - 0.5f), back ? 5.0f : 0.0f,
               0.7f + 0.35f * chance(3), chance(4) < 0.5f});
  }
  return row;
}

// The answer is the last error.
std::string loadSet(Files& files, TreeCardSet set, std::vector<TreeCard>& trees,
                    std::vector<TreeCard>& rows) {
  static constexpr const char* forest[] = {
      "scan-broadleaf-02", "scan-broadleaf-03",   "clump-broadleaf-a",   "scan-broadleaf-02-b", "birch-01",
      "spruce-01",         "scan-broadleaf-03-b", "clump-broadleaf-a-b", "scan-broadleaf-02-c"};
  static constexpr const char* rocky[] = {"spruce-01", "fir-02", "pine-01"};
  std::string last;
  try {
    const CardSet cards(files, Json::object(), treeCardFolder(set));
    const auto names = set == TreeCardSet::rocky ? std::span<const char* const>(rocky) : forest;
    for (const char* name : names) {
      const Card* card = cards.find(name, true);
      if (!card) {
        last = std::string("no card ") + name;
        continue;
      }
      TreeCard tree = {{}, card->frameW, card->frameH, card->footU, card->flat};
      // This text remains as the reason if the loader below doesn't run or sets none.
      std::string error = "not fetched";
      if (readFetched(files, card->texture, false,
                      [&](const std::string& path) { return loadImageFile(path, tree.picture, &error); })) {
        makeGreener(tree.picture);
        // The view stretches the land's heights: trees would look flat on it.
        tree.frameW *= 1.3f;
        // Rows are built from these stretched frames, so single trees and rows keep the same
        // proportions.
        tree.frameH *= 1.45f;
        trees.push_back(std::move(tree));
      } else {
        last = card->texture + ": " + error;
      }
    }
    // Three rows that differ by their number alone. Without trees there is nothing to build them
    // from.
    for (int i = 0; i < 3 && !trees.empty(); ++i) rows.push_back(makeRow(trees, i));
  } catch (const std::exception& error) {
    // Trees that were loaded before the exception stay in the list.
    last = error.what();
  }
  return last;
}
}  // namespace

std::string treeCardFolder(TreeCardSet set) {
  return set == TreeCardSet::rocky ? "/textures/rocky/cards/" : "/textures/forest/cards/";
}

TreeCards loadTreeCards(Files& files, TreeCardSet set) {
  TreeCards loaded;
  loaded.error = loadSet(files, set, loaded.cards, loaded.rows);
  // The error is dropped here: a failure in the other set doesn't show in the result.
  loadSet(files, set == TreeCardSet::rocky ? TreeCardSet::forest : TreeCardSet::rocky, loaded.otherCards,
          loaded.otherRows);
  return loaded;
}

}  // namespace pv
