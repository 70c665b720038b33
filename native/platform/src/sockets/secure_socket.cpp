#include "platform/secure_socket.h"

#include <fcntl.h>
#include <linux/sockios.h>
#include <poll.h>
#include <sys/ioctl.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <cerrno>

#include "platform/clock_by_hand.h"
#include "sockets/find_host.h"
#include "sockets/reach.h"
#include "sockets/tls.h"

namespace platform {
namespace {

constexpr std::size_t pieceSize = 16384;
constexpr std::size_t sentKept = 4 << 20;  // sent bytes at the front of the queue before it is moved up
constexpr int patienceMs = 100;

}  // namespace

struct SecureSocket::State {
  std::string error;
  std::string refusal;
  int socket = -1;
  TlsContext context;
  TlsSession tls;  // null for a plain connection; reads and writes memory, not the socket
  BIO* arrived = nullptr;
  BIO* leaving = nullptr;
  pv::Bytes output;           // encrypted already
  std::size_t sent = 0;       // of the output
  std::uint64_t allSent = 0;  // given to the system since the connection began
  bool broken = false;        // something could not be encrypted, and is missing from the stream

  bool fail(std::string text) {
    error = std::move(text);
    return false;
  }

  void close() {
    tls.reset();
    context.reset();
    if (socket >= 0) ::close(socket);
    socket = -1;
    output.clear();
    sent = 0;
    allSent = 0;
    broken = false;
  }

  // Until the socket is ready, or 100 ms have passed. A fault counts as ready: the next call tells it.
  bool ready(short events) const {
    pollfd waiting = {.fd = socket, .events = events, .revents = 0};
    return poll(&waiting, 1, patienceMs) > 0;
  }

  void takeEncrypted() {
    std::array<unsigned char, pieceSize> piece;
    for (int count; (count = BIO_read(leaving, piece.data(), piece.size())) > 0;) {
      output.insert(output.end(), piece.begin(), piece.begin() + count);
    }
  }

  bool shakeHands(const std::string& host, double deadline, const std::stop_token& stop) {
    context = makeTlsContext();
    if (context) tls = makeTlsSession(context.get(), host);
    if (!tls) return fail("TLS is not available");
    arrived = BIO_new(BIO_s_mem());
    leaving = BIO_new(BIO_s_mem());
    SSL_set_bio(tls.get(), arrived, leaving);
    for (bool open = true;;) {
      const int result = SSL_do_handshake(tls.get());
      const int step = result == 1 ? SSL_ERROR_NONE : SSL_get_error(tls.get(), result);
      const std::string reason =
          step == SSL_ERROR_NONE || step == SSL_ERROR_WANT_READ ? "" : tlsErrorText(tls.get());
      takeEncrypted();
      const bool told = flush();  // an alert for the server goes out too
      refusal = reason;
      if (!reason.empty()) return fail("the secure connection was refused (" + reason + ")");
      if (!told) return fail("the secure connection failed");
      if (step == SSL_ERROR_NONE) return true;
      if (!open) return fail("the server closed the secure connection");
      do {
        if (stop.stop_requested() || realSeconds() >= deadline)
          return fail("the secure connection timed out");
        if (unsent() > 0 && !flush()) return fail("the secure connection failed");
      } while (!ready(POLLIN));
      open = read(nullptr);  // its last words may say why it refuses
    }
  }

  std::size_t unsent() const { return output.size() - sent; }

  std::size_t unconfirmed() const {
    int bytes = 0;
    return socket >= 0 && ioctl(socket, SIOCOUTQ, &bytes) == 0 ? static_cast<std::size_t>(bytes) : 0;
  }

  // What the socket has: into plain, or for TLS to read. A server that never pauses would hold the caller for good:
  // what is too much at once waits in the socket, and the server with it.
  bool read(pv::Bytes* plain) {
    constexpr std::size_t mostAtOnce = 1 << 20;
    std::array<unsigned char, pieceSize> piece;
    for (std::size_t taken = 0; taken < mostAtOnce;) {
      const ssize_t count = recv(socket, piece.data(), piece.size(), 0);
      if (count > 0) {
        taken += static_cast<std::size_t>(count);
        if (plain) {
          plain->insert(plain->end(), piece.begin(), piece.begin() + count);
        } else {
          BIO_write(arrived, piece.data(), static_cast<int>(count));
        }
        continue;
      }
      if (count < 0 && errno == EINTR) continue;
      if (count < 0 && (errno == EAGAIN || errno == EWOULDBLOCK)) return true;
      return fail(count == 0 ? "the server closed the connection" : "the connection was lost");
    }
    return true;
  }

