#pragma once
#include <string>

namespace pvw {

// What riders stream to, wherever a text names it.
inline constexpr const char* streamingService = "Livestream";

// The ride's live stream.
struct LiveView {
  enum class State { Idle, Starting, Live, Reconnecting, Failed };
  enum class Health { Poor, Fair, Good };

  bool hasKey = false;  // the rider has given a stream key
  State state = State::Idle;
  double liveFor = 0;  // seconds
  double kbps = 0;     // as sent; 0 when not measured
  Health health = Health::Good;
  bool fullHd = false;       // 1080p, else 720p
  std::string message = {};  // why it failed, or was stopped

  // The rider's settings.
  std::string maskedKey = {}, server = {};
  bool autoStart = false;
  std::string note = {};  // what came of the last change
};

}  // namespace pvw
