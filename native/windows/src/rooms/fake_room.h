#pragma once
#include "rooms/session.h"

namespace pvw {

// A room inside the program, for pictures and for trying things out: speaks like the server and lets its
// riders keep their places ahead of the user.
class FakeRoom : public pv::mp::Transport {
 public:
  FakeRoom(PostToClient toClient, int riders) : toClient_(std::move(toClient)), riders_(riders) {}

  void connect(std::uint64_t connection, const std::string& url, const pv::mp::HeaderList& headers) override;
  void send(std::uint64_t connection, const std::string& text) override;
  void close(std::uint64_t, int) override {}

 private:
  void answer(std::uint64_t connection, std::string text);
  std::string roster() const;
  std::string batch(const std::string& state);

  PostToClient toClient_;
  int riders_;
  std::uint64_t batches_ = 0;
};

}  // namespace pvw
