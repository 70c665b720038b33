#include "links/pending_link.h"

#include "toolbox/rider_file.h"

namespace pvw {
namespace {

constexpr const char* pendingFile = "pending-link.json";
constexpr const char* referralFile = "referral.json";

void keep(const char* name, const pv::Json& document) {
  if (document)
    keepRiderFile(name, document.dump());
  else
    removeRiderFileAt(riderFilePath(name));
}

}  // namespace

std::optional<PendingLink> readPendingLink() {
  const pv::Json file = readRiderFile(pendingFile);
  const std::optional<std::string> world = file["world"].asString();
  if (!world) return std::nullopt;
  return PendingLink{.world = *world,
                     .climb = pv::jsonStringOr(file["climb"], ""),
                     .partner = pv::jsonStringOr(file["partner"], ""),
                     .campaign = pv::jsonStringOr(file["campaign"], ""),
                     .via = pv::jsonStringOr(file["via"], "link"),
                     .at = file["at"].asNumber().value_or(0)};
}

void savePendingLink(const std::optional<PendingLink>& link) {
  if (!link) return keep(pendingFile, {});
  keep(pendingFile, pv::Json::object()
                        .set("world", link->world)
                        .set("climb", link->climb)
                        .set("partner", link->partner)
                        .set("campaign", link->campaign)
                        .set("via", link->via)
                        .set("at", link->at));
}

std::optional<ReferralRecord> readReferral() {
  const pv::Json file = readRiderFile(referralFile);
  const std::optional<std::string> partner = file["partner"].asString();
  if (!partner) return std::nullopt;
  return ReferralRecord{.partner = *partner,
                        .campaign = pv::jsonStringOr(file["campaign"], ""),
                        .world = pv::jsonStringOr(file["world"], ""),
                        .token = pv::jsonStringOr(file["token"], ""),
                        .firstSeen = file["firstSeen"].asNumber().value_or(0),
                        .via = pv::jsonStringOr(file["via"], "link"),
                        .sentFor = pv::jsonStringOr(file["sentFor"], "")};
}

void saveReferral(const std::optional<ReferralRecord>& referral) {
  if (!referral) return keep(referralFile, {});
  pv::Json document = referralReport(*referral);
  if (!referral->sentFor.empty()) document.set("sentFor", referral->sentFor);
  keep(referralFile, document);
}

pv::Json referralReport(const ReferralRecord& referral) {
  return pv::Json::object()
      .set("partner", referral.partner)
      .set("campaign", referral.campaign)
      .set("world", referral.world)
      .set("firstSeen", referral.firstSeen)
      .set("via", referral.via)
      .set("token", referral.token);
}

}  // namespace pvw
