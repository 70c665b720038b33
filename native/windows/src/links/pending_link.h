#pragma once
#include <optional>
#include <string>

#include "pv/base/json.h"

// Two small files in the data folder that keep where a link led and who sent the rider, across restarts and
// signing in. Main thread.
namespace pvw {

// The last link, until the rider has been taken to its world.
struct PendingLink {
  std::string world, climb = {}, partner = {}, campaign = {};
  std::string via = "link";  // "link", "paste" or "code"
  double at = 0;             // milliseconds since 1970
};
bool isPendingLinkFresh(const PendingLink& link, double nowMs);  // a week old at most

std::optional<PendingLink> readPendingLink();
void savePendingLink(const std::optional<PendingLink>& link);  // none removes the file

// The partner whose link brought the rider here first.
struct ReferralRecord {
  std::string partner, campaign = {}, world = {};
  double firstSeen = 0;  // milliseconds since 1970
  std::string token = {};
  std::string via = "link";  // "link" or "code"
  std::string sentFor = {};  // the account that it was reported for
};
std::optional<ReferralRecord> readReferral();
void saveReferral(const std::optional<ReferralRecord>& referral);

// Which one counts when a link has come: the first for thirty days. A link without a partner changes nothing.
std::optional<ReferralRecord> mergeReferral(const std::optional<ReferralRecord>& stored,
                                            const ReferralRecord& link, double nowMs);
pv::Json referralReport(const ReferralRecord& referral);  // as AccountClient::postReferral sends it

}  // namespace pvw
