#pragma once
#include <string>

namespace pvw {

// What the sheets around links and the account's deletion show. Plain data; made by the links each frame.
struct LinkView {
  std::string title;    // of the world that a link leads to; empty while it is not known
  std::string details;  // its length and climbing, or why nothing is known yet

  bool codesLookedUp = false;  // ride codes can be used
};

}  // namespace pvw
