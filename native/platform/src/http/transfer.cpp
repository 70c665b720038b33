/*
 * Carries one HTTP request over a line of libcurl handles and gives its result. prepare sets the
 * options and must succeed before run, which drives the multi handle in a loop until the transfer
 * ends, the stop token fires or the server is silent too long. Meanwhile libcurl calls the static
 * functions on this same thread; they fill head_, hand head and body to the request's callbacks
 * and move lastNews_ forward, from which idleSecondsLeft works out the time left. finish turns the
 * outcome into the result, and the destructor readies the line for its next use.
 */
#include "http/transfer.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>

#include "http/http_code.h"
#include "http/proxy.h"
#include "platform/clock_by_hand.h"
#include "pv/base/text.h"

namespace platform {
namespace {

constexpr long bufferBytes = 65536;
// One that rests for longer may belong to a network that the PC has left: nobody would answer on it.
constexpr long longestIdleSeconds = 10;

std::string urlOf(const pv::BaseUrl& server, const std::string& target) {
  const bool ipv6 = server.host.find(':') != std::string::npos;
  const std::string host = ipv6 ? "[" + server.host + "]" : server.host;
  return (server.secure ? "https://" : "http://") + host + ":" + std::to_string(server.port) + target;
}

bool hasLineEnd(std::string_view text) {
  // The length 3 is given because the set holds a zero byte; without it the set would end there
  // and zero bytes would pass.
  return text.find_first_of(std::string_view("\r\n\0", 3)) != std::string_view::npos;
}

}  // namespace

HttpLine::HttpLine() : easy(curl_easy_init()), multi(curl_multi_init()) {}

HttpLine::~HttpLine() {
  curl_easy_cleanup(easy);
  // The connections live in the multi handle, so they outlast single transfers and close here.
  curl_multi_cleanup(multi);
}

Transfer::Transfer(HttpLine& line, const HttpRequest& request, const HttpTimeouts& timeouts)
    : line_(line), request_(request), timeouts_(timeouts) {}

// Header texts may carry a session.
Transfer::~Transfer() {
  // The handle still points to this object and to headers_, so it is reset before the list is
  // freed. A reset keeps the connections.
  curl_easy_reset(line_.easy);
  for (curl_slist* item = headers_; item; item = item->next)
    explicit_bzero(item->data, std::strlen(item->data));
  curl_slist_free_all(headers_);
}

bool Transfer::prepare(const pv::BaseUrl& server, const std::string& userAgent) {
  if (!line_.easy || !line_.multi) return false;
  for (const HttpHeader& header : request_.headers)
    if (hasLineEnd(header.name) || hasLineEnd(header.value)) return false;  // it would be a second header

  // A request that finds one dead would go through the next as well. Behind a redirect another host has its own.
  curl_multi_setopt(line_.multi, CURLMOPT_MAXCONNECTS, request_.followRedirects ? 2L : 1L);
  CURL* easy = line_.easy;
  curl_easy_setopt(easy, CURLOPT_URL, urlOf(server, request_.target).c_str());
  curl_easy_setopt(easy, CURLOPT_USERAGENT, userAgent.c_str());
  curl_easy_setopt(easy, CURLOPT_PATH_AS_IS, 1L);
  curl_easy_setopt(easy, CURLOPT_HTTP_VERSION, static_cast<long>(CURL_HTTP_VERSION_1_1));
  curl_easy_setopt(easy, CURLOPT_PROTOCOLS_STR, "http,https");
  curl_easy_setopt(easy, CURLOPT_FOLLOWLOCATION, request_.followRedirects ? 1L : 0L);
  // A request that began with https can't be led on to plain http.
  curl_easy_setopt(easy, CURLOPT_REDIR_PROTOCOLS_STR, server.secure ? "https" : "http,https");
  curl_easy_setopt(easy, CURLOPT_MAXREDIRS, 10L);
  curl_easy_setopt(easy, CURLOPT_NOSIGNAL, 1L);
  curl_easy_setopt(easy, CURLOPT_QUICK_EXIT, 1L);  // a stop does not wait for a name look-up
  curl_easy_setopt(easy, CURLOPT_BUFFERSIZE, bufferBytes);
  curl_easy_setopt(easy, CURLOPT_CONNECTTIMEOUT_MS, static_cast<long>(timeouts_.connectMs));
  curl_easy_setopt(easy, CURLOPT_MAXAGE_CONN, longestIdleSeconds);
  // When a kept connection ends without an answer the library asks once more by itself. The server may have done its
  // work: what a POST makes would be there twice, and what a DELETE removes couldn't be found.
  if (request_.method == "POST" || request_.method == "DELETE")
    curl_easy_setopt(easy, CURLOPT_FRESH_CONNECT, 1L);
  curl_easy_setopt(easy, CURLOPT_NOPROXY, hostsWithoutProxy().c_str());
  curl_easy_setopt(easy, CURLOPT_SUPPRESS_CONNECT_HEADERS, 1L);

  curl_easy_setopt(easy, CURLOPT_HEADERFUNCTION, onHeaderLine);
  curl_easy_setopt(easy, CURLOPT_HEADERDATA, this);
  curl_easy_setopt(easy, CURLOPT_WRITEFUNCTION, onBodyPiece);
  curl_easy_setopt(easy, CURLOPT_WRITEDATA, this);
  // Without this 0 libcurl never calls onProgress.
  curl_easy_setopt(easy, CURLOPT_NOPROGRESS, 0L);
  curl_easy_setopt(easy, CURLOPT_XFERINFOFUNCTION, onProgress);
  curl_easy_setopt(easy, CURLOPT_XFERINFODATA, this);
  curl_easy_setopt(easy, CURLOPT_PREREQFUNCTION, onConnected);
  curl_easy_setopt(easy, CURLOPT_PREREQDATA, this);
  setTrust();
  setBody();
  setHeaders();
  return true;
}

// The library does not read this variable itself.
void Transfer::setTrust() {
  const char* file = std::getenv("SSL_CERT_FILE");
  if (file && *file) curl_easy_setopt(line_.easy, CURLOPT_CAINFO, file);
}

void Transfer::setBody() {
  const std::string& method = request_.method;
  if (method == "GET") return;
  curl_easy_setopt(line_.easy, CURLOPT_CUSTOMREQUEST, method.c_str());
  if (request_.body.empty() && method == "DELETE") return;
  // The size is set because a body may hold zero bytes. The body itself isn't copied by libcurl,
  // so it has to stay unchanged until run is over.
  curl_easy_setopt(line_.easy, CURLOPT_POSTFIELDSIZE_LARGE, static_cast<curl_off_t>(request_.body.size()));
  curl_easy_setopt(line_.easy, CURLOPT_POSTFIELDS, request_.body.empty() ? "" : request_.body.data());
}

void Transfer::setHeaders() {
  const auto given = [&](std::string_view name) {
    return std::any_of(request_.headers.begin(), request_.headers.end(),
                       [&](const HttpHeader& header) { return pv::equalsIgnoringCase(header.name, name); });
  };
  // A name without a value takes the library's own header away.
  for (const char* automatic : {"Accept", "Expect", "Content-Type"})
    if (!given(automatic)) addHeader(std::string(automatic) + ":");
  for (const HttpHeader& header : request_.headers) {
    // libcurl takes "Name;" as a header with an empty value; "Name:" would remove it instead.
    std::string line = header.name + (header.value.empty() ? ";" : ": " + header.value);
    addHeader(line);
    explicit_bzero(line.data(), line.size());
  }
  curl_easy_setopt(line_.easy, CURLOPT_HTTPHEADER, headers_);
}

void Transfer::addHeader(const std::string& line) {
  if (curl_slist* longer = curl_slist_append(headers_, line.c_str())) headers_ = longer;
}

// --- what comes back ---

int Transfer::onConnected(void* self, char*, char*, int, int) {
  auto& transfer = *static_cast<Transfer*>(self);
  // From here the silence of the server counts; until now the connect timeout was in charge.
  transfer.connected_ = true;
  transfer.lastNews_ = realSeconds();
  return CURL_PREREQFUNC_OK;
}

int Transfer::onProgress(void* self, curl_off_t, curl_off_t received, curl_off_t, curl_off_t sent) {
  auto& transfer = *static_cast<Transfer*>(self);
  const auto all = static_cast<curl_off_t>(transfer.request_.body.size());
  if (sent == all && transfer.sent_ != all)
    transfer.lastNews_ = realSeconds();  // now the answer may take its time
  // After a redirect both begin anew.
  transfer.moved(static_cast<std::size_t>(std::max<curl_off_t>(received - transfer.received_, 0) +
                                          std::max<curl_off_t>(sent - transfer.sent_, 0)));
  transfer.received_ = received;
  transfer.sent_ = sent;
  return 0;
}

// A server that sends a byte a second would hold whoever waits for it, and all that waits behind, for ever.
void Transfer::moved(std::size_t bytes) {
  // Bytes are gathered until there are 1024: of two pieces of 600 the second counts as news, and
  // the sum begins again at 0.
  constexpr std::size_t news = 1024;
  fresh_ += bytes;
  if (fresh_ < news) return;
  fresh_ = 0;
  lastNews_ = realSeconds();
}

std::size_t Transfer::onHeaderLine(char* data, std::size_t size, std::size_t count, void* self) {
  auto& transfer = *static_cast<Transfer*>(self);
  transfer.moved(size * count);
  return transfer.takeHeaderLine({data, size * count}) ? size * count : 0;
}

bool Transfer::takeHeaderLine(std::string_view line) {
  if (headGiven_) return true;  // lines behind the body
  while (line.ends_with('\n') || line.ends_with('\r')) line.remove_suffix(1);
  if (line.starts_with("HTTP/")) {  // also behind a redirect or "100 Continue"
    head_ = {};
    const std::size_t blank = line.find(' ');
    // "HTTP/1.1 404 Not Found" is cut to " 404 Not Found", where atoi skips the blank and stops
    // after 404.
    if (blank != std::string_view::npos) head_.status = std::atoi(std::string(line.substr(blank)).c_str());
    return true;
  }
  if (!line.empty()) {
    const std::size_t colon = line.find(':');
    if (colon != std::string_view::npos)
      head_.headers.push_back({std::string(line.substr(0, colon)), pv::trimText(line.substr(colon + 1))});
    return true;
  }
  // An empty line ends a head. One that isn't final, such as 100 or a redirect that is followed,
  // is passed over, and the next status line replaces it.
  if (!headIsFinal()) return true;
  headGiven_ = true;
  lastNews_ = realSeconds();
  stoppedByCaller_ = request_.onHead && !request_.onHead(head_);
  return !stoppedByCaller_;
}

bool Transfer::headIsFinal() const {
  if (head_.status < 200) return false;
  return !request_.followRedirects || head_.status / 100 != 3 || findHeader(head_, "Location").empty();
}

std::size_t Transfer::onBodyPiece(char* data, std::size_t size, std::size_t count, void* self) {
  auto& transfer = *static_cast<Transfer*>(self);
  const double before = realSeconds();
  transfer.stoppedByCaller_ = transfer.request_.onBody && !transfer.request_.onBody({data, size * count});
  transfer.lastNews_ += realSeconds() - before;  // a slow disk is no silent server
  return transfer.stoppedByCaller_ ? 0 : size * count;
}

// --- the way there ---

double Transfer::idleSecondsLeft() const {
  // Not a deadline but the longest wait of one round in run; the connect timeout ends the attempt.
  if (!connected_) return 1;
  // An answer that starts before the whole body is sent already counts as receiving, and receiveMs
  // holds. With 30000 and news 12 seconds ago, 18 seconds are left.
  const bool sending = sent_ < static_cast<curl_off_t>(request_.body.size()) && head_.status == 0;
  return lastNews_ + (sending ? timeouts_.sendMs : timeouts_.receiveMs) / 1000.0 - realSeconds();
}

HttpResult Transfer::run(const std::stop_token& stop) {
  // A stop may come from another thread while curl_multi_poll sleeps; curl_multi_wakeup may be
  // called from there and ends the wait at once.
  const std::stop_callback wake(stop, [multi = line_.multi] { curl_multi_wakeup(multi); });
  CURLcode code = CURLE_FAILED_INIT;
  if (curl_multi_add_handle(line_.multi, line_.easy) != CURLM_OK) return finish(code);
  for (int running = 1;;) {
    if (curl_multi_perform(line_.multi, &running) != CURLM_OK) break;
    // Asked before the result is read, so a stop wins even when the transfer ended in the same
    // round.
    if (stop.stop_requested()) {
      code = CURLE_ABORTED_BY_CALLBACK;
      break;
    }
    if (running == 0) {
      int left = 0;
      if (const CURLMsg* message = curl_multi_info_read(line_.multi, &left)) code = message->data.result;
      break;
    }
    const double seconds = idleSecondsLeft();
    if (seconds <= 0) {
      code = CURLE_OPERATION_TIMEDOUT;
      break;
    }
    // At most about a second, so that the silence is checked again. The added 1 keeps a rest below
    // a millisecond from becoming 0, which would spin: 0.25 seconds wait 251, 0.0004 wait 1.
    curl_multi_poll(line_.multi, nullptr, 0, static_cast<int>(std::min(seconds, 1.0) * 1000) + 1, nullptr);
  }
  // The line may serve another request, and its handle can't be added again while it is still in.
  curl_multi_remove_handle(line_.multi, line_.easy);
  HttpResult result = finish(code);
  // finish would report bodyFailed or stopped once a head had come; after a stop the caller gets
  // noAnswer either way.
  if (stop.stop_requested() && code != CURLE_OK) result.end = HttpEnd::noAnswer;
  return result;
}

HttpResult Transfer::finish(CURLcode code) {
  HttpResult result;
  // libcurl gives the same code when the connect timeout runs out; connected_ tells a slow answer
  // from a connection that never came about.
  result.late = connected_ && code == CURLE_OPERATION_TIMEDOUT;
  result.head = std::move(head_);
  result.code = code == CURLE_OK ? 0 : httpErrors + static_cast<std::uint32_t>(code);
  if (code == CURLE_OK)
    result.end = HttpEnd::complete;
  else if (stoppedByCaller_)
    result.end = HttpEnd::stopped;
  else
    result.end = result.head.status >= 200 ? HttpEnd::bodyFailed : HttpEnd::noAnswer;
  return result;
}

}  // namespace platform
