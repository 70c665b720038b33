/*
 * Checks that one Instance at a time holds a name and that texts handed over to this name reach
 * its listener. Both sides run in one process and meet at a socket in a temporary home. The
 * fixture collects the texts under a lock, since the listener may be called on another thread.
 * Each Instance is local to a test body and so is gone before the fixture members that its
 * callback uses.
 */
#include "platform/instance.h"

#include <sys/socket.h>
#include <sys/stat.h>
#include <sys/un.h>
#include <unistd.h>

#include <cstring>
#include <mutex>
#include <vector>

#include "support.h"

namespace {

class instance : public testing::Test {
 protected:
  void listen(platform::Instance& first) {
    first.listen([this](const std::string& text) {
      const std::lock_guard lock(lock_);
      texts_.push_back(text);
    });
  }
  std::vector<std::string> texts() {
    const std::lock_guard lock(lock_);
    return texts_;
  }

  support::TemporaryHome home_;

 private:
  std::mutex lock_;
  std::vector<std::string> texts_;
};

TEST_F(instance, secondStartHandsOver) {
  platform::Instance first, second;
  EXPECT_FALSE(platform::handOver("test", "to nobody", 100));
  ASSERT_TRUE(first.acquire("test"));
  listen(first);
  EXPECT_FALSE(second.acquire("test"));
  // Names are independent: a second object may hold another one meanwhile.
  EXPECT_TRUE(second.acquire("another"));
  EXPECT_TRUE(platform::handOver("test", "pelvantir://ride/x", 3000));
  EXPECT_TRUE(platform::handOver("test", "", 3000));
  EXPECT_EQ(texts(), (std::vector<std::string>{"pelvantir://ride/x", ""}));

  // Connecting to a Unix socket on Linux needs write permission on its file, so mode 0600 keeps
  // other users from handing over texts.
  struct stat status {};
  ASSERT_EQ(stat(home_.file("run/test.socket").c_str(), &status), 0);
  EXPECT_EQ(status.st_mode & 0777, 0600u);

  first.release();
  EXPECT_FALSE(platform::handOver("test", "too late", 100));
  EXPECT_TRUE(second.acquire("test"));
}

TEST_F(instance, textOfAStartBeforeTheWindowIsKept) {
  platform::Instance first;
  ASSERT_TRUE(first.acquire("test"));
  EXPECT_TRUE(platform::handOver("test", "early", 50));  // nobody reads yet
  listen(first);
  EXPECT_TRUE(platform::handOver("test", "late", 3000));
  EXPECT_EQ(texts(), (std::vector<std::string>{"early", "late"}));
}

TEST_F(instance, strangeMessagesAreAnsweredAndChangeNothing) {
  platform::Instance first;
  ASSERT_TRUE(first.acquire("test"));
  listen(first);
  // 4095 bytes are the most that get through. One more is still answered, so the sender doesn't
  // wait in vain, but the text is dropped.
  EXPECT_TRUE(platform::handOver("test", std::string(4096, 'x'), 3000));
  EXPECT_TRUE(platform::handOver("test", std::string(4095, 'y'), 3000));

  // SOCK_SEQPACKET keeps the borders of messages, so the seven bytes arrive as one message.
  const int connection = socket(AF_UNIX, SOCK_SEQPACKET, 0);
  sockaddr_un address{};
  address.sun_family = AF_UNIX;
  std::strncpy(address.sun_path, home_.file("run/test.socket").c_str(), sizeof address.sun_path - 1);
  ASSERT_EQ(connect(connection, reinterpret_cast<const sockaddr*>(&address), sizeof address), 0);
  ASSERT_EQ(send(connection, "PVLXabc", 7, 0), 7);  // another tag
  char answer = 0;
  EXPECT_EQ(recv(connection, &answer, 1, 0), 1);
  close(connection);

  EXPECT_EQ(texts(), std::vector<std::string>{std::string(4095, 'y')});
}

}  // namespace
