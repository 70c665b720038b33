#pragma once
#include <optional>
#include <string>

#include "pv/base/json.h"
#include "pv/links/ride_link.h"

// Two small files in the data folder that keep where a link led and who sent the rider, across restarts and
// signing in. Main thread.
namespace pvw {

// The last link, until the rider has been taken to its world.
struct PendingLink {
  std::string world, climb = {}, partner = {}, campaign = {};
  std::string via = "link";  // "link", "paste" or "code"
  double at = 0;             // milliseconds since 1970
};
std::optional<PendingLink> readPendingLink();
void savePendingLink(const std::optional<PendingLink>& link);  // none removes the file

// The partner whose link brought the rider here first.
using pv::links::ReferralRecord;
std::optional<ReferralRecord> readReferral();
void saveReferral(const std::optional<ReferralRecord>& referral);

pv::Json referralReport(const ReferralRecord& referral);  // as AccountClient::postReferral sends it

}  // namespace pvw
