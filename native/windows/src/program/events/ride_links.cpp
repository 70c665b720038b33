#include <cmath>

#include "platform/clock.h"
#include "program/app.h"
#include "program/events/links.h"
#include "pv/base/text.h"
#include "pv/links/ride_link.h"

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

// via: "link", "paste" or "code"
void landLink(App& app, const RideLinkTarget& link, const std::string& via) {
  const auto nowMs = static_cast<double>(platform::nowMs());
  rememberPartner(link, via, nowMs);
  Links& links = app.links;
  links.pending = PendingLink{.world = link.world,
                              .climb = link.climb,
                              .partner = link.partner,
                              .campaign = link.campaign,
                              .via = via,
                              .at = nowMs};
  savePendingLink(links.pending);
  links.notNow = links.toldOffline = false;
  const bool signedIn = app.rider.signedIn();
  app.log.event("deep-link", pv::Json::object()
                                 .set("world", link.world)
                                 .set("partner", link.partner)
                                 .set("campaign", link.campaign)
                                 .set("climb", link.climb)
                                 .set("via", via)
                                 .set("signedIn", signedIn));
  lookUpLinkedWorld(app, link.world);
  if (signedIn) sendReferralOnce(app);
  if (welcomes(app)) showWelcome(app);
  if (!app.ui.mayInterrupt() && app.ui.topSheet() != Sheet::Welcome)
    app.ui.tell("Your ride link waits until you are done here.", Ui::Told::OverSheetsToo);
  if (app.window) app.window->restoreAndRaise();
}

// The sheet that the rider typed it into makes room for what it leads to.
void acceptCode(App& app, RequestNumber request) {
  if (request == 0) return;  // it came from outside
  app.ui.done(request);
  if (app.ui.topSheet() == Sheet::RideCode) app.ui.popSheet();
}

void refuseCode(App& app, RequestNumber request, const std::string& message) {
  app.ui.refuse(request, message);
  app.log.event("ride-code-failed", pv::Json::object().set("message", message));
}

// What stands behind a code passes the same checks as a link.
void takeCodeAnswer(App& app, RequestNumber request, const pv::Json& answer) {
  const auto text = [&](const char* member) { return pv::jsonStringOr(answer[member], ""); };
  const auto link = pv::links::parseRideLink(pv::links::buildRideLink({.world = text("world"),
                                                                       .partner = text("partner"),
                                                                       .campaign = text("campaign"),
                                                                       .climb = text("climb"),
                                                                       .token = text("token")}));
  if (!link || link->world.empty()) return refuseCode(app, request, "This code does not lead to a ride.");
  acceptCode(app, request);
  landLink(app, *link, "code");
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

void lookUpCode(App& app, RequestNumber request, const std::string& code) {
  app.log.event("ride-code", pv::Json::object().set("code", code));
  app.loader.postFirst(
      [account = &app.rider.account(), code] {
        AccountError error;
        std::optional<pv::Json> link = account->getContinue(code, error);
        return CodeAnswer{std::move(link), codeFailure(error)};
      },
      [&app, request](const std::optional<CodeAnswer>& found) {
        const CodeAnswer answer = found.value_or(CodeAnswer());
        answer.link ? takeCodeAnswer(app, request, *answer.link) : refuseCode(app, request, answer.failure);
      });
}

}  // namespace

void openLink(App& app, const std::string& text) {
  constexpr std::size_t longestLink = 4096;
  if (!app.run.servicesStarted || text.size() >= longestLink) return;
  const std::optional<RideLinkTarget> link = pv::links::parseRideLink(text);
  if (!link) {
    // Behind the "?" there may be a token.
    app.log.event("deep-link-refused",
                  pv::Json::object().set("text", pv::truncateBytes(text.substr(0, text.find('?')), 200)));
    return app.ui.tell("This Pelvantir link is not one this version understands.");
  }
  if (!link->code.empty()) return lookUpCode(app, 0, link->code);
  if (!link->token.empty())
    app.worker.post(
        [account = &app.rider.account(), token = link->token] { account->openPartnerLink(token); });
  landLink(app, *link, "link");
}

void submitRideCode(App& app, const UiAction& action) {
  if (!app.run.servicesStarted) return;
  const std::optional<RideLinkTarget> found = pv::links::parsePastedRideInput(action.text);
  if (!found)
    return app.ui.refuse(
        action.request,
        action.kind == Action::PasteRideCode
            ? "There is no ride code or Pelvantir link on the clipboard."
            : "There is no ride code or Pelvantir link in that. A ride code is six letters and "
              "numbers, like K7Q X3M.");
  if (!found->code.empty()) return lookUpCode(app, action.request, found->code);
  acceptCode(app, action.request);
  landLink(app, *found, "paste");
}

}  // namespace pvw
