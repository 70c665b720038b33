#include "toolbox/social_client.h"

#include <algorithm>

#include "platform/clock.h"
#include "pv/base/text.h"
#include "pv/social/rider_text.h"
#include "toolbox/network.h"

namespace pvw {
namespace {

constexpr std::size_t longestAnswer = 32 << 20;
constexpr std::size_t largeBody = 1 << 20;
constexpr int quickMs = 15000, patientMs = 120000;
constexpr platform::HttpTimeouts quick{quickMs, quickMs, quickMs}, patient{quickMs, patientMs, patientMs};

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

// The server's second lies between asking and hearing, or this PC's clock is wrong.
double clockBehindMs(const platform::HttpHead& head, double askedMs) {
  const double told = 1000 * static_cast<double>(platform::writtenAt(head));
  if (told <= 0) return 0;
  return std::max(told - platform::wallMs(), std::min(told + 1000 - askedMs, 0.0));
}

enum class Enough { answer, status };  // the service has taken what was sent, also when its answer breaks off

SocialResult exchange(platform::HttpClient& http, platform::HttpRequest& request, std::size_t limit,
                      Enough enough = Enough::answer) {
  SocialResult result;
  request.onBody = [&](std::string_view piece) {
    if (piece.size() > limit - result.text.size()) return false;
    result.text += piece;
    return true;
  };
  const auto askedMs = platform::wallMs();
  platform::HttpResult answer = http.send(request);
  result.clockBehindMs = clockBehindMs(answer.head, askedMs);
  const bool cut = answer.end == platform::HttpEnd::bodyFailed && answer.head.status / 100 == 2;
  if (cut && enough == Enough::status) answer.end = platform::HttpEnd::complete;
  result.reply = replyOf(answer, result.text);
  result.status = statusOf(answer, result.reply);
  return result;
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
    : server_(pv::parseBaseUrl(baseUrl)), http_(server_, serviceAgent(), quick, std::move(stop)) {}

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
  SocialResult result = exchange(http_, request, longestAnswer);
  if (result.status == 0) return offlineResult();
  result.body = pv::Json::parse(result.text);
  readError(result);
  return result;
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
  platform::HttpClient http(server, serviceAgent(), patient, std::move(stop));
  platform::HttpRequest request;
  request.method = transfer.method;
  request.target = server.path + "/social/v1" + transfer.path;
  request.headers = {{"Accept", "application/json"}, {"Content-Type", "application/octet-stream"}};
  if (!transfer.session.empty()) request.headers.push_back({"x-pelvantir-session", transfer.session});
  request.body = transfer.body;
  SocialResult result =
      exchange(http, request, transfer.limit, transfer.statusIsEnough ? Enough::status : Enough::answer);
  if (result.status == 0 && result.reply == Reply::refused) {
    result.message = "The answer was too long.";
    result.code = "too-long";
    result.text.clear();
    return result;
  }
  if (result.status == 0) return retryLaterResult();
  if (transfer.raw && result.ok()) {
    *transfer.raw = std::move(result.text);
  } else {
    result.body = pv::Json::parse(result.text);
    readError(result);
  }
  result.text.clear();
  return result;
}

}  // namespace pvw
