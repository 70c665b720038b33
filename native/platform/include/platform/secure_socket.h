#pragma once
#include <cstddef>
#include <memory>
#include <span>
#include <stop_token>
#include <string>

#include "pv/base/file.h"

namespace platform {

// One connection to a server, with TLS when asked for; used by one thread. Only connect waits. Certificates
// and host names are always checked.
class SecureSocket {
 public:
  enum class Security { Plain, Tls };

  SecureSocket();
  ~SecureSocket();  // closes
  SecureSocket(const SecureSocket&) = delete;

  // What went wrong last, for a log: "could not find …".
  const std::string& error() const;

  // Ends within 100 ms of a request to stop.
  [[nodiscard]] bool connect(const std::string& host, int port, Security security, double timeoutSeconds,
                             std::stop_token stop);
  // Appends all that has arrived. False when the connection is over.
  [[nodiscard]] bool receive(pv::Bytes& bytes);
  // Only queues; flush sends as much as the line takes now.
  void write(std::span<const unsigned char> bytes);
  [[nodiscard]] bool flush();
  std::size_t unsentBytes() const;  // grows when the line is too slow

 private:
  struct State;
  std::unique_ptr<State> state_;
};

}  // namespace platform
