#include "pv/stage/tree_cards.h"

#include <cstddef>
#include <cstdint>
#include <exception>
#include <utility>

#include "card_set.h"
#include "pv/base/file.h"
#include "pv/world/files.h"

namespace pv {

namespace {
// The pictures are as bright as trees in the sun. On a land that is drawn dark they would look like dried bushes.
void darken(RgbaImage& picture) {
  constexpr int shares[4] = {156, 222, 158, 256};  // red least: leaves in shade are greener
  for (std::size_t i = 0; i < picture.pixels.size(); ++i)
    picture.pixels[i] = static_cast<std::uint8_t>(picture.pixels[i] * shares[i % 4] / 256);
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
        darken(tree.picture);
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
