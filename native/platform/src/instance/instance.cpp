/*
 * Lets one process at a time hold a name, through an flock on a lock file, and lets later starts
 * hand it a text over a local socket. acquire takes the lock and opens the listener, listen starts
 * the thread that answers callers, and release ends that thread before it gives up the name.
 * handOver is the other side: it connects, sends tag and text as one message and waits for a
 * one-byte reply. Without a held name listen does nothing, so acquire comes first.
 */
#include "platform/instance.h"

#include <fcntl.h>
#include <poll.h>
#include <sys/eventfd.h>
#include <sys/file.h>
#include <sys/socket.h>
#include <unistd.h>

#include <array>
#include <cerrno>
#include <cstdint>
#include <cstring>
#include <system_error>
#include <thread>

#include "instance/socket.h"

namespace platform {

using instance::Descriptor;

// The thread works on a bare pointer to this, and destroying a joinable std::thread ends the
// program, so release() joins before it drops the state.
struct Instance::State {
  std::string path;
  Descriptor lock;  // held while this process has the name; the system frees it after a crash
  Descriptor listener;
  Descriptor stop;
  std::function<void(const std::string&)> received;
  std::thread thread;

  void answer(const Descriptor& connection) const;
  void run() const;
};

Instance::Instance() = default;
Instance::~Instance() {
  release();
}

// False only when somebody else has the lock. If the lock file can't be opened or flock fails in
// another way, the answer is true without a state, and listen() then does nothing.
bool Instance::acquire(const std::string& name) {
  // An flock belongs to the open file, so taking the same name again would otherwise fail on this
  // process's own lock.
  release();
  auto state = std::make_unique<State>();
  state->lock = Descriptor(open(instance::lockPath(name).c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600));
  if (!state->lock) return true;
  if (flock(state->lock.get(), LOCK_EX | LOCK_NB) != 0) return errno != EWOULDBLOCK;
  state->path = instance::socketPath(name);
  // Only under the lock: listenAt removes the file at this path, which could else be the socket of
  // a running holder.
  state->listener = instance::listenAt(state->path);
  state_ = std::move(state);
  return true;
}

void Instance::listen(std::function<void(const std::string&)> received) {
  if (!state_ || !state_->listener || state_->thread.joinable()) return;
  // Set before the thread starts, which reads it without a mutex.
  state_->received = std::move(received);
  state_->stop = Descriptor(eventfd(0, EFD_CLOEXEC));
  if (!state_->stop) return;
  try {
    state_->thread = std::thread([state = state_.get()] { state->run(); });
  } catch (const std::system_error&) {  // then later starts find nobody who answers, and start as a first one
    state_->listener = Descriptor();
  }
}

// Must not be called from the received callback, which runs on the very thread that is joined
// here.
void Instance::release() {
  if (!state_) return;
  if (state_->thread.joinable()) {
    const std::uint64_t one = 1;
    [[maybe_unused]] const ssize_t written = write(state_->stop.get(), &one, sizeof one);
    state_->thread.join();
  }
  if (state_->listener) unlink(state_->path.c_str());  // before the lock: the next holder makes its own
  state_.reset();
}

void Instance::State::run() const {
  std::array<pollfd, 2> waited = {pollfd{listener.get(), POLLIN, 0}, pollfd{stop.get(), POLLIN, 0}};
  for (;;) {
    if (poll(waited.data(), waited.size(), -1) < 0 && errno != EINTR) return;
    // Looked at before the listener, so callers in the queue can't delay release(). The eventfd is
    // not read, so it stays readable.
    if (waited[1].revents) return;
    if (!waited[0].revents) continue;
    const Descriptor connection(accept4(listener.get(), nullptr, nullptr, SOCK_CLOEXEC));
    if (connection && instance::peerIsThisUser(connection)) answer(connection);
  }
}

void Instance::State::answer(const Descriptor& connection) const {
  // One byte more than is allowed, to tell a text that is too long from the longest one.
  std::array<char, sizeof instance::tag + instance::mostText + 1> message;
  instance::limitWaiting(connection, 1000);  // nobody keeps the next one waiting
  const ssize_t length = recv(connection.get(), message.data(), message.size(), 0);
  if (length <= 0) return;
  constexpr std::size_t head = sizeof instance::tag;
  const auto size = static_cast<std::size_t>(length);
  const bool understood =
      size >= head && size < message.size() && std::memcmp(message.data(), instance::tag, head) == 0;
  // The callback runs before the reply, so a slow one keeps both this caller and the next waiting.
  if (understood) received(std::string(message.data() + head, size - head));
  send(connection.get(), "", 1, MSG_NOSIGNAL);
}

// timeoutMs counts for the send and for the reply separately. EAGAIN means that the time ran out:
// somebody has the socket but is busy, and that counts as handed over.
bool handOver(const std::string& name, const std::string& text, int timeoutMs) {
  const Descriptor connection = instance::connectTo(instance::socketPath(name));
  if (!connection || !instance::peerIsThisUser(connection)) return false;
  instance::limitWaiting(connection, timeoutMs);
  const std::string message = std::string(instance::tag, sizeof instance::tag) + text;
  if (send(connection.get(), message.data(), message.size(), MSG_NOSIGNAL) < 0) return errno == EAGAIN;
  char answer = 0;
  return recv(connection.get(), &answer, 1, 0) > 0 || errno == EAGAIN;
}

}  // namespace platform
