
#include "links/links.h"
#include "platform/clock.h"
#include "pv/base/text.h"
#include "pv/links/ride_link.h"
#include "rider/rider.h"
#include "toolbox/client_log.h"
#include "toolbox/jobs.h"
#include "ui/ui_numbers.h"

namespace pvw {
namespace {

using pv::links::RideLinkTarget;

// The partner whose link came first keeps the credit.
void rememberPartner(const RideLinkTarget& link, const std::string& via, double nowMs) {
  const std::optional<ReferralRecord> stored = readReferral();
  std::optional<ReferralRecord> merged = pv::links::mergeReferral(stored, link, nowMs);
  if (!merged || (stored && merged->firstSeen == stored->firstSeen)) return;
  merged->via = via == "code" ? "code" : "link";
  saveReferral(merged);
}

std::string codeFailure(const AccountError& error) {
  if (error.status == 0) return "No connection. Check the network and try again.";
  return error.status == 404
             ? "That code is unknown or has expired (codes last 7 days). Open the climb's page again "
               "for a new one."
             : error.message;
}

struct CodeAnswer {
  std::optional<pv::Json> link;
  std::string failure = codeFailure({});
};

}  // namespace

// via: "link", "paste" or "code"
void Links::land(const RideLinkTarget& link, const std::string& via) {
  const auto nowMs = platform::wallMs();
  rememberPartner(link, via, nowMs);
  pending_ = PendingLink{.world = link.world,
                         .climb = link.climb,
                         .partner = link.partner,
                         .campaign = link.campaign,
                         .via = via,
                         .at = nowMs};
  savePendingLink(pending_);
  notNow_ = toldOffline_ = false;
  const bool signedIn = rider_.signedIn();
  log_.event("deep-link", pv::Json::object()
                              .set("world", link.world)
                              .set("partner", link.partner)
                              .set("campaign", link.campaign)
                              .set("climb", link.climb)
                              .set("via", via)
                              .set("signedIn", signedIn));
  lookUpWorld(link.world);
  if (signedIn) sendReferralOnce();
  if (welcomes()) showWelcome();
  if (!ui_.mayInterrupt() && ui_.topSheet() != Sheet::Welcome) ui_.tell(waits, Ui::Told::OverSheetsToo);
  arrived_ = true;
}

// The sheet that the rider typed it into makes room for what it leads to.
void Links::acceptCode(RequestNumber request) {
  if (request == 0) return;  // it came from outside
  ui_.done(request);
  if (ui_.topSheet() == Sheet::RideCode) ui_.popSheet();
}

void Links::refuseCode(RequestNumber request, const std::string& message) {
  ui_.refuse(request, message);
  log_.event("ride-code-failed", pv::Json::object().set("message", message));
}

// What stands behind a code passes the same checks as a link.
void Links::takeCodeAnswer(RequestNumber request, const pv::Json& answer) {
  const auto text = [&](const char* member) { return pv::jsonStringOr(answer[member], ""); };
  const auto link = pv::links::parseRideLink(pv::links::buildRideLink({.world = text("world"),
                                                                       .partner = text("partner"),
                                                                       .campaign = text("campaign"),
                                                                       .climb = text("climb"),
                                                                       .token = text("token")}));
  if (!link || link->world.empty()) return refuseCode(request, "This code does not lead to a ride.");
  acceptCode(request);
  land(*link, "code");
}

void Links::lookUpCode(RequestNumber request, const std::string& code) {
  log_.event("ride-code", pv::Json::object().set("code", code));
  loader_.postFirst(
      [account = &rider_.account(), code] {
        AccountError error;
        std::optional<pv::Json> link = account->getContinue(code, error);
        return CodeAnswer{std::move(link), codeFailure(error)};
      },
      [this, request](const std::optional<CodeAnswer>& found) {
        // Who has closed the sheet doesn't want to go there any more.
        if (request != 0 && ui_.topSheet() != Sheet::RideCode) return ui_.done(request);
        const CodeAnswer answer = found.value_or(CodeAnswer());
        answer.link ? takeCodeAnswer(request, *answer.link) : refuseCode(request, answer.failure);
      });
}

void Links::open(const std::string& text) {
  constexpr std::size_t longestLink = 4096;
  if (!started_ || text.size() >= longestLink) return;
  const std::optional<RideLinkTarget> link = pv::links::parseRideLink(text);
  if (!link) {
    // Behind the "?" there may be a token.
    log_.event("deep-link-refused",
               pv::Json::object().set("text", pv::truncateBytes(text.substr(0, text.find('?')), 200)));
    return ui_.tell("This Pelvantir link is not one this version understands.");
  }
  if (!link->code.empty()) return lookUpCode(0, link->code);
  if (!link->token.empty())
    worker_.post([account = &rider_.account(), token = link->token] { account->openPartnerLink(token); });
  land(*link, "link");
}

void Links::submitCode(const UiAction& action) {
  if (!started_) return;
  const std::optional<RideLinkTarget> found = pv::links::parsePastedRideInput(action.text);
  if (!found)
    return ui_.refuse(action.request,
                      action.kind == Action::PasteRideCode
                          ? "There is no ride code or Pelvantir link on the clipboard."
                          : "There is no ride code or Pelvantir link in that. A ride code is six letters and "
                            "numbers, like K7Q X3M.");
  if (!found->code.empty()) return lookUpCode(action.request, found->code);
  acceptCode(action.request);
  land(*found, "paste");
}

}  // namespace pvw
