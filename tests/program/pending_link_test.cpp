#include "links/pending_link.h"

#include "support.h"

namespace {

TEST(pending_link, staysUntilItIsTakenBack) {
  const support::TemporaryHome home;
  EXPECT_FALSE(pvw::readPendingLink());
  pvw::savePendingLink(pvw::PendingLink{.world = "pass", .climb = "2", .via = "code", .at = 5});
  const std::optional<pvw::PendingLink> kept = pvw::readPendingLink();
  ASSERT_TRUE(kept);
  EXPECT_EQ(kept->world + kept->climb + kept->via, "pass2code");
  pvw::savePendingLink({});
  EXPECT_FALSE(pvw::readPendingLink());
}

TEST(pending_link, aReferralKnowsForWhomItWasReported) {
  const support::TemporaryHome home;
  pvw::saveReferral(pvw::ReferralRecord{.partner = "a", .via = "code", .sentFor = "u1"});
  const std::optional<pvw::ReferralRecord> stored = pvw::readReferral();
  ASSERT_TRUE(stored);
  EXPECT_EQ(stored->partner + stored->via + stored->sentFor, "acodeu1");
  pvw::saveReferral({});
  EXPECT_FALSE(pvw::readReferral());
}

}  // namespace
