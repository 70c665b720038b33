/*
 * Maps connection numbers to web sockets: connect adds one to sockets_, send looks it up, and
 * close moves it to closing_, where it can finish. What the sockets report returns to the client
 * through toClient_.
 */
#pragma once
#include <map>
#include <memory>
#include <vector>

#include "platform/websocket.h"
#include "rooms/session.h"

namespace pvw {

// Carries a room's texts over the network.
class SocketTransport : public pv::mp::Transport {
 public:
  explicit SocketTransport(PostToClient toClient) : toClient_(std::move(toClient)) {}

  void connect(std::uint64_t connection, const std::string& url, const pv::mp::HeaderList& headers) override;
  void send(std::uint64_t connection, const std::string& text) override;
  void close(std::uint64_t connection, int code) override;

 private:
  PostToClient toClient_;
  std::map<std::uint64_t, std::unique_ptr<platform::WebSocket>> sockets_;
  std::vector<std::unique_ptr<platform::WebSocket>> closing_;  // until their good-bye is out
};

}  // namespace pvw
