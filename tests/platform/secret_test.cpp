/*
 * Seals texts with a key kept in the user's home and checks who can open them again. A temporary
 * home stands for a user, so a second one means another key.
 */
#include "platform/secret.h"

#include <sys/stat.h>

#include "pv/base/file.h"
#include "support.h"

namespace {

TEST(secret, onlyWhoSealedItOpensIt) {
  const support::TemporaryHome home;
  const std::string plain = "a session's token";
  const std::optional<std::string> sealed = platform::sealSecret(plain, "session");
  ASSERT_TRUE(sealed);
  EXPECT_EQ(sealed->find("token"), std::string::npos);
  EXPECT_NE(sealed, platform::sealSecret(plain, "session"));  // never the same bytes twice
  EXPECT_EQ(platform::openSecret(*sealed, "session"), plain);
  // The purpose given when sealing is part of the seal: another one can't open it. Nor can a
  // shortened text or one with a single changed bit.
  EXPECT_FALSE(platform::openSecret(*sealed, "stream key"));
  EXPECT_FALSE(platform::openSecret(sealed->substr(0, 20), "session"));
  std::string changed = *sealed;
  changed.back() ^= 1;
  EXPECT_FALSE(platform::openSecret(changed, "session"));

  const support::TemporaryHome other;
  EXPECT_FALSE(platform::openSecret(*sealed, "session"));
}

TEST(secret, theKeyIsForThisUserAlone) {
  const support::TemporaryHome home;
  ASSERT_TRUE(platform::sealSecret("", "x"));
  // Prints mode and size of each match without a line break, so a leftover file beside the key
  // would also change the output.
  const support::Finished found =
      support::run("find " + home.path() + " -name 'secret.key*' -printf '%m %s'");
  EXPECT_EQ(found.output, "600 32");
}

// The rider was signed out at each start from then on.
TEST(secret, aCutKeyGivesWayToANewOne) {
  const support::TemporaryHome home;
  ASSERT_TRUE(platform::sealSecret("", "x"));
  // Leaves 7 of the key's 32 bytes. Sealing must then make a new key rather than fail for good.
  support::run("truncate -s 7 $(find " + home.path() + " -name secret.key)");
  const std::optional<std::string> sealed = platform::sealSecret("token", "session");
  ASSERT_TRUE(sealed);
  EXPECT_EQ(platform::openSecret(*sealed, "session"), "token");
}

}  // namespace
