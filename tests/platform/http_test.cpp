#include "platform/http.h"

#include <chrono>
#include <functional>
#include <thread>

#include "platform/error.h"
#include "pv/base/file.h"
#include "standin/standin.h"

namespace {

using platform::HttpClient;
using platform::HttpEnd;
using platform::HttpRequest;
using platform::HttpResult;

HttpRequest get(const std::string& target) {
  HttpRequest request;
  request.target = target;
  return request;
}

// Uses the steady clock, so that setting the system time during a test can't change the measured
// duration.
double secondsOf(const std::function<void()>& work) {
  const auto begun = std::chrono::steady_clock::now();
  work();
  return std::chrono::duration<double>(std::chrono::steady_clock::now() - begun).count();
}

TEST(http, baseAddresses) {
  struct Row {
    const char* name;
    const char* host;
    int port;
    bool secure, none;
    const char* path;
  };
  // Without a scheme the address counts as https on port 443. The brackets of an IPv6 host and a
  // slash at the end of the path are dropped, so "/api/" gives "/api". An empty address and
  // api.invalid both mean that there is no server.
  const Row rows[] = {
      {"https://a.example/api/", "a.example", 443, true, false, "/api"},
      {"http://a.example:8080", "a.example", 8080, false, false, ""},
      {"a.example", "a.example", 443, true, false, ""},
      {"http://[::1]:81/x", "::1", 81, false, false, "/x"},
      {"https://api.invalid", "api.invalid", 443, true, true, ""},
      {"", "", 443, true, true, ""},
  };
  support::forEachRow(rows, [](const Row& row) {
    const pv::BaseUrl url = pv::parseBaseUrl(row.name);
    EXPECT_EQ(url.host, row.host);
    EXPECT_EQ(url.port, row.port);
    EXPECT_EQ(url.secure, row.secure);
    EXPECT_EQ(url.none(), row.none);
    EXPECT_EQ(url.path, row.path);
  });
}

TEST(http, onlyWhatWasWrittenGoesOut) {
  support::StandIn server("");
  HttpClient client(pv::parseBaseUrl(server.url()), "agent/1", {});
  struct Row {
    const char* name;
    const char* target;
    const char* body;
    std::vector<std::string> headers;
  };
  // The first target holds dot segments, escapes of both cases and characters that a URL library
  // likes to tidy, and must arrive byte for byte. The header lists are complete and in order, so
  // one extra header fails the row. POST states its length even for an empty body, while GET and
  // DELETE state none.
  const Row rows[] = {
      {"GET", "/a/../b%2f?x=%41&y=~'()", "", {"Host", "User-Agent", "X-One", "X-Two"}},
      {"POST", "/p", "", {"Host", "User-Agent", "X-One", "X-Two", "Content-Length"}},
      {"PUT", "/p", "12345", {"Host", "User-Agent", "X-One", "X-Two", "Content-Length"}},
      {"DELETE", "/p", "", {"Host", "User-Agent", "X-One", "X-Two"}},
  };
  support::forEachRow(rows, [&](const Row& row) {
    HttpRequest request = get(row.target);
    request.method = row.name;
    request.body = row.body;
    // The empty value is on purpose: X-Two must still be sent, not dropped.
    request.headers = {{"X-One", "1"}, {"X-Two", ""}};
    EXPECT_EQ(client.send(request).end, HttpEnd::complete);
    const std::vector<pv::Json> log = server.takeLog();
    // Leaves only this row's function when it fails, and keeps log[0] below from reading an empty
    // list.
    ASSERT_EQ(log.size(), 1u);
    EXPECT_EQ(pv::jsonStringOr(log[0]["method"], ""), row.name);
    EXPECT_EQ(pv::jsonStringOr(log[0]["target"], ""), row.target);
    std::vector<std::string> names;
    for (const pv::Json& pair : log[0]["headers"].items()) names.push_back(pv::jsonStringOr(pair.at(0), ""));
    EXPECT_EQ(names, row.headers);
  });
}

TEST(http, theEndOfAnAnswerIsToldApart) {
  support::StandIn server("");
  // The last limit, 300, is the one that the slow rows run into: "silent" waits 1000 before it
  // answers. Ten bytes at 100 each take about 1000 too, though no single pause reaches 300, so
  // that row fails only if the limit covers the whole answer and not just the gaps.
  HttpClient client(pv::parseBaseUrl(server.url()), "agent/1", {5000, 5000, 300});
  struct Row {
    const char* name;
    const char* answer;
    HttpEnd end;
    int status;
  };
  const Row rows[] = {
      {"whole", R"([{"status": 404, "body": "gone"}])", HttpEnd::complete, 404},
      {"cut", R"([{"status": 200, "body": "1234567890", "cut": 4}])", HttpEnd::bodyFailed, 200},
      // On a new connection, since the last one was cut: on a kept one the library would ask once more.
      {"dropped", R"([{"drop": true}])", HttpEnd::noAnswer, 0},
      {"silent", R"([{"delay": 1000, "status": 200}])", HttpEnd::noAnswer, 0},
      // Whoever waited for it waited as long as the server liked.
      {"a byte at a time", R"([{"status": 200, "body": "1234567890", "drip": 100}])", HttpEnd::bodyFailed,
       200},
      {"redirect", R"([{"status": 302, "headers": {"Location": "/b"}}])", HttpEnd::complete, 302},
  };
  support::forEachRow(rows, [&](const Row& row) {
    server.queue(row.answer);
    const HttpResult result = client.send(get("/a"));
    EXPECT_EQ(result.end, row.end);
    EXPECT_EQ(result.head.status, row.status);
    // The code is zero exactly when the answer came whole. An error status such as 404, or a
    // redirect that was not followed, is still a complete answer.
    EXPECT_EQ(result.code == 0, row.end == HttpEnd::complete);
  });
}

// One click made two groups.
TEST(http, whatMustNotHappenTwiceIsAskedForOnce) {
  support::StandIn server("");
  HttpClient client(pv::parseBaseUrl(server.url()), "agent/1", {});
  for (const char* method : {"POST", "DELETE"}) {
    EXPECT_EQ(client.send(get("/a")).end, HttpEnd::complete);  // its connection is kept
    // Empties the log, so that the count below doesn't include the GET that opened the connection.
    server.takeLog();
    // The drop meets a request on a kept connection, which is the case where the HTTP library
    // would by itself ask again. One entry in the log proves that it didn't.
    server.queue(R"([{"drop": true}])");
    HttpRequest request = get("/a");
    request.method = method;
    EXPECT_EQ(client.send(request).end, HttpEnd::noAnswer);
    EXPECT_EQ(server.takeLog().size(), 1u) << method;
  }
}

// Each piece of a download made two new ones.
TEST(http, aRedirectToAnotherHostKeepsBothConnections) {
  support::StandIn server(""), files("");
  HttpClient client(pv::parseBaseUrl(server.url()), "agent/1", {});
  // One queued entry serves all three requests. The second server has its own port, so each
  // request needs a connection to either server.
  server.queue(R"([{"times": 3, "status": 302, "headers": {"Location": ")" + files.url() + R"(/a"}}])");
  HttpRequest request = get("/a");
  request.followRedirects = true;
  for (int i = 0; i < 3; ++i) EXPECT_EQ(client.send(request).end, HttpEnd::complete);
  for (support::StandIn* host : {&server, &files}) {
    const std::vector<pv::Json> asked = host->takeLog();
    ASSERT_EQ(asked.size(), 3u);
    // Comparing the first with the last of three requests shows that neither server saw a new
    // connection in between.
    EXPECT_EQ(asked.front()["connection"].dump(), asked.back()["connection"].dump());
  }
}

TEST(http, repeatedHeadersArriveAlsoWhenTheBodyBreaksOff) {
  support::StandIn server("");
  HttpClient client(pv::parseBaseUrl(server.url()), "agent/1", {});
  // Headers are given as a list of pairs here because the same name has to appear twice. Only a
  // part of the five bytes is sent, yet both values must be there, in the order sent.
  server.queue(
      R"([{"status": 200, "body": "12345", "cut": 1, "headers": [["Set-Cookie", "a=1"], ["Set-Cookie", "b=2"]]}])");
  const HttpResult result = client.send(get("/a"));
  EXPECT_EQ(result.end, HttpEnd::bodyFailed);
  ASSERT_GE(result.head.headers.size(), 2u);
  EXPECT_EQ(result.head.headers[0].value, "a=1");
  EXPECT_EQ(result.head.headers[1].value, "b=2");
}

TEST(http, aStopEndsAHangingRequestAtOnce) {
  support::StandIn server("");
  std::stop_source stop;
  HttpClient client(pv::parseBaseUrl(server.url()), "agent/1", {}, stop.get_token());
  constexpr double hangs = 30;  // seconds
  server.queue(R"([{"delay": 30000, "status": 200}])");
  // Declared after the stop source, so it is joined before the source goes away.
  std::jthread stopper([&] {
    std::this_thread::sleep_for(std::chrono::milliseconds(200));
    stop.request_stop();
  });
  HttpResult result;
  // The server would answer after 30 seconds and the stop comes after 0.2, so any time below the
  // full delay shows that the stop ended the wait.
  EXPECT_LT(secondsOf([&] { result = client.send(get("/a")); }), hangs);
  EXPECT_EQ(result.end, HttpEnd::noAnswer);
  // The token stays stopped, so the client is of no use for later requests either. The log then
  // shows that this one never reached the server.
  EXPECT_EQ(client.send(get("/b")).end, HttpEnd::noAnswer);
  for (const std::string& request : server.takeRequests()) EXPECT_NE(request, "GET /b") << "not even tried";
}

TEST(http, certificatesAndHostNamesAreChecked) {
  support::TemporaryHome home;
  support::makeCertificate(home.file("here.pem"), "IP:127.0.0.1");
  support::makeCertificate(home.file("other.pem"), "DNS:elsewhere.example");
  struct Row {
    const char* name;
    const char* server;
    const char* trusted;  // "" for the system's own
    HttpEnd end;
  };
  // The last row trusts the certificate itself, so only the host name in it can be the reason for
  // the refusal.
  const Row rows[] = {
      {"trusted", "here.pem", "here.pem.crt", HttpEnd::complete},
      {"unknown", "here.pem", "", HttpEnd::noAnswer},
      {"for another host", "other.pem", "other.pem.crt", HttpEnd::noAnswer},
  };
  support::forEachRow(rows, [&](const Row& row) {
    // Set before the client is made and removed after each row, because the environment belongs to
    // the whole process and would otherwise make "unknown" trusted.
    if (*row.trusted) setenv("SSL_CERT_FILE", home.file(row.trusted).c_str(), 1);
    support::StandIn server("", {"--tls", home.file(row.server)});
    HttpClient client(pv::parseBaseUrl(server.url()), "agent/1", {});
    EXPECT_EQ(client.send(get("/a")).end, row.end);
    unsetenv("SSL_CERT_FILE");
  });
}

TEST(http, aMissingServerIsNotAsked) {
  // This is the address for which none() is true, so the failure must come out like a name that
  // couldn't be resolved, without a real server.
  HttpClient client(pv::parseBaseUrl("https://api.invalid"), "agent/1", {});
  const HttpResult result = client.send(get("/a"));
  EXPECT_EQ(result.end, HttpEnd::noAnswer);
  EXPECT_EQ(platform::errorText(result.code), "0x800C0006 (Couldn't resolve host name)");
}

}  // namespace
