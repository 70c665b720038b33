#pragma once
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "pv/mp/client.h"

namespace pvw {

// Something that happened in the room, for the log.
struct RoomEvent {
  std::string name;  // "mp-join"
  pv::mp::Client::EventFields fields;
};

// One connection to a room at a time: gives the client its thread, clock and transport. Called by the main
// thread.
class MpSession {
 public:
  struct Config {
    pv::mp::ClientConfig client;
    int syntheticRiders = 0;  // above 0: a room inside the program, with so many (at most 64)
    pv::mp::LocalState local;
    // Set for pictures, whose time doesn't pass by itself: the session then lives in pump, on this clock.
    std::function<double()> frameClock;
  };

  MpSession();
  ~MpSession();  // stops, and waits for the good-bye

  // Ends the session before. False when the system gives no thread.
  [[nodiscard]] bool start(const Config& config);
  void stop();  // returns at once; the good-bye goes out on the session's thread
  bool running() const { return core_ != nullptr; }
  bool joinUntil(double nowSeconds);  // whether all stopped sessions had ended by then

  void pump();  // once a frame, for a session with a frame clock; else nothing
  void setLocalState(const pv::mp::LocalState& state);
  void sampleRiders(float dt, std::vector<pv::mp::Rider>& riders);
  pv::mp::Client::Status status() const;  // "off" without a session
  std::vector<RoomEvent> takeEvents();

 private:
  struct Core;
  std::unique_ptr<Core> core_;
  std::vector<std::unique_ptr<Core>> leaving_;  // their threads are saying good-bye
};

// A transport's way back: runs the call on the session's thread, after the present task. From any thread.
using PostToClient = std::function<void(std::function<void(pv::mp::Client&)> call)>;

}  // namespace pvw
