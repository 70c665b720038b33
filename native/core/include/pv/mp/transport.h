#pragma once
#include <cstdint>
#include <string>
#include <utility>
#include <vector>

namespace pv::mp {

using HeaderList = std::vector<std::pair<std::string, std::string>>;

// What carries a room's texts: a socket, or a room inside the program. Called on the session's thread only.
// It answers with the client's on… calls, which it never makes from inside one of these. When a connection
// ends without having been closed here, exactly one of onClosed, onError and onReceiveFailed says so, and
// nothing follows it.
class Transport {
 public:
  virtual ~Transport() = default;

  // Returns at once. Texts sent before the connection stands wait and go out in their order.
  virtual void connect(std::uint64_t connection, const std::string& url, const HeaderList& headers) = 0;
  virtual void send(std::uint64_t connection, const std::string& text) = 0;
  // Nothing is heard of the connection after this. Codes outside 1000 to 4999 go out as 1000.
  virtual void close(std::uint64_t connection, int code) = 0;
};

}  // namespace pv::mp
