#include "links/pending_link.h"

#include "support.h"

namespace {

constexpr double day = 24.0 * 60 * 60 * 1000, now = 1000 * day;

TEST(pending_link, staysForAWeek) {
  const support::TemporaryHome home;
  EXPECT_FALSE(pvw::readPendingLink());
  pvw::savePendingLink(pvw::PendingLink{.world = "pass", .climb = "2", .via = "code", .at = now});
  const std::optional<pvw::PendingLink> kept = pvw::readPendingLink();
  ASSERT_TRUE(kept);
  EXPECT_EQ(kept->world + kept->climb + kept->via, "pass2code");
  EXPECT_TRUE(pvw::isPendingLinkFresh(*kept, now + 6.9 * day));
  EXPECT_FALSE(pvw::isPendingLinkFresh(*kept, now + 7 * day));
  EXPECT_TRUE(pvw::isPendingLinkFresh(*kept, now - 0.5 * day));
  EXPECT_FALSE(pvw::isPendingLinkFresh(*kept, now - 2 * day));
  pvw::savePendingLink({});
  EXPECT_FALSE(pvw::readPendingLink());
}

TEST(pending_link, theFirstPartnerCountsForThirtyDays) {
  const support::TemporaryHome home;
  const pvw::ReferralRecord first = {.partner = "a", .firstSeen = now, .sentFor = "u1"};
  pvw::saveReferral(first);
  const std::optional<pvw::ReferralRecord> stored = pvw::readReferral();
  ASSERT_TRUE(stored);
  EXPECT_EQ(stored->sentFor, "u1");
  EXPECT_EQ(pvw::mergeReferral(stored, {.partner = "b"}, now + 29 * day)->partner, "a");
  const std::optional<pvw::ReferralRecord> later = pvw::mergeReferral(stored, {.partner = "b"}, now + 31 * day);
  EXPECT_EQ(later->partner, "b");
  EXPECT_EQ(later->firstSeen, now + 31 * day);
  EXPECT_EQ(later->sentFor, "");
  EXPECT_FALSE(pvw::mergeReferral({}, {.partner = ""}, now));
}

}  // namespace
