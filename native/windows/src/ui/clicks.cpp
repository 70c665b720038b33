/*
 * Finds who does an action in a map from kind and command word to a function. add joins the
 * owners' lists and notes a clash in twice_; act tries the exact word first, then the owner of the
 * kind without words.
 */
#include "ui/clicks.h"

namespace pvw {

void Clicks::add(std::vector<Click> clicks) {
  for (Click& click : clicks) {
    // A kind has words or it has none: else an unknown word would pass for none.
    const auto other = owners_.lower_bound({click.kind, ""});
    const bool mixed = other != owners_.end() && other->first.first == click.kind &&
                       other->first.second.empty() != click.word.empty();
    // On a clash the first owner stays, as try_emplace replaces nothing.
    if (!owners_.try_emplace({click.kind, click.word}, std::move(click.act)).second || mixed)
      twice_ = std::to_string(static_cast<int>(click.kind)) + " \"" + std::string(click.word) + "\"";
  }
}

bool Clicks::act(const UiAction& action) const {
  auto owner = owners_.find({action.kind, action.text});
  if (owner == owners_.end()) owner = owners_.find({action.kind, ""});
  if (owner == owners_.end()) return false;
  owner->second(action);
  return true;
}

bool Clicks::knows(Action kind) const {
  // The empty word sorts before all others, so this lands on the kind's first entry if it has one.
  const auto owner = owners_.lower_bound({kind, ""});
  return owner != owners_.end() && owner->first.first == kind;
}

}  // namespace pvw
