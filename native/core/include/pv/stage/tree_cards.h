#pragma once
#include <string>
#include <vector>

#include "pv/base/image.h"

namespace pv {

class Files;

// The picture of a tree, for views that draw single trees of a land.
struct TreeCard {
  RgbaImage picture;
  float frameW = 1, frameH = 1;  // metres
  float footU = 0.5f;            // where the trunk stands, across the picture
  bool fullTint = false;         // the picture has no light of its own
  bool row = false;              // trees side by side, for far woods
};
struct TreeCards {
  std::vector<TreeCard> cards, rows;
  std::vector<TreeCard> otherCards, otherRows;  // of the other set: where somebody planted them
  std::string error;  // the last one; the cards that could be had are there all the same
};

enum class TreeCardSet { forest, rocky };
TreeCards loadTreeCards(Files& files, TreeCardSet set);
std::string treeCardFolder(TreeCardSet set);  // on the content server

}  // namespace pv
