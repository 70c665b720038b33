#pragma once
#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <stop_token>
#include <string>
#include <string_view>
#include <vector>

#include "pv/base/url.h"

// HTTP as the program's own servers speak it: requests go out as they were written, and an answer that never
// came is told apart from every status.
namespace platform {

// How long nothing may arrive or leave, never how long the whole transfer takes.
struct HttpTimeouts {
  int connectMs = 30000;  // name look-up, connection and TLS together
  int sendMs = 30000;
  int receiveMs = 60000;
};

struct HttpHeader {
  std::string name, value;
};

struct HttpHead {
  int status = 0;
  std::vector<HttpHeader> headers;  // every line, repeated ones too
};
// The first header of that name in any case, or "".
std::string_view findHeader(const HttpHead& head, std::string_view name);
// When it was written by the server's clock, in whole seconds since 1970; not above 0 when it doesn't say.
std::int64_t writtenAt(const HttpHead& head);

struct HttpRequest {
  std::string method = "GET";
  std::string target;                    // "/worlds/a?b=c": goes out byte for byte, so callers encode it
  std::vector<HttpHeader> headers;       // in this order, beside Host, User-Agent and Content-Length
  std::string_view body;                 // must live until send returns
  std::optional<HttpTimeouts> timeouts;  // for this request alone
  bool followRedirects = false;          // never from TLS to plain
  std::function<bool(const HttpHead&)> onHead;   // before the body; false stops
  std::function<bool(std::string_view)> onBody;  // pieces up to 64 KiB; false stops
};

enum class HttpEnd {
  complete,    // the whole answer came, whatever its status
  stopped,     // by one of the callbacks
  bodyFailed,  // the head came, the body broke off
  noAnswer,
};

struct HttpResult {
  HttpEnd end = HttpEnd::noAnswer;
  bool late = false;  // there is a server, and nothing came from it in time
  HttpHead head;
  std::uint32_t code = 0;  // for errorText; 0 when complete
};

// One server, with the connections to it. A request for the stop ends every send within milliseconds with
// noAnswer; later ones fail at once.
class HttpClient {
 public:
  HttpClient(const pv::BaseUrl& server, std::string userAgent, HttpTimeouts timeouts,
             std::stop_token stop = {});
  ~HttpClient();

  // Blocks; several threads may be inside. The target is absolute: the server's own path is not put before
  // it.
  HttpResult send(const HttpRequest& request);

 private:
  struct State;
  std::unique_ptr<State> state_;
};

}  // namespace platform
