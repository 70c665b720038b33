#include <fcntl.h>
#include <poll.h>
#include <sys/ioctl.h>
#include <sys/stat.h>
#include <termios.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>

#include "platform/clock_by_hand.h"
#include "platform/serial.h"

namespace platform {
namespace {

constexpr double writeSeconds = 1;

OpenProblem problemOf(int error) {
  switch (error) {
    case EBUSY:
      return OpenProblem::busy;
    case EACCES:
    case EPERM:
      return OpenProblem::noRights;
    case ENOENT:
    case ENODEV:
    case ENXIO:
    case EIO:
      return OpenProblem::gone;
    default:
      return OpenProblem::other;
  }
}

class SerialPort : public ByteDevice {
 public:
  explicit SerialPort(int file) : file_(file) {}
  ~SerialPort() override {
    ioctl(file_, TIOCNXCL);  // a terminal that outlives this would stay closed to all
    ::close(file_);
  }

  bool write(std::span<const std::uint8_t> bytes) override {
    for (const double end = realSeconds() + writeSeconds; !bytes.empty();) {
      const ssize_t sent = ::write(file_, bytes.data(), bytes.size());
      if (sent > 0) {
        bytes = bytes.subspan(static_cast<std::size_t>(sent));
        continue;
      }
      if (sent < 0 && errno != EAGAIN && errno != EINTR) return fail("write", errno);
      const double left = end - realSeconds();
      if (left <= 0) return fail("write", ETIMEDOUT);
      pollfd ready = {file_, POLLOUT, 0};
      ::poll(&ready, 1, static_cast<int>(left * 1000) + 1);
      if (ready.revents & (POLLHUP | POLLERR | POLLNVAL)) return fail("write", ENODEV);
    }
    return true;
  }

  int read(std::span<std::uint8_t> buffer, int timeoutMs) override {
    pollfd ready = {file_, POLLIN, 0};
    if (::poll(&ready, 1, std::max(timeoutMs, 1)) <= 0) return 0;
    if (!(ready.revents & POLLIN)) return fail("read", ENODEV) - 1;
    const ssize_t count = ::read(file_, buffer.data(), buffer.size());
    if (count > 0) return static_cast<int>(count);
    if (count < 0 && (errno == EAGAIN || errno == EINTR)) return 0;
    return fail("read", count < 0 ? errno : ENODEV) - 1;  // readable, and yet nothing: the other end is gone
  }

 private:
  bool fail(const char* what, int error) {
    lastError = std::string(what) + " error " + std::to_string(error);
    return false;
  }

  int file_;
};

bool setUp(int file) {
  termios settings{};
  if (tcgetattr(file, &settings) != 0) return false;
  cfmakeraw(&settings);
  settings.c_cflag &= ~static_cast<tcflag_t>(CSTOPB | CRTSCTS | PARENB);
  settings.c_cflag |= CLOCAL | CREAD;
  settings.c_cc[VMIN] = settings.c_cc[VTIME] = 0;
  cfsetspeed(&settings, B115200);
  if (tcsetattr(file, TCSANOW, &settings) != 0) return false;
  int lines = TIOCM_DTR | TIOCM_RTS;
  ioctl(file, TIOCMBIS, &lines);  // a pseudo-terminal has none
  tcflush(file, TCIOFLUSH);
  return true;
}

}  // namespace

bool isTerminal(const std::string& path) {
  struct stat status;
  return stat(path.c_str(), &status) == 0 && S_ISCHR(status.st_mode);
}

OpenedDevice openSerialPort(const std::string& path) {
  const int file = ::open(path.c_str(), O_RDWR | O_NOCTTY | O_NONBLOCK | O_CLOEXEC);
  if (file < 0) return {nullptr, problemOf(errno), errno};
  auto port = std::make_unique<SerialPort>(file);
  if (ioctl(file, TIOCEXCL) != 0 || !setUp(file)) return {nullptr, problemOf(errno), errno};
  return {std::move(port)};
}

}  // namespace platform
