#include "pv/stage/tree_cards.h"

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <exception>
#include <utility>

#include "card_set.h"
#include "pv/base/file.h"
#include "pv/base/number.h"
#include "pv/world/files.h"

namespace pv {

namespace {
// The pictures have the olive of trees in low sun. The land's even light wants them greener, or they would look like
// dried bushes.
void makeGreener(RgbaImage& picture) {
  constexpr int shares[3] = {270, 356, 236};
  for (std::size_t i = 0; i < picture.pixels.size(); i += 4) {
    const int alpha = picture.pixels[i + 3];
    for (std::size_t c = 0; c < 3; ++c)
      picture.pixels[i + c] =
          static_cast<std::uint8_t>(std::min(picture.pixels[i + c] * shares[c] / 256, alpha));
  }
}

// Two smaller trees stand behind each, as in a wood. They are stretched nearly as much as the land's heights, or they
// would look flat on it.
void makeGrove(TreeCard& tree) {
  struct Place {
    float across, foot, size;  // shares of the picture; the foot from below
    bool mirrored;
  };
  constexpr Place places[] = {
      {0.34f, 0.14f, 0.80f, true}, {0.68f, 0.08f, 0.66f, false}, {0.50f, 0.00f, 1.00f, false}};
  constexpr float wider = 1.4f, higher = 1.0f, detail = 0.5f;  // one sees them from afar
  constexpr float stretched = 1.7f, slimmest = 0.8f;           // a clump is no wider than a tree
  const RgbaImage& one = tree.picture;
  RgbaImage grove;
  grove.width = toInt32(static_cast<float>(one.width) * wider * detail);
  grove.height = toInt32(static_cast<float>(one.height) * higher * detail);
  grove.translucent = true;
  grove.pixels.resize(std::size_t{4} * static_cast<std::size_t>(grove.width * grove.height));
  for (const Place& place : places) {
    const float perPixel = 1 / (detail * place.size), shade = 1 - 0.8f * place.foot;
    const float left = place.across * static_cast<float>(grove.width),
                foot = (1 - place.foot) * static_cast<float>(grove.height);
    for (int y = 0; y < grove.height; ++y) {
      for (int x = 0; x < grove.width; ++x) {
        const float u = (static_cast<float>(x) - left) * perPixel * (place.mirrored ? -1.0f : 1.0f);
        const int column = toInt32(u + tree.footU * static_cast<float>(one.width));
        const int row = toInt32(static_cast<float>(one.height) + (static_cast<float>(y) - foot) * perPixel);
        if (column < 0 || column >= one.width || row < 0 || row >= one.height) continue;
        const std::uint8_t* from = &one.pixels[4 * static_cast<std::size_t>(row * one.width + column)];
        std::uint8_t* to = &grove.pixels[4 * static_cast<std::size_t>(y * grove.width + x)];
        for (int i = 0; i < 4; ++i) {
          const float own = static_cast<float>(from[i]) * (i < 3 ? shade : 1.0f);
          to[i] = static_cast<std::uint8_t>(
              std::min(own + static_cast<float>(to[i] * (255 - from[3])) / 255, 255.0f));
        }
      }
    }
  }
  tree.picture = std::move(grove);
  tree.frameW = std::min(tree.frameW, slimmest * tree.frameH) * wider;
  tree.frameH *= higher * stretched;
  tree.footU = 0.5f;
}
}  // namespace

std::string treeCardFolder(TreeCardSet set) {
  return set == TreeCardSet::rocky ? "/textures/rocky/cards/" : "/textures/forest/cards/";
}

TreeCards loadTreeCards(Files& files, TreeCardSet set) {
  static constexpr const char* forest[] = {"scan-broadleaf-02", "scan-broadleaf-03", "clump-broadleaf-a"};
  static constexpr const char* rocky[] = {"spruce-01", "fir-02", "pine-01"};
  TreeCards loaded;
  try {
    const CardSet cards(files, Json::object(), treeCardFolder(set));
    for (const char* name : set == TreeCardSet::rocky ? rocky : forest) {
      const Card* card = cards.find(name, true);
      if (!card) {
        loaded.error = std::string("no card ") + name;
        continue;
      }
      TreeCard tree = {{}, card->frameW, card->frameH, card->footU, card->flat};
      std::string error = "not fetched";
      if (readFetched(files, card->texture, false,
                      [&](const std::string& path) { return loadImageFile(path, tree.picture, &error); })) {
        makeGreener(tree.picture);
        makeGrove(tree);
        loaded.cards.push_back(std::move(tree));
      } else {
        loaded.error = card->texture + ": " + error;
      }
    }
  } catch (const std::exception& error) {
    loaded.error = error.what();
  }
  return loaded;
}

}  // namespace pv
