#pragma once
#include <netdb.h>

#include <stop_token>

namespace platform {

struct Reached {
  int socket = -1;  // it doesn't block; -1: no address has answered
  int family = 0;   // AF_INET or AF_INET6
};

// Tries a server's addresses one after the other. In homes with broken IPv6 the first one never answers: only the last
// may use up what is left until the deadline, of the steady clock. Ends within 100 ms of a request to stop.
Reached reachFirst(const addrinfo* addresses, double deadlineSeconds, const std::stop_token& stop);

}  // namespace platform
