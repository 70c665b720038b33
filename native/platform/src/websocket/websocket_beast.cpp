#include "platform/websocket.h"

#include <openssl/evp.h>
#include <algorithm>
#include <atomic>
#include <boost/asio/io_context.hpp>
#include <boost/asio/ip/tcp.hpp>
#include <boost/asio/post.hpp>
#include <boost/asio/ssl.hpp>
#include <boost/asio/steady_timer.hpp>
#include <boost/beast/core.hpp>
#include <boost/beast/http.hpp>
#include <boost/beast/ssl.hpp>
#include <boost/beast/websocket.hpp>
#include <boost/beast/websocket/ssl.hpp>
#include <chrono>
#include <deque>
#include <optional>
#include <stop_token>
#include <system_error>
#include <thread>

#include "http/proxy.h"
#include "platform/clock_by_hand.h"
#include "platform/crash.h"
#include "pv/base/url.h"
#include "sockets/find_host.h"
#include "sockets/reach.h"

namespace platform {
namespace {

namespace asio = boost::asio;
namespace beast = boost::beast;
namespace ws = beast::websocket;
using asio::ip::tcp;
using Failure = beast::error_code;
using Plain = ws::stream<beast::tcp_stream>;
using Secure = ws::stream<beast::ssl_stream<beast::tcp_stream>>;

constexpr std::chrono::seconds answerTime{10}, upgradeTime{20}, closingTime{2};
constexpr double connectSeconds = 10;
constexpr std::size_t longestMessage = 4 << 20;

struct Place {
  pv::BaseUrl server;
  std::string target = "/";
};

Place placeOf(const std::string& url) {
  const std::size_t scheme = url.find("://"), from = scheme == std::string::npos ? 0 : scheme + 3;
  const std::size_t path = std::min(url.find_first_of("/?", from), url.size());
  Place place = {pv::parseBaseUrl(url.substr(0, path)), url.substr(path)};
  if (!place.target.starts_with('/')) place.target.insert(0, "/");
  return place;
}

// A line break would let a value bring headers of its own.
bool isClean(const WebSocketRequest& request) {
  const auto clean = [](const std::string& text) {
    return std::ranges::none_of(text,
                                [](char c) { return static_cast<unsigned char>(c) < 0x20 || c == 0x7f; });
  };
  return clean(request.url) && clean(request.userAgent) &&
         std::ranges::all_of(request.headers,
                             [&](const HttpHeader& h) { return clean(h.name) && clean(h.value); });
}

}  // namespace

// Everything here but over and stopping is the thread's, one step after the other.
struct WebSocket::State {
  State(const WebSocketRequest& asked, Listener hearer)
      : request(asked), listener(std::move(hearer)), place(placeOf(asked.url)) {}

  WebSocketRequest request;
  Listener listener;
  Place place;
  const std::optional<Proxy> proxy = proxyFor(place.server);
  beast::http::request<beast::http::empty_body> askForTunnel;
  beast::http::response_parser<beast::http::empty_body> tunnelAnswer;
  asio::io_context io{1};
  asio::ssl::context tls{asio::ssl::context::tls_client};
  asio::steady_timer limit{io};
  std::unique_ptr<Plain> plain;  // one of the two
  std::unique_ptr<Secure> secure;
  ws::response_type answer;
  beast::flat_buffer buffer;
  std::deque<std::string> waiting;
  bool open = false, writing = false, told = false;
  int closeCode = 0;  // 0: nobody has closed it
  std::atomic<bool> over = false;
  std::stop_source stopping;  // looking for the server, which comes before io runs
  std::thread thread;

  template <typename Use>
  void withSocket(Use use) {
    if (secure)
      use(*secure);
    else if (plain)
      use(*plain);
  }

  void run() {
    prepareThreadForCrash();
    begin();
    io.run();
    over = true;
  }

  void end(WebSocketEnd::Kind kind, int code = 0) {
    limit.cancel();
    open = false;
    if (closeCode != 0 || std::exchange(told, true)) return;
    listener.end({kind, code});
  }
  void refuse(int status = 0) { end(WebSocketEnd::Kind::refused, status); }

  void begin() {
    if (place.server.none() || !isClean(request)) return refuse();
    const std::string& host = proxy ? proxy->host : place.server.host;
    const int port = proxy ? proxy->port : place.server.port;
    const std::stop_token stop = stopping.get_token();
    const Addresses found = findHost(host, port, realSeconds() + connectSeconds, stop).addresses;
    const Reached reached = reachFirst(found.get(), realSeconds() + connectSeconds, stop);
    if (reached.socket < 0) {
      if (!stop.stop_requested()) refuse();
      return;
    }
    if (place.server.secure) {
      Failure failure;
      tls.set_default_verify_paths(failure);  // and the file that SSL_CERT_FILE names
      tls.set_verify_mode(asio::ssl::verify_peer);
      secure = std::make_unique<Secure>(io, tls);
    } else {
      plain = std::make_unique<Plain>(io);
    }
    withSocket([&](auto& socket) {
      beast::get_lowest_layer(socket).socket().assign(reached.family == AF_INET6 ? tcp::v6() : tcp::v4(),
                                                      reached.socket);
    });
    proxy ? openTunnel() : talk();
  }

