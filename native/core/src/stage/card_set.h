#pragma once
#include <map>
#include <string>
#include <string_view>

#include "pv/base/json.h"

namespace pv {

class Files;

// A picture of a plant, rock or stand of trees.
struct Card {
  std::string texture;  // its path
  std::string light;    // the path of its light picture; empty without one
  float frameW = 1, frameH = 1, footU = 0.5f;
  std::string kind;  // "rock", "stand", "shrub", "clump"
  bool flat = false;
  int columns = 1;  // plants beside each other in the picture
};

// Cards by name, out of one folder and those that a look puts on top.
class CardSet {
 public:
  // assets: a look's member with "cards" and "extraCards". Throws std::runtime_error with a text for the
  // rider when the main folder has no index.
  CardSet(Files& files, const Json& assets, std::string_view defaultFolder);

  // Lit worlds prefer pictures without light of their own.
  const Card* find(const std::string& name, bool lit) const;

 private:
  bool add(Files& files, const std::string& folder);

  std::map<std::string, Card> cards_;
};

}  // namespace pv
