#pragma once
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "platform/http.h"

namespace platform {

struct WebSocketRequest {
  std::string url;  // "https://host:port/path?query", or "http://"; goes out as it is, so callers encode it
  std::vector<HttpHeader> headers;
  std::string userAgent;
};

// Why a connection is over when nobody here has closed it.
struct WebSocketEnd {
  enum class Kind {
    refused,  // it never stood; code: the HTTP status of the answer, 0 without one
    closed,   // by the server; code: its reason, 1005 when it gave none
    broken,
  };
  Kind kind = Kind::broken;
  int code = 0;
};

// One connection that carries texts, from its upgrade to its end, on a thread of its own. Certificate and
// host name of a secure server are always checked. Silence doesn't end it: who needs signs of life asks for
// them.
class WebSocket {
 public:
  // Called on the socket's thread. They must not destroy the socket.
  struct Listener {
    std::function<void(std::string text)> text;  // whole messages; binary ones are dropped
    std::function<void(WebSocketEnd end)> end;   // once, and nothing after it
  };

  WebSocket(const WebSocketRequest& request, Listener listener);  // returns at once
  ~WebSocket();  // closes with 1001 and waits for the thread, for 2 seconds at most

  // From any thread. Texts wait for the upgrade and go out in their order.
  void send(std::string text);
  // Returns at once. Sends what waits, says good-bye, and tells the listener nothing more; a call that is on
  // its way may still arrive. Codes outside 1000 to 4999 go out as 1000.
  void close(int code);
  bool ended() const;  // its thread has nothing more to do

 private:
  struct State;
  std::unique_ptr<State> state_;
};

}  // namespace platform
