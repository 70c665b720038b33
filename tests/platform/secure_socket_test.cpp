#include "platform/secure_socket.h"

#include <array>
#include <thread>
#include <utility>

#include <boost/asio.hpp>

#include "platform/clock.h"
#include "standin/standin.h"
#include "wait.h"

namespace {

using boost::asio::ip::tcp;
using platform::SecureSocket;
using Security = SecureSocket::Security;

// What a server answers to a plain request over this socket; its error when there is no answer.
std::string ask(SecureSocket& socket, int port, Security security) {
  if (!socket.connect("127.0.0.1", port, security, support::patience, {})) return socket.error();
  const std::string request = "GET /a HTTP/1.1\r\nHost: a\r\n\r\n";
  socket.write({reinterpret_cast<const unsigned char*>(request.data()), request.size()});
  pv::Bytes answer;
  const double end = platform::nowSeconds() + support::patience;
  // Sending and receiving are polled in turn, since the request may not have gone out whole after
  // write. Either call returning false ends the loop, and the short sleep keeps it from spinning.
  while (answer.size() < 1'000'000 && socket.flush() && socket.receive(answer) &&
         platform::nowSeconds() < end) {
    std::this_thread::sleep_for(std::chrono::milliseconds(1));
  }
  return answer.empty() ? socket.error() : std::string(answer.begin(), answer.end());
}

TEST(secure_socket, bytesGoThereAndBack) {
  support::TemporaryHome home;
  support::makeCertificate(home.file("here.pem"), "IP:127.0.0.1");
  setenv("SSL_CERT_FILE", home.file("here.pem.crt").c_str(), 1);
  // A TLS record holds at most 16384 bytes, so this body needs at least 62 of them.
  const std::string body(1'000'000, 'x');  // many records
  for (const Security security : {Security::Plain, Security::Tls}) {
    const bool tls = security == Security::Tls;
    support::StandIn server(
        "", tls ? std::vector<std::string>{"--tls", home.file("here.pem")} : std::vector<std::string>{});
    server.queue(R"([{"status": 200, "body": ")" + body + R"("}])");
    SecureSocket socket;
    const std::string answer = ask(socket, server.port(), security);
    EXPECT_TRUE(answer.ends_with(body)) << answer.substr(0, 200);
  }
  unsetenv("SSL_CERT_FILE");
}

TEST(secure_socket, aCertificateForAnotherHostIsRefused) {
  support::TemporaryHome home;
  support::makeCertificate(home.file("other.pem"), "DNS:elsewhere.example");
  support::StandIn server("", {"--tls", home.file("other.pem")});
  SecureSocket socket;
  EXPECT_TRUE(ask(socket, server.port(), Security::Tls).starts_with("the secure connection was refused ("));
  setenv("SSL_CERT_FILE", home.file("other.pem.crt").c_str(), 1);
  // Now the certificate is trusted, so only the wrong host name is left as the reason. The same
  // socket object is used again after its failure.
  EXPECT_TRUE(ask(socket, server.port(), Security::Tls).starts_with("the secure connection was refused ("));
  unsetenv("SSL_CERT_FILE");
}

// Its reason and the end of the connection arrive together, mostly.
TEST(secure_socket, whoRefusesAndHangsUpIsHeard) {
  boost::asio::io_context io;
  tcp::acceptor door(io, {boost::asio::ip::address_v4::loopback(), 0});
  // Which of the two arrives first can differ from run to run, hence several tries. Both loops
  // must use the same number, or the accepting thread would wait for a rider who never comes.
  constexpr int tries = 20;
  std::jthread refuse([&] {
    for (int i = 0; i < tries; ++i) {
      tcp::socket rider = door.accept();
      std::array<char, 4096> hello;
      // The greeting is read first, because closing with unread data can reset the connection and
      // lose the reason on its way.
      rider.read_some(boost::asio::buffer(hello));
      // The length is written out because the bytes contain a zero and the literal's closing zero
      // must not be sent.
      boost::asio::write(rider, boost::asio::buffer("\x15\x03\x03\x00\x02\x02\x28", 7));  // no common cipher
    }
  });
  for (int i = 0; i < tries; ++i) {
    SecureSocket socket;
    EXPECT_FALSE(
        socket.connect("127.0.0.1", door.local_endpoint().port(), Security::Tls, support::patience, {}));
    EXPECT_NE(socket.refusal(), "") << socket.error();
  }
}

TEST(secure_socket, aServerThatNeverPausesIsReadInPieces) {
  boost::asio::io_context io;
  tcp::acceptor door(io, {boost::asio::ip::address_v4::loopback(), 0});
  std::jthread flood([&] {
    tcp::socket rider = door.accept();
    const std::string piece(100'000, 'x');
    // Set once the other side is gone, which is what ends the flood.
    boost::system::error_code gone;
    while (!gone) boost::asio::write(rider, boost::asio::buffer(piece), gone);
  });
  SecureSocket socket;
  ASSERT_TRUE(
      socket.connect("127.0.0.1", door.local_endpoint().port(), Security::Plain, support::patience, {}));
  std::size_t all = 0;
  while (all < 20'000'000) {
    pv::Bytes piece;
    ASSERT_TRUE(socket.receive(piece));
    // A single call must return even though more data is always waiting. With this limit, 20
    // million bytes take at least 19 calls.
    ASSERT_LT(piece.size(), 1'100'000u);
    all += piece.size();
  }
  // Makes the flood's write fail, so that its thread can be joined.
  socket.abort();
}

TEST(secure_socket, aStopEndsWaiting) {
  support::StandIn server("");  // never answers the first message of TLS
  SecureSocket socket;
  std::stop_source stop;
  std::jthread stopper([&] {
    std::this_thread::sleep_for(std::chrono::milliseconds(100));
    stop.request_stop();
  });
  constexpr double longest = 30;  // seconds
  const double begun = platform::nowSeconds();
  // The stop comes after 0.1 seconds, far below the 30 that the handshake may take, so returning
  // earlier is due to the stop.
  EXPECT_FALSE(socket.connect("127.0.0.1", server.port(), Security::Tls, longest, stop.get_token()));
  EXPECT_LT(platform::nowSeconds() - begun, longest);
  EXPECT_FALSE(socket.connect("127.0.0.1", 1, Security::Plain, 1, {}));
  EXPECT_EQ(socket.error(), "could not connect to 127.0.0.1");
}

}  // namespace
