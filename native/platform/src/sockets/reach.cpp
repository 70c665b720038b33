/*
 * Opens a TCP connection to the first address that accepts one. reachFirst shares out the time,
 * reach makes the socket and starts connecting, and finishConnecting waits in short steps so that
 * a stop is noticed. The caller owns the socket that comes back; those that fail are closed here.
 */
#include "sockets/reach.h"

#include <netinet/in.h>
#include <netinet/tcp.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>

#include "platform/clock_by_hand.h"

namespace platform {
namespace {

bool finishConnecting(int socket, double deadline, const std::stop_token& stop) {
  constexpr int patienceMs = 100;
  while (!stop.stop_requested() && realSeconds() < deadline) {
    pollfd waiting = {.fd = socket, .events = POLLOUT, .revents = 0};
    // Nothing yet, or a signal came: look at the stop and the deadline again.
    if (poll(&waiting, 1, patienceMs) <= 0) continue;
    int fault = 0;
    socklen_t size = sizeof(fault);
    // A failed attempt makes the socket ready as well; only SO_ERROR tells the two apart.
    return getsockopt(socket, SOL_SOCKET, SO_ERROR, &fault, &size) == 0 && fault == 0;
  }
  return false;
}

int reach(const addrinfo& address, double deadline, const std::stop_token& stop) {
  const int socket =
      ::socket(address.ai_family, address.ai_socktype | SOCK_NONBLOCK | SOCK_CLOEXEC, address.ai_protocol);
  if (socket < 0) return -1;
  if (connect(socket, address.ai_addr, address.ai_addrlen) != 0 &&
      (errno != EINPROGRESS || !finishConnecting(socket, deadline, stop))) {
    close(socket);
    return -1;
  }
  const int on = 1;  // a frame's messages leave at once
  setsockopt(socket, IPPROTO_TCP, TCP_NODELAY, &on, sizeof(on));
  return socket;
}

}  // namespace

Reached reachFirst(const addrinfo* addresses, double deadlineSeconds, const std::stop_token& stop) {
  constexpr double patienceS = 2.5;  // with an address while others are left
  for (const addrinfo* address = addresses; address && !stop.stop_requested(); address = address->ai_next) {
    // At second 10 with a deadline of 20, an address with others behind it has until 12.5, and the
    // last one until 20.
    const double deadline =
        address->ai_next ? std::min(realSeconds() + patienceS, deadlineSeconds) : deadlineSeconds;
    if (const int socket = reach(*address, deadline, stop); socket >= 0) return {socket, address->ai_family};
  }
  return {};
}

}  // namespace platform
