#include "platform/websocket.h"

#include <atomic>
#include <cstdlib>
#include <mutex>
#include <thread>
#include <utility>

#include <boost/asio.hpp>

#include "standin/standin.h"
#include "wait.h"

namespace {

using platform::WebSocket;
using platform::WebSocketEnd;
using Kind = WebSocketEnd::Kind;

struct Heard {
  std::mutex mutex;
  std::vector<std::string> texts;
  std::atomic<int> ends = 0;
  std::atomic<Kind> kind = Kind::broken;
  std::atomic<int> code = -1;

  WebSocket::Listener listener() {
    return {[this](std::string text) {
              const std::lock_guard lock(mutex);
              texts.push_back(std::move(text));
            },
            [this](WebSocketEnd end) {
              kind = end.kind;
              code = end.code;
              ends++;
            }};
  }
  bool has(std::size_t count) {
    const std::lock_guard lock(mutex);
    return texts.size() >= count;
  }
};

platform::WebSocketRequest room(const support::StandIn& server, const char* session = "rider=Ada") {
  return {server.url() + "/mp/v1/ws?world=a&wv=1&instance=main&pv=1",
          {{"x-pelvantir-session", session}},
          "test/1"};
}

TEST(websocket, textsWaitForTheUpgradeAndGoOutInOrder) {
  support::StandIn server("");
  Heard heard;
  WebSocket socket(room(server), heard.listener());
  socket.send("ping");
  socket.send(R"({"t":"s","d":5,"v":1,"p":0,"c":0,"x":0})");
  socket.send("ping");
  ASSERT_TRUE(support::within([&] { return heard.has(5); }));
  EXPECT_TRUE(heard.texts[0].starts_with(R"({"t": "welcome")"));
  EXPECT_EQ(heard.texts[2], "pong");
  EXPECT_TRUE(heard.texts[3].starts_with(R"({"t": "b")"));
  EXPECT_EQ(heard.texts[4], "pong");
  socket.send(std::string(100'000, 'x'));  // no JSON: the server drops the line
  ASSERT_TRUE(support::within([&] { return heard.ends == 1; }));
  EXPECT_EQ(heard.kind, Kind::broken);
}

TEST(websocket, howItEnds) {
  support::StandIn server("");
  const struct {
    const char* name;
    const char* session;
    const char* answer;  // of the server to the upgrade
    Kind kind;
    int code;
  } rows[] = {
      {"refused", "", "[]", Kind::refused, 401},
      {"another protocol", "rider=Ada", R"([{"status":426}])", Kind::refused, 426},
      {"no answer", "rider=Ada", R"([{"drop":true}])", Kind::refused, 0},
      {"a header that would bring others along", "rider=Ada\r\nHost: b", "[]", Kind::refused, 0},
  };
  support::forEachRow(rows, [&](const auto& row) {
    server.queue(row.answer);
    Heard heard;
    WebSocket socket(room(server, row.session), heard.listener());
    ASSERT_TRUE(support::within([&] { return heard.ends == 1; }));
    EXPECT_EQ(heard.kind, row.kind);
    EXPECT_EQ(heard.code, row.code);
  });
  Heard heard;
  WebSocket socket(room(server), heard.listener());
  ASSERT_TRUE(support::within([&] { return heard.has(1); }));
  support::run("curl -s -X POST " + server.url() + "/_rooms/close?code=4002");
  ASSERT_TRUE(support::within([&] { return heard.ends == 1; }));
  EXPECT_EQ(heard.kind, Kind::closed);
  EXPECT_EQ(heard.code, 4002);
}

TEST(websocket, whoClosesHearsNothingMore) {
  support::StandIn server("");
  Heard heard;
  {
    WebSocket open(room(server), heard.listener());
    ASSERT_TRUE(support::within([&] { return heard.has(1); }));
    open.close(1000);
    EXPECT_TRUE(support::within([&] { return open.ended(); }));
    WebSocket opening(room(server), heard.listener());
  }
  EXPECT_EQ(heard.ends, 0);
}

TEST(websocket, certificatesAndHostNamesAreChecked) {
  support::TemporaryHome home;
  support::makeCertificate(home.file("here.pem"), "IP:127.0.0.1");
  support::makeCertificate(home.file("other.pem"), "DNS:elsewhere.example");
  const struct {
    const char *name, *server, *trusted;
    bool stands;
  } rows[] = {
      {"trusted", "here.pem", "here.pem.crt", true},
      {"unknown", "here.pem", "", false},
      {"for another host", "other.pem", "other.pem.crt", false},
  };
  support::forEachRow(rows, [&](const auto& row) {
    if (*row.trusted) setenv("SSL_CERT_FILE", home.file(row.trusted).c_str(), 1);
    support::StandIn server("", {"--tls", home.file(row.server)});
    Heard heard;
    WebSocket socket(room(server), heard.listener());
    EXPECT_TRUE(support::within([&] { return heard.has(1) || heard.ends == 1; }));
    EXPECT_EQ(heard.has(1), row.stands);
    unsetenv("SSL_CERT_FILE");
  });
}

// Behind a proxy the rooms were never reached, while all else worked.
TEST(websocket, goesThroughTheProxyOfTheEnvironment) {
  support::StandIn server("");
  namespace asio = boost::asio;
  using asio::ip::tcp;
  asio::io_context io;
  tcp::acceptor door(io, {asio::ip::address_v4::loopback(), 0});
  std::string asked;
  std::thread proxy([&] {  // one connection, as a proxy carries it
    tcp::socket rider(io), room(io);
    door.accept(rider);
    asio::read_until(rider, asio::dynamic_buffer(asked), "\r\n\r\n");
    const std::string url = server.url();
    room.connect({asio::ip::address_v4::loopback(),
                  static_cast<std::uint16_t>(std::stoi(url.substr(url.rfind(':') + 1)))});
    asio::write(rider, asio::buffer(std::string("HTTP/1.1 200 Connection established\r\n\r\n")));
    const auto carry = [](tcp::socket& from, tcp::socket& to) {
      char bytes[4096];
      boost::system::error_code failure;
      while (const std::size_t size = from.read_some(asio::buffer(bytes), failure)) {
        asio::write(to, asio::buffer(bytes, size), failure);
        if (failure) break;
      }
      to.shutdown(tcp::socket::shutdown_both, failure);
    };
    std::thread back([&] { carry(room, rider); });
    carry(rider, room);
    back.join();
  });
  const std::string address = "http://ada:secret@127.0.0.1:" + std::to_string(door.local_endpoint().port());
  setenv("http_proxy", address.c_str(), 1);
  Heard heard;
  {
    platform::WebSocketRequest request = room(server);
    request.url = "http://rooms.example" + request.url.substr(request.url.find("/mp/"));
    WebSocket socket(request, heard.listener());
    EXPECT_TRUE(support::within([&] { return heard.has(1); }));
  }
  unsetenv("http_proxy");
  proxy.join();
  EXPECT_TRUE(asked.starts_with("CONNECT rooms.example:80 HTTP/1.1\r\n")) << asked;
  EXPECT_NE(asked.find("Proxy-Authorization: Basic YWRhOnNlY3JldA==\r\n"), std::string::npos) << asked;
}

}  // namespace
