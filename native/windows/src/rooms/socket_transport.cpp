/*
 * Opens a web socket for each connection and hands what it receives to the client as posted calls,
 * so the client is not called on a socket's own thread. The bytes posted but not yet handled are
 * counted per connection, and too many of them end it.
 */
#include "rooms/socket_transport.h"

#include <atomic>

#include "toolbox/network.h"

namespace pvw {
namespace {

// What came over one connection and waits for the client.
struct Inbox {
  static constexpr std::size_t most = 16 << 20;  // bytes; a room sends a few kilobytes a second
  std::atomic<std::size_t> bytes = 0;
  bool closed = false;  // the socket's thread alone
};

}  // namespace

void SocketTransport::connect(std::uint64_t connection, const std::string& url,
                              const pv::mp::HeaderList& headers) {
  // Closed sockets are let go here, at the next connect, once they have ended.
  std::erase_if(closing_, [](const auto& socket) { return socket->ended(); });
  platform::WebSocketRequest request;
  request.url = url;
  request.userAgent = serviceAgent();
  for (const auto& [name, value] : headers) request.headers.push_back({name, value});

  platform::WebSocket::Listener listener;
  // The listener and the posted calls share the inbox, so it lives as long as the last of them.
  listener.text = [this, post = toClient_, connection, inbox = std::make_shared<Inbox>()](std::string text) {
    if (inbox->closed) return;
    // The sum includes this text: above 16,777,216 waiting bytes the connection is given up, and
    // its later texts are ignored.
    if ((inbox->bytes += text.size()) > Inbox::most) {
      inbox->closed = true;
      return post([this, connection](pv::mp::Client& client) {
        constexpr int tooMuch = 1008;
        close(connection, tooMuch);
        client.onReceiveFailed(connection);
      });
    }
    post([connection, inbox, text = std::move(text)](pv::mp::Client& client) {
      inbox->bytes -= text.size();
      client.onMessage(connection, text);
    });
  };
  listener.end = [post = toClient_, connection](platform::WebSocketEnd end) {
    using Kind = platform::WebSocketEnd::Kind;
    post([connection, end](pv::mp::Client& client) {
      if (end.kind == Kind::refused) client.onError(connection, end.code);
      if (end.kind == Kind::closed) client.onClosed(connection, end.code);
      if (end.kind == Kind::broken) client.onReceiveFailed(connection);
    });
  };
  sockets_[connection] = std::make_unique<platform::WebSocket>(request, std::move(listener));
}

void SocketTransport::send(std::uint64_t connection, const std::string& text) {
  if (const auto found = sockets_.find(connection); found != sockets_.end()) found->second->send(text);
}

void SocketTransport::close(std::uint64_t connection, int code) {
  // An unknown or already closed connection is passed over, so closing twice does no harm.
  const auto found = sockets_.find(connection);
  if (found == sockets_.end()) return;
  found->second->close(code);
  closing_.push_back(std::move(found->second));
  sockets_.erase(found);
}

}  // namespace pvw
