/*
 * Checks that reachFirst moves on to the next address when one never answers, and that it gives up
 * at its deadline. Door opens real listening sockets on loopback addresses and offers each as an
 * addrinfo entry, which the test links into a list.
 */
#include "../../native/platform/src/sockets/reach.h"

#include <arpa/inet.h>
#include <gtest/gtest.h>
#include <unistd.h>

#include <vector>

#include "platform/clock_by_hand.h"

namespace {

// A door that is open, or one whose queue is full: who knocks there hears nothing, as behind broken IPv6.
struct Door {
  enum class Kind { open, silent };

  Door(const char* host, Kind kind) {
    place.sin_family = AF_INET;
    inet_pton(AF_INET, host, &place.sin_addr);
    socklen_t size = sizeof place;
    const int door = keep(socket(AF_INET, SOCK_STREAM, 0));
    // The port is still zero here, so the system picks a free one, and getsockname below reads it
    // back.
    EXPECT_EQ(bind(door, reinterpret_cast<sockaddr*>(&place), size), 0);
    EXPECT_EQ(listen(door, kind == Kind::open ? 5 : 0), 0);
    getsockname(door, reinterpret_cast<sockaddr*>(&place), &size);
    // These connections are never accepted and fill the short queue. Linux then ignores further
    // attempts instead of refusing them, so the sockets must stay open as long as the door.
    for (int i = 0; kind == Kind::silent && i < 8; ++i)
      (void)connect(keep(socket(AF_INET, SOCK_STREAM | SOCK_NONBLOCK, 0)),
                    reinterpret_cast<sockaddr*>(&place), size);
    address.ai_family = AF_INET;
    address.ai_socktype = SOCK_STREAM;
    // Points into this very object, so a Door must not be copied or moved.
    address.ai_addr = reinterpret_cast<sockaddr*>(&place);
    address.ai_addrlen = size;
  }
  ~Door() {
    for (const int one : sockets) close(one);
  }
  int keep(int socket) {
    sockets.push_back(socket);
    return socket;
  }

  sockaddr_in place = {};
  addrinfo address = {};
  std::vector<int> sockets;
};

// The first address used up all the time, and rooms and livestream were never reached.
TEST(reach, anAddressThatNeverAnswersLeavesTimeForTheNext) {
  Door silent("127.0.0.2", Door::Kind::silent), open("127.0.0.1", Door::Kind::open);
  silent.address.ai_next = &open.address;
  const double begun = platform::realSeconds();
  const platform::Reached reached = platform::reachFirst(&silent.address, begun + 10, {});
  ASSERT_GE(reached.socket, 0);
  EXPECT_EQ(reached.family, AF_INET);
  // The silent address must get a fair share of the ten seconds before the next one is tried.
  EXPECT_GT(platform::realSeconds() - begun, 1.5) << "time enough for a slow one";
  close(reached.socket);

  silent.address.ai_next = nullptr;
  EXPECT_LT(platform::reachFirst(&silent.address, platform::realSeconds() + 0.3, {}).socket, 0);
}

}  // namespace
