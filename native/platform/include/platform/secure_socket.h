#pragma once
#include <cstddef>
#include <cstdint>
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
  // Whether connect failed for a reason that stays: nobody knows the host, or it isn't who it says it is.
  bool refused() const;

  // Ends within 100 ms of a request to stop.
  [[nodiscard]] bool connect(const std::string& host, int port, Security security, double timeoutSeconds,
                             std::stop_token stop);
  // Appends what has arrived, about a megabyte at most. False when the connection is over.
  [[nodiscard]] bool receive(pv::Bytes& bytes);
  // Only queues; flush sends as much as the line takes now.
  void write(std::span<const unsigned char> bytes);
  [[nodiscard]] bool flush();
  // What the other side has not confirmed, here or in the system's buffers: grows when the line is too slow.
  std::size_t unsentBytes() const;
  std::uint64_t arrivedBytes() const;  // what it has confirmed, encrypted or not
  // Ends the connection at once for the other side too, and drops what still waits: the server then knows
  // that a connection which broke is over.
  void abort();

 private:
  struct State;
  std::unique_ptr<State> state_;
};

}  // namespace platform
