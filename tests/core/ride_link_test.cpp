#include "pv/links/ride_link.h"

#include <gtest/gtest.h>

namespace {

using namespace pv::links;

std::string shown(const std::optional<RideLinkTarget>& target) {
  if (!target) return "none";
  return target->world + "|" + target->partner + "|" + target->campaign + "|" + target->climb + "|" +
         target->code;
}

TEST(ride_link, links) {
  const std::pair<const char*, const char*> rows[] = {
      {"PELVANTIR://Ride/Six-Gap", "six-gap||||"},
      {"pelvantir:ride/six-gap", "six-gap||||"},
      {"https://ride.pelvantir.invalid:443/ride/six-gap?p=Shop-1&c=spring.promo#x",
       "six-gap|shop-1|spring.promo||"},
      {"https://api.invalid/ride/six-gap", "six-gap||||"},  // where the accounts are
      {"https://evil.pelvantir.invalid/ride/six-gap", "none"},
      {"https://me@pelvantir.invalid/ride/six-gap", "none"},
      {"https://pelvantir.invalid:x/ride/six-gap", "none"},
      {"https:/pelvantir.invalid/ride/six-gap", "none"},
      {"ftp://pelvantir.invalid/ride/six-gap", "none"},
      {"pelvantir:ride/six\n-gap", "none"},
      {"pelvantir://r/shop-1/six-gap", "six-gap|shop-1|||"},
      {"https://pelvantir.invalid/r/shop-1/six-gap", "none"},
      {"pelvantir://code/k7q-x3m", "||||K7QX3M"},
      {"pelvantir://code/K7Q-X3I", "none"},
      {"pelvantir://ride/../../etc", "none"},
      {"pelvantir://ride/..%2f", "none"},
      {"pelvantir://ride/ab?p=&partner=shop&CLIMB=2", "ab|||2|"},
  };
  for (const auto& [link, expected] : rows) EXPECT_EQ(shown(parseRideLink(link)), expected) << link;
  const RideLinkTarget target{.world = "six-gap", .partner = "shop 1"};
  EXPECT_EQ(buildRideLink(target), "pelvantir://ride/six-gap?p=shop%201");
}

TEST(ride_link, whatRidersPaste) {
  const std::pair<const char*, const char*> rows[] = {
      {"Come along (pelvantir://ride/six-gap).", "six-gap||||"},
      {"my code is K7Q-X3M!", "||||K7QX3M"},
      {"z7r d3q", "||||Z7RD3Q"},
      {"ABCDEF", "||||ABCDEF"},
      {"code ABCDEF now", "none"},
      {"", "none"},
  };
  for (const auto& [text, expected] : rows) EXPECT_EQ(shown(parsePastedRideInput(text)), expected) << text;
}

TEST(ride_link, climbsByNumberOrName) {
  const std::vector<std::pair<std::string, double>> climbs = {{"Alto de l’Angliru", 10}, {"Old Hill", -1}};
  EXPECT_EQ(pickClimb(climbs, "alto-de-l-angliru"), 10);
  EXPECT_EQ(pickClimb(climbs, "1"), 10);
  for (const char* text : {"0", "3", "2", "1234", ""}) EXPECT_FALSE(pickClimb(climbs, text)) << text;
}

TEST(ride_link, theFirstPartnerCountsForAMonth) {
  const RideLinkTarget other{.world = "w", .partner = "other"};
  const ReferralRecord first{.partner = "first"};
  const double day = 86400e3;
  EXPECT_EQ(mergeReferral(first, other, 29 * day)->partner, "first");
  EXPECT_EQ(mergeReferral(first, other, 30 * day)->partner, "other");
  EXPECT_EQ(mergeReferral(first, {}, 99 * day)->partner, "first");
  EXPECT_FALSE(mergeReferral({}, {}, 0));
  EXPECT_TRUE(isPendingLinkFresh(day, 7 * day));
  EXPECT_FALSE(isPendingLinkFresh(0, 7 * day));
}

}  // namespace
