#pragma once
#include <cstdint>
#include <string>

namespace pvw {

// What the sheets around links and the account's deletion show. Plain data; made by the links each frame.
struct LinkView {
  std::string title;    // of the world that a link leads to; empty while it is not known
  std::string details;  // its length and climbing

  bool busy = false;  // a ride code is being looked up, or the account deleted
  bool error = false;
  std::string message;                 // about the ride code or the deletion
  std::int32_t messageGeneration = 0;  // grows with every message

  bool codesLookedUp = false;  // ride codes can be used
  std::string codeText;        // for the field of the ride code
  std::int32_t codeTextGeneration = 0;

  bool done = false;  // what was asked for has happened: the sheet closes. Set for two frames
};

}  // namespace pvw
