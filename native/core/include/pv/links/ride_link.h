#pragma once
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

// Links and codes that lead to a ride: "pelvantir://ride/six-gap?p=shop", a page of the web, "K7QX3M".
namespace pv::links {

// What a link says. Either a world or a code; what breaks its own rule is left empty.
struct RideLinkTarget {
  std::string world = {};
  std::string partner = {}, campaign = {};  // who sent the rider
  std::string climb = {};                   // where to start: a number or a name
  std::string referral = {}, token = {};
  std::string code = {};  // the rest is behind it, at the account service
};
std::optional<RideLinkTarget> parseRideLink(std::string_view text);
std::string buildRideLink(const RideLinkTarget& target);

// Six letters and digits that can't be mistaken for one another; none for anything else.
std::optional<std::string> normalizeRideCode(std::string_view text);

// A link or a code somewhere in what a rider has pasted.
std::optional<RideLinkTarget> parsePastedRideInput(std::string_view text);

// "Alto de l’Angliru" is "alto-de-l-angliru".
std::string slugify(std::string_view text);
// The value of the climb that the text names or counts, from 1.
std::optional<double> pickClimb(const std::vector<std::pair<std::string, double>>& climbs,
                                std::string_view text);

// Who brought the rider here first.
struct ReferralRecord {
  std::string partner = {}, campaign = {}, world = {}, token = {};
  double firstSeen = 0;      // milliseconds since 1970
  std::string via = "link";  // "link" or "code"
  std::string sentFor = {};  // the account that it was reported for
};
// The first one counts for 30 days; a link without a partner changes nothing.
std::optional<ReferralRecord> mergeReferral(const std::optional<ReferralRecord>& stored,
                                            const RideLinkTarget& target, double nowMs);

// Whether a link that waited for the rider to sign in is still meant.
bool isPendingLinkFresh(double savedAtMs, double nowMs);

}  // namespace pv::links