  bool decrypt(pv::Bytes& bytes) {
    std::array<unsigned char, pieceSize> piece;
    while (true) {
      const int count = SSL_read(tls.get(), piece.data(), piece.size());
      if (count > 0) {
        bytes.insert(bytes.end(), piece.begin(), piece.begin() + count);
        continue;
      }
      const int reason = SSL_get_error(tls.get(), count);
      takeEncrypted();  // answers of TLS itself, such as new keys
      if (reason == SSL_ERROR_WANT_READ) return true;
      if (reason == SSL_ERROR_ZERO_RETURN) return fail("the server closed the connection");
      return fail("the secure connection failed (" + tlsErrorText(tls.get()) + ")");
    }
  }

  bool flush() {
    if (broken) return false;
    while (sent < output.size()) {
      const ssize_t count =
          send(socket, output.data() + sent, std::min<std::size_t>(unsent(), 1 << 20), MSG_NOSIGNAL);
      if (count > 0) {
        sent += static_cast<std::size_t>(count);
        allSent += static_cast<std::uint64_t>(count);
      } else if (count < 0 && errno == EINTR) {
        continue;
      } else if (count < 0 && (errno == EAGAIN || errno == EWOULDBLOCK)) {
        break;
      } else {
        return fail("the connection was lost");
      }
    }
    if (sent == output.size() || sent > sentKept) {
      output.erase(output.begin(), output.begin() + sent);
      sent = 0;
    }
    return true;
  }
};

SecureSocket::SecureSocket() : state_(std::make_unique<State>()) {}
SecureSocket::~SecureSocket() {
  state_->close();
}

const std::string& SecureSocket::error() const {
  return state_->error;
}
const std::string& SecureSocket::refusal() const {
  return state_->refusal;
}
std::size_t SecureSocket::unsentBytes() const {
  return state_->unsent() + state_->unconfirmed();
}
std::uint64_t SecureSocket::arrivedBytes() const {
  return state_->allSent - state_->unconfirmed();
}

void SecureSocket::abort() {
  const linger atOnce = {.l_onoff = 1, .l_linger = 0};
  if (state_->socket >= 0) setsockopt(state_->socket, SOL_SOCKET, SO_LINGER, &atOnce, sizeof(atOnce));
  state_->close();
}

bool SecureSocket::connect(const std::string& host, int port, Security security, double timeoutSeconds,
                           std::stop_token stop) {
  State& state = *state_;
  state.close();
  const double deadline = realSeconds() + timeoutSeconds;
  const auto [addresses, unknown] = findHost(host, port, deadline, stop);
  state.refusal = unknown ? "could not find " + host : "";
  if (!addresses) return state.fail(stop.stop_requested() ? "stopped" : "could not find " + host);
  state.socket = reachFirst(addresses.get(), deadline, stop).socket;
  if (state.socket < 0) return state.fail(stop.stop_requested() ? "stopped" : "could not connect to " + host);
  if (security == Security::Plain || state.shakeHands(host, deadline, stop)) return true;
  state.close();
  return false;
}

bool SecureSocket::receive(pv::Bytes& bytes) {
  if (!state_->tls) return state_->read(&bytes);
  // What came before the end is still the caller's.
  const bool open = state_->read(nullptr);
  return state_->decrypt(bytes) && open;
}

void SecureSocket::write(std::span<const unsigned char> bytes) {
  State& state = *state_;
  if (bytes.empty()) return;
  if (!state.tls) {
    state.output.insert(state.output.end(), bytes.begin(), bytes.end());
    return;
  }
  // Into memory, which takes everything at once.
  std::size_t written = 0;
  if (SSL_write_ex(state.tls.get(), bytes.data(), bytes.size(), &written) != 1) {
    state.broken = true;
    state.fail("the connection could not be encrypted");
  }
  state.takeEncrypted();
}

bool SecureSocket::flush() {
  return state_->flush();
}

}  // namespace platform
