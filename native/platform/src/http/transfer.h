#pragma once
#include <curl/curl.h>

#include <string>

#include "platform/http.h"

namespace platform {

// A handle with the multi handle that it runs in, which keeps its connection for the next request. One thread
// at a time.
struct HttpLine {
  HttpLine();
  ~HttpLine();
  HttpLine(const HttpLine&) = delete;

  CURL* easy;
  CURLM* multi;
};

// One request on its way: what has come of the answer, and when it last got on.
class Transfer {
 public:
  Transfer(HttpLine& line, const HttpRequest& request, const HttpTimeouts& timeouts);
  ~Transfer();
  Transfer(const Transfer&) = delete;

  [[nodiscard]] bool prepare(const pv::BaseUrl& server, const std::string& userAgent);
  HttpResult run(const std::stop_token& stop);

 private:
  static std::size_t onHeaderLine(char* data, std::size_t size, std::size_t count, void* self);
  static std::size_t onBodyPiece(char* data, std::size_t size, std::size_t count, void* self);
  static int onProgress(void* self, curl_off_t, curl_off_t received, curl_off_t, curl_off_t sent);
  static int onConnected(void* self, char*, char*, int, int);

  void setHeaders();
  void setBody();
  void setTrust();
  void addHeader(const std::string& line);
  bool takeHeaderLine(std::string_view line);
  bool headIsFinal() const;
  void moved(std::size_t bytes);
  double idleSecondsLeft() const;
  HttpResult finish(CURLcode code);

  HttpLine& line_;
  const HttpRequest& request_;
  const HttpTimeouts timeouts_;
  curl_slist* headers_ = nullptr;
  HttpHead head_;
  bool headGiven_ = false;  // the head is the answer's own, not of a redirect
  bool stoppedByCaller_ = false;
  bool connected_ = false;  // until then libcurl's own limit counts
  curl_off_t received_ = 0, sent_ = 0;
  std::size_t fresh_ = 0;  // bytes since lastNews_
  double lastNews_ = 0;
};

}  // namespace platform
