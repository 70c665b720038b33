/*
 * Makes the two ends of a local packet socket at a path in the runtime folder. listenAt and
 * connectTo both go through open() and fill() and return an empty Descriptor when a step they
 * check fails, so callers test the result itself. peerIsThisUser and limitWaiting then work on a
 * connection that already stands.
 */
#include "instance/socket.h"

#include <sys/socket.h>
#include <sys/stat.h>
#include <sys/time.h>
#include <sys/un.h>
#include <unistd.h>

#include <cstring>
#include <utility>

#include "platform/folders.h"
#include "pv/base/file.h"

namespace platform::instance {
namespace {

// False when the path is longer than the system allows for a socket.
bool fill(sockaddr_un& address, const std::string& path) {
  address.sun_family = AF_UNIX;
  // The closing zero needs room too: of the 108 bytes on Linux, a path can use 107.
  if (path.size() >= sizeof address.sun_path) return false;
  std::memcpy(address.sun_path, path.c_str(), path.size() + 1);
  return true;
}

// Whole messages, so that no length has to be sent.
Descriptor open() {
  return Descriptor(socket(AF_UNIX, SOCK_SEQPACKET | SOCK_CLOEXEC, 0));
}

}  // namespace

Descriptor& Descriptor::operator=(Descriptor&& other) noexcept {
  // The old number goes to other and is closed when that one is destroyed.
  std::swap(number_, other.number_);
  return *this;
}

Descriptor::~Descriptor() {
  if (number_ >= 0) close(number_);
}

std::string lockPath(const std::string& name) {
  return pv::joinPath(runtimeDir(), name + ".lock");
}

std::string socketPath(const std::string& name) {
  return pv::joinPath(runtimeDir(), name + ".socket");
}

Descriptor listenAt(const std::string& path) {
  sockaddr_un address{};
  Descriptor listener = open();
  if (!listener || !fill(address, path)) return Descriptor();
  unlink(path.c_str());          // of a program that crashed
  fchmod(listener.get(), 0600);  // taken over by the file, which so is never open to others
  if (bind(listener.get(), reinterpret_cast<const sockaddr*>(&address), sizeof address) != 0)
    return Descriptor();
  if (listen(listener.get(), 8) != 0) return Descriptor();
  return listener;
}

Descriptor connectTo(const std::string& path) {
  sockaddr_un address{};
  Descriptor connection = open();
  if (!connection || !fill(address, path)) return Descriptor();
  if (connect(connection.get(), reinterpret_cast<const sockaddr*>(&address), sizeof address) != 0)
    return Descriptor();
  return connection;
}

bool peerIsThisUser(const Descriptor& connection) {
  ucred peer{};
  socklen_t size = sizeof peer;
  // The user comes from the kernel, not from the message. A failed query counts as a stranger.
  return getsockopt(connection.get(), SOL_SOCKET, SO_PEERCRED, &peer, &size) == 0 && peer.uid == getuid();
}

void limitWaiting(const Descriptor& connection, int ms) {
  // 1500 ms become 1 s and 500000 µs. Zero would mean no limit at all.
  const timeval time{.tv_sec = ms / 1000, .tv_usec = ms % 1000 * 1000};
  setsockopt(connection.get(), SOL_SOCKET, SO_RCVTIMEO, &time, sizeof time);
  setsockopt(connection.get(), SOL_SOCKET, SO_SNDTIMEO, &time, sizeof time);
}

}  // namespace platform::instance
