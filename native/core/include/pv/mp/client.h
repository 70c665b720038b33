#pragma once
#include <cstdint>
#include <functional>
#include <mutex>
#include <string>
#include <utility>
#include <vector>

#include "pv/mp/protocol.h"
#include "pv/mp/room_riders.h"
#include "pv/mp/timers.h"
#include "pv/mp/transport.h"

namespace pv::mp {

struct ClientConfig {
  RoomAddress room;
  std::string clientName;
  float routeM = 0;
  float lapM = 0;                             // of a loop, whose road goes on at its start
  std::function<std::string()> sessionToken;  // of the signed-in account; "" when signed out. May be empty
  HeaderList extraHeaders;
};

// One rider's place in a room: joins it, says where the rider is, hears of the others, and comes back when
// the link is lost. Owns neither thread nor socket: the session runs its timers and the transport's events on
// one thread. setLocalState, status and sampleRiders may be called from any.
class Client {
 public:
  struct Status {
    // "off", "connecting", "riding", "reconnecting", or why it ended: "signed-out", "not-invited",
    // "unavailable", "world-update", "update-app", "elsewhere".
    std::string state = "off";
    std::string room;
    std::uint32_t nearCount = 0;  // riders heard of lately
    std::int32_t reconnects = 0;
    std::uint64_t bytesIn = 0, bytesOut = 0, messagesIn = 0, messagesOut = 0, batches = 0;
    double rttMs = 0;
    double intervalS = 0.2;       // between two messages of where the rider is
    std::vector<NearRider> near;  // at most five, the nearest first
  };
  using EventFields = std::vector<std::pair<std::string, std::string>>;

  // clock: seconds that never go back. jitter: random, from 0 to below 0.6.
  Client(ClientConfig config, Transport& transport, std::function<double()> clock,
         std::function<double()> jitter);

  // "mp-join", "mp-reconnect", "mp-lost", "mp-ended", "mp-rate", "mp-redirect". Called on the session's
  // thread; it must not call back.
  std::function<void(const std::string& name, const EventFields& fields)> eventSink;

  void start();
  void stop();
  double nextDeadline() const { return timers_.nextDeadline(); }
  bool runDueTimer() { return timers_.runDue(); }

  void setLocalState(const LocalState& state);
  Status status() const;
  void sampleRiders(float dt, std::vector<Rider>& riders);

  // --- from the transport; those of a connection that is no longer the present one are dropped ---
  void onMessage(std::uint64_t connection, const std::string& text);
  void onClosed(std::uint64_t connection, int code);
  void onError(std::uint64_t connection, int httpStatus);
  void onReceiveFailed(std::uint64_t connection);

 private:
  enum class Delay { growing, brief };

  void connectNow();
  void sendCounted(const std::string& text);
  void handleMessage(const std::string& text);
  void welcome(const Json& message);
  void redirect(const Json& message);
  void applyRate(const Json& message);
  void sendState();
  void tick();
  void linkEnded(int httpStatus, int closeCode, const std::string& how);
  void reconnect(const std::string& why, Delay delay);
  void finish(const std::string& state, const std::string& why);
  void leaveConnection(int closeCode);
  void leaveRoom();
  // Unless anything has changed the connection meanwhile.
  std::function<void()> ifUnchanged(void (Client::*action)());
  void event(const std::string& name, const EventFields& fields);
  void setState(const std::string& state);
  void publish();
  LocalState localState() const;
  bool isCurrent(std::uint64_t connection) const { return connection != 0 && connection == connection_; }

  const ClientConfig config_;
  Transport& transport_;
  const std::function<double()> clock_, jitter_;
  Timers timers_;
  RoomRiders riders_;
  std::string instance_;

  mutable std::mutex mutex_;  // for these two
  LocalState local_;
  Status published_;

  Status working_;
  std::uint64_t connection_ = 0, lastConnection_ = 0;  // 0: none
  int stateTimer_ = 0, tickTimer_ = 0;
  std::int32_t userId_ = 0;
  float lane_ = 0;
  std::uint64_t sent_ = 0;
  std::int64_t ack_ = 0;
  int lostLinks_ = 0;  // since the last start or welcome
  bool stopped_ = true, joined_ = false;
  std::uint64_t generation_ = 0;
  std::vector<double> redirects_;  // when they were followed
  double pingSentAt_ = 0, lastHeard_ = 0;
  int ticks_ = 0;
};

}  // namespace pv::mp