  // The proxy carries the bytes from here on and sees nothing of a secure connection.
  void openTunnel() {
    namespace http = beast::http;
    const pv::BaseUrl& server = place.server;
    const std::string host =
        server.host.find(':') == std::string::npos ? server.host : "[" + server.host + "]";
    const std::string target = host + ":" + std::to_string(server.port);
    askForTunnel = {http::verb::connect, target, 11};
    askForTunnel.set(http::field::host, target);
    askForTunnel.set(http::field::user_agent, request.userAgent);
    if (!proxy->login.empty()) {
      std::string login(proxy->login.size() / 3 * 4 + 5, '\0');
      const auto* bytes = reinterpret_cast<const unsigned char*>(proxy->login.data());
      const int size = EVP_EncodeBlock(reinterpret_cast<unsigned char*>(login.data()), bytes,
                                       static_cast<int>(proxy->login.size()));
      askForTunnel.set(http::field::proxy_authorization,
                       "Basic " + login.substr(0, static_cast<std::size_t>(size)));
    }
    tunnelAnswer.skip(true);  // no body follows
    withSocket([&](auto& socket) {
      auto& line = beast::get_lowest_layer(socket);
      line.expires_after(answerTime);
      http::async_write(line, askForTunnel, [this, &line](Failure failure, std::size_t) {
        if (failure || closeCode != 0) return refuse();
        http::async_read_header(line, buffer, tunnelAnswer, [this](Failure unread, std::size_t) {
          if (unread || closeCode != 0 || tunnelAnswer.get().result() != http::status::ok) return refuse();
          buffer.clear();
          talk();
        });
      });
    });
  }

  void talk() { secure ? encrypt() : upgrade(); }

  void encrypt() {
    auto& stream = secure->next_layer();
    const std::string& host = place.server.host;
    Failure isName;
    asio::ip::make_address(host, isName);
    if (isName) SSL_set_tlsext_host_name(stream.native_handle(), host.c_str());
    stream.set_verify_callback(asio::ssl::host_name_verification(host));
    beast::get_lowest_layer(*secure).expires_after(answerTime);
    stream.async_handshake(asio::ssl::stream_base::client, [this](Failure failure) {
      if (failure || closeCode != 0) return refuse();
      upgrade();
    });
  }

  void upgrade() {
    withSocket([&](auto& socket) {
      beast::get_lowest_layer(socket).expires_never();  // the socket's own limits follow
      socket.set_option(ws::stream_base::timeout{upgradeTime, ws::stream_base::none(), false});
      socket.set_option(ws::stream_base::decorator([this](ws::request_type& head) {
        head.set(beast::http::field::user_agent, request.userAgent);
        for (const HttpHeader& header : request.headers) head.set(header.name, header.value);
      }));
      socket.read_message_max(longestMessage);
      const pv::BaseUrl& server = place.server;
      const bool usual = server.port == (server.secure ? 443 : 80);
      std::string host = server.host.find(':') == std::string::npos ? server.host : "[" + server.host + "]";
      if (!usual) host += ":" + std::to_string(server.port);
      socket.async_handshake(answer, host, place.target, [this](Failure failure) {
        if (failure == ws::error::upgrade_declined) return refuse(static_cast<int>(answer.result_int()));
        if (failure || closeCode != 0) return refuse();
        open = true;
        writeNext();
        readNext();
      });
    });
  }

  void readNext() {
    withSocket([&](auto& socket) {
      socket.async_read(buffer, [this, &socket](Failure failure, std::size_t) {
        if (failure == ws::error::closed) {
          const int code = socket.reason().code;
          return end(WebSocketEnd::Kind::closed, code == 0 ? 1005 : code);
        }
        if (failure) return end(WebSocketEnd::Kind::broken);
        if (socket.got_text() && closeCode == 0) listener.text(beast::buffers_to_string(buffer.data()));
        buffer.consume(buffer.size());
        readNext();
      });
    });
  }

  void writeNext() {
    if (!open || writing) return;
    withSocket([&](auto& socket) {
      if (waiting.empty()) {
        if (closeCode == 0) return;
        open = false;
        return socket.async_close(static_cast<ws::close_code>(closeCode), [this](Failure) { io.stop(); });
      }
      writing = true;
      socket.async_write(asio::buffer(waiting.front()), [this](Failure failure, std::size_t) {
        writing = false;
        waiting.pop_front();
        if (!failure) writeNext();  // else the reading side tells
      });
    });
  }

  void close(int code) {
    if (closeCode != 0) return;
    closeCode = code >= 1000 && code <= 4999 ? code : 1000;
    if (!open) return io.stop();
    limit.expires_after(closingTime);
    limit.async_wait([this](Failure stopped) {
      if (!stopped) io.stop();
    });
    writeNext();
  }
};

WebSocket::WebSocket(const WebSocketRequest& request, Listener listener)
    : state_(std::make_unique<State>(request, std::move(listener))) {
  try {
    state_->thread = std::thread([state = state_.get()] { state->run(); });
  } catch (const std::system_error&) {
    state_->over = true;
    state_->refuse();
  }
}

WebSocket::~WebSocket() {
  close(1001);
  if (state_->thread.joinable()) state_->thread.join();
}

void WebSocket::send(std::string text) {
  asio::post(state_->io, [state = state_.get(), text = std::move(text)]() mutable {
    if (state->closeCode != 0 || state->told) return;
    state->waiting.push_back(std::move(text));
    state->writeNext();
  });
}

void WebSocket::close(int code) {
  state_->stopping.request_stop();
  asio::post(state_->io, [state = state_.get(), code] { state->close(code); });
}

bool WebSocket::ended() const {
  return state_->over;
}

}  // namespace platform
