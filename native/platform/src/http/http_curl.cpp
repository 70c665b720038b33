/*
 * Sends HTTP requests through libcurl over lines that are used again, so that open connections can
 * serve later requests. send takes an idle line or makes a new one, lets a Transfer set it up and
 * run, and puts it back. The mutex guards the list of idle lines; a line in use belongs to one
 * request.
 */
#include <mutex>
#include <utility>

#include "http/http_code.h"
#include "http/transfer.h"
#include "platform/http.h"
#include "pv/base/text.h"

namespace platform {
namespace {

void startLibrary() {
  static const CURLcode started = curl_global_init(CURL_GLOBAL_DEFAULT);
  static_cast<void>(started);
}

HttpResult failure(CURLcode code) {
  HttpResult result;
  // A refused connection, number 7, becomes 0x800C0007; httpErrorWording takes the base off again.
  result.code = httpErrors + static_cast<std::uint32_t>(code);
  return result;
}

}  // namespace

const char* httpErrorWording(std::uint32_t code) {
  return curl_easy_strerror(static_cast<CURLcode>(code - httpErrors));
}

std::string_view findHeader(const HttpHead& head, std::string_view name) {
  for (const HttpHeader& header : head.headers)
    if (pv::equalsIgnoringCase(header.name, name)) return header.value;
  return {};
}

std::int64_t writtenAt(const HttpHead& head) {
  // Without a Date header the text is empty, and curl_getdate gives -1 for it.
  return curl_getdate(std::string(findHeader(head, "Date")).c_str(), nullptr);
}

struct HttpClient::State {
  pv::BaseUrl server;
  std::string userAgent;
  HttpTimeouts timeouts;
  std::stop_token stop;
  std::mutex lock;
  std::vector<std::unique_ptr<HttpLine>> idle;  // with their connections

  std::unique_ptr<HttpLine> takeLine() {
    const std::lock_guard guard(lock);
    if (idle.empty()) return std::make_unique<HttpLine>();
    std::unique_ptr<HttpLine> line = std::move(idle.back());
    idle.pop_back();
    return line;
  }
  void keepLine(std::unique_ptr<HttpLine> line) {
    const std::lock_guard guard(lock);
    idle.push_back(std::move(line));
  }
};

HttpClient::HttpClient(const pv::BaseUrl& server, std::string userAgent, HttpTimeouts timeouts,
                       std::stop_token stop)
    : state_(std::make_unique<State>()) {
  startLibrary();
  state_->server = server;
  state_->userAgent = std::move(userAgent);
  state_->timeouts = timeouts;
  state_->stop = std::move(stop);
}

HttpClient::~HttpClient() = default;

HttpResult HttpClient::send(const HttpRequest& request) {
  if (state_->server.none()) return failure(CURLE_COULDNT_RESOLVE_HOST);
  if (state_->stop.stop_requested()) return failure(CURLE_ABORTED_BY_CALLBACK);

  std::unique_ptr<HttpLine> line = state_->takeLine();
  HttpResult result;
  {
    // It has to end inside this block: its destructor resets the line's easy handle, and that must
    // happen before keepLine lets another thread take the line.
    Transfer transfer(*line, request, request.timeouts.value_or(state_->timeouts));
    if (!transfer.prepare(state_->server, state_->userAgent)) return failure(CURLE_FAILED_INIT);
    result = transfer.run(state_->stop);
  }
  // After a stop the line is destroyed instead, which closes its connections.
  if (!state_->stop.stop_requested()) state_->keepLine(std::move(line));
  return result;
}

}  // namespace platform
