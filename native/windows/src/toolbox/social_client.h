#pragma once
#include <cstddef>
#include <stop_token>
#include <string>

#include "platform/http.h"
#include "pv/base/json.h"
#include "toolbox/reply.h"

namespace pvw {

// The answer of the communities service to one request.
struct SocialResult {
  int status = 0;  // of HTTP; 0: no whole answer of the service's own
  Reply reply = Reply::silent;
  pv::Json body;             // null when the answer is no JSON
  std::string message;       // for the rider, when the request failed
  std::string code;          // of the service's error; "offline" without an answer
  std::string text;          // the answer's bytes, such as a shared file
  double clockBehindMs = 0;  // by how much this PC's clock must be wrong, as the server tells the time

  bool ok() const { return reply == Reply::taken; }
  // The service knows no such thing. A gateway's page that says so as well is no word of the service.
  bool absent() const { return reply == Reply::refused && status == 404; }
};
SocialResult offlineResult();

// Talks to the communities service. Requests block: for workers, one thread at a time. Paths come without
// "/social/v1"; ids in them go through idPath. The session is AccountClient::sessionToken, "" when signed out; it
// is sent nowhere but to this server.
class SocialClient {
 public:
  // Without an https:// before it the server is a secure one as well. A stop ends requests at once.
  explicit SocialClient(const std::string& baseUrl, std::stop_token stop = {});

  SocialResult request(const std::string& method, const std::string& path, std::string_view body,
                       const std::string& contentType, const std::string& session);
  // A null body sends none.
  SocialResult requestJson(const std::string& method, const std::string& path, const pv::Json& body,
                           const std::string& session);

 private:
  pv::BaseUrl server_;
  platform::HttpClient http_;
};

// "/groups/" and an id from outside: encoded, so that it stays one part of the path.
std::string idPath(std::string_view folder, std::string_view id, std::string_view rest = {});

// One slow request with a file in either direction, from any thread. A successful answer goes to raw when given, else
// into the body. One that breaks off or is longer than limit is a failure: half a file would look like a whole one.
struct SocialTransfer {
  std::string method, path;
  std::string_view body;
  std::string session;
  std::string* raw = nullptr;
  std::size_t limit = 32 << 20;
  bool statusIsEnough = false;  // the service has taken what was sent, also when its answer breaks off
};
SocialResult transferRequest(const std::string& baseUrl, const SocialTransfer& transfer,
                             std::stop_token stop = {});

}  // namespace pvw
