#pragma once
#include <cstdint>
#include <memory>
#include <span>
#include <string>

namespace platform {

// A device that takes and gives raw bytes. For one thread; its end closes it.
class ByteDevice {
 public:
  virtual ~ByteDevice() = default;
  // All of it, within a second.
  [[nodiscard]] virtual bool write(std::span<const std::uint8_t> bytes) = 0;
  // What is there at once, else what comes within the time: how many bytes, 0 for none, -1 when the device is
  // gone.
  [[nodiscard]] virtual int read(std::span<std::uint8_t> buffer, int timeoutMs) = 0;

  std::string lastError;  // of the last call that failed
};

enum class OpenProblem { none, busy, noRights, gone, other };
struct OpenedDevice {
  std::unique_ptr<ByteDevice> device;  // null when there was a problem
  OpenProblem problem = OpenProblem::none;
  int error = 0;  // the system's number for it
};

// 115200 baud, 8 bits, no parity, one stop bit, no flow control. No other program may open it meanwhile.
OpenedDevice openSerialPort(const std::string& path);
bool isTerminal(const std::string& path);  // a serial port or a pseudo-terminal

}  // namespace platform
