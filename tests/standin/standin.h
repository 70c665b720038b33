#pragma once
#include <fcntl.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstdio>
#include <cstdlib>
#include <stdexcept>
#include <string>
#include <vector>

#include "platform/http.h"
#include "pv/base/json.h"
#include "support.h"

namespace support {

// A throw-away certificate and its key in one file, for {"--tls", file}; the certificate alone in file +
// ".crt". name: "IP:127.0.0.1" or "DNS:host"
inline void makeCertificate(const std::string& file, const std::string& name) {
  const std::string command =
      "openssl req -x509 -newkey ec -pkeyopt ec_paramgen_curve:prime256v1 -nodes -days 2 -subj /CN=test "
      "-addext subjectAltName=" +
      name + " -keyout " + file + ".key -out " + file + ".crt 2>/dev/null && cat " + file + ".key " + file +
      ".crt > " + file;
  if (std::system(command.c_str()) != 0) throw std::runtime_error("openssl made no certificate");
}

// A server of this folder, for as long as this object lives; it also ends when the test does. What it prints
// comes by the line: the first one is its port.
class Server {
 public:
  Server(const std::string& script, std::vector<std::string> options) {
    int input[2], output[2];
    if (pipe2(input, O_CLOEXEC) != 0 || pipe2(output, O_CLOEXEC) != 0) throw std::runtime_error("no pipe");
    options.insert(options.begin(),
                   {"python3", sourceFolder() + "/tests/standin/" + script, "--watch-stdin"});
    std::vector<char*> arguments;
    for (std::string& word : options) arguments.push_back(word.data());
    arguments.push_back(nullptr);
    process_ = fork();
    if (process_ == 0) {
      dup2(input[0], 0);
      dup2(output[1], 1);
      execvp("python3", arguments.data());
      _exit(127);
    }
    close(input[0]);
    close(output[1]);
    input_ = input[1];
    lines_ = fdopen(output[0], "r");
    port_ = std::atoi(line().c_str());
    if (port_ == 0) throw std::runtime_error(script + " did not start");
  }
  ~Server() {
    close(input_);
    std::fclose(lines_);
    waitpid(process_, nullptr, 0);
  }
  Server(const Server&) = delete;

  int port() const { return port_; }
  std::string line() {  // waits for it; "" at the end
    char text[1000] = "";
    std::string read = std::fgets(text, sizeof text, lines_) ? text : "";
    while (read.ends_with('\n')) read.pop_back();
    return read;
  }

 private:
  pid_t process_ = -1;
  int input_ = -1;
  std::FILE* lines_ = nullptr;
  int port_ = 0;
};

// All of the program's backends over HTTP.
class StandIn {
 public:
  // more: further options, such as {"--tls", FILE}
  explicit StandIn(const std::string& root, const std::vector<std::string>& more = {})
      : server_("server.py", withRoot(root, more)), secure_(!more.empty() && more.front() == "--tls") {}

  int port() const { return server_.port(); }
  std::string url() const {
    return (secure_ ? "https://127.0.0.1:" : "http://127.0.0.1:") + std::to_string(port());
  }

  // answers: a list as the server's own description has it
  void queue(const std::string& answers) { ask("POST", "/_next", answers); }

  void setClock(std::int64_t ms) { ask("POST", "/_now", std::to_string(ms)); }

  void moveAddress(const std::string& from, const std::string& to) {
    ask("POST", "/_address", pv::Json::object().set("from", from).set("to", to).dump());
  }

  void forgetQueue() { ask("DELETE", "/_next", ""); }

  // The requests since the last call.
  std::vector<pv::Json> takeLog() { return ask("DELETE", "/_log", "").items(); }

  std::vector<pv::Json> log() { return ask("GET", "/_log", "").items(); }  // and keeps it

  // "GET /a", with "bytes=0-99" behind it when there was a range.
  std::vector<std::string> takeRequests() {
    std::vector<std::string> lines;
    for (const pv::Json& request : takeLog()) {
      std::string line =
          pv::jsonStringOr(request["method"], "") + " " + pv::jsonStringOr(request["target"], "");
      if (const std::string range = header(request, "Range"); !range.empty()) line += " " + range;
      lines.push_back(std::move(line));
    }
    return lines;
  }
  static std::string header(const pv::Json& request, const std::string& name) {
    for (const pv::Json& pair : request["headers"].items())
      if (pv::jsonStringOr(pair.at(0), "") == name) return pv::jsonStringOr(pair.at(1), "");
    return "";
  }

 private:
  pv::Json ask(const std::string& method, const std::string& target, const std::string& body) {
    platform::HttpClient client(pv::parseBaseUrl(url()), "test", {});
    std::string answer;
    platform::HttpRequest request;
    request.method = method;
    request.target = target;
    request.body = body;
    request.onBody = [&](std::string_view piece) {
      answer += piece;
      return true;
    };
    client.send(request);
    return pv::Json::parse(answer);
  }

  static std::vector<std::string> withRoot(const std::string& root, std::vector<std::string> more) {
    more.insert(more.end(), {"--root", root});
    return more;
  }

  Server server_;
  bool secure_ = false;
};

}  // namespace support
