#include "toolbox/social_client.h"

#include "pv/base/text.h"
#include "pv/base/version.h"
#include "pv/social/rider_text.h"

namespace pvw {
namespace {

constexpr std::size_t longestAnswer = 32 << 20;
constexpr std::size_t largeBody = 1 << 20;
constexpr int quickMs = 15000, patientMs = 120000;
constexpr platform::HttpTimeouts quick{quickMs, quickMs, quickMs}, patient{quickMs, patientMs, patientMs};

std::string userAgent() {
  return std::string("Pelvantir/") + pv::appVersion;
}

SocialResult noAnswer(const char* message) {
  SocialResult result;
  result.message = message;
  result.code = "offline";
  return result;
}

SocialResult retryLaterResult() {
  return noAnswer("No connection. It will be tried again later.");
}

void readError(SocialResult& result) {
  if (result.ok()) return;
  const pv::Json error = result.body["error"];
  result.message = pv::social::riderText(error["message"], pv::social::longestText);
  if (result.message.empty()) result.message = pv::formatString("The server answered %d.", result.status);
  result.code = pv::jsonStringOr(error["code"], "");
}

struct Exchange {
  bool whole = false;
  bool cut = false;  // the head came, the answer behind it did not
  bool tooLong = false;
  SocialResult result;
};

Exchange exchange(platform::HttpClient& http, platform::HttpRequest& request, std::size_t limit) {
  Exchange done;
  request.onBody = [&](std::string_view piece) {
    done.tooLong = piece.size() > limit - done.result.text.size();
    if (!done.tooLong) done.result.text += piece;
    return !done.tooLong;
  };
  const platform::HttpResult answer = http.send(request);
  done.whole = answer.end == platform::HttpEnd::complete;
  done.cut = answer.end == platform::HttpEnd::bodyFailed;
  done.result.status = answer.head.status;
  return done;
}

}  // namespace

SocialResult offlineResult() {
  return noAnswer("No connection. Groups need the network.");
}

std::string idPath(std::string_view folder, std::string_view id, std::string_view rest) {
  std::string path(folder);
  // Dots alone would climb out of the folder.
  path += id.find_first_not_of('.') == std::string_view::npos ? pv::replaceAll(std::string(id), ".", "%2E")
                                                              : pv::percentEncode(id);
  return path += rest;
}

SocialClient::SocialClient(const std::string& baseUrl, std::stop_token stop)
    : server_(pv::parseBaseUrl(baseUrl)), http_(server_, userAgent(), quick, std::move(stop)) {}

SocialResult SocialClient::request(const std::string& method, const std::string& path, std::string_view body,
                                   const std::string& contentType, const std::string& session) {
  if (server_.none()) return offlineResult();
  platform::HttpRequest request;
  request.method = method;
  request.target = server_.path + "/social/v1" + path;
  request.headers = {{"Accept", "application/json"}, {"Cache-Control", "no-cache"}};
  if (!session.empty()) request.headers.push_back({"x-pelvantir-session", session});
  if (!contentType.empty()) request.headers.push_back({"Content-Type", contentType});
  request.body = body;
  if (body.size() > largeBody) request.timeouts = patient;
  Exchange done = exchange(http_, request, longestAnswer);
  if (!done.whole) return offlineResult();
  done.result.body = pv::Json::parse(done.result.text);
  readError(done.result);
  return std::move(done.result);
}

SocialResult SocialClient::requestJson(const std::string& method, const std::string& path,
                                       const pv::Json& body, const std::string& session) {
  if (!body) return request(method, path, {}, "", session);
  return request(method, path, body.dump(), "application/json", session);
}

SocialResult transferRequest(const std::string& baseUrl, const SocialTransfer& transfer,
                             std::stop_token stop) {
  const pv::BaseUrl server = pv::parseBaseUrl(baseUrl);
  if (server.none()) return retryLaterResult();
  platform::HttpClient http(server, userAgent(), patient, std::move(stop));
  platform::HttpRequest request;
  request.method = transfer.method;
  request.target = server.path + "/social/v1" + transfer.path;
  request.headers = {{"Accept", "application/json"}, {"Content-Type", "application/octet-stream"}};
  if (!transfer.session.empty()) request.headers.push_back({"x-pelvantir-session", transfer.session});
  request.body = transfer.body;
  Exchange done = exchange(http, request, transfer.limit);
  if (done.tooLong) {
    SocialResult result;
    result.message = "The answer was too long.";
    result.code = "too-long";
    return result;
  }
  SocialResult& result = done.result;
  const bool taken = transfer.statusIsEnough && done.cut && result.ok();
  if (!done.whole && !taken) return retryLaterResult();
  if (transfer.raw && result.ok()) {
    *transfer.raw = std::move(result.text);
  } else {
    result.body = pv::Json::parse(result.text);
    readError(result);
  }
  result.text.clear();
  return std::move(result);
}

}  // namespace pvw
