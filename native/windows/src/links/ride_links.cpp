#include <cmath>

#include "app/app.h"
#include "links/links.h"
#include "platform/clipboard.h"
#include "platform/clock.h"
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
  links.notNow = false;
  const bool signedIn = app.services.account->isSignedIn();
  app.log.event("deep-link", pv::Json::object()
                                 .set("world", link.world)
                                 .set("partner", link.partner)
                                 .set("campaign", link.campaign)
                                 .set("climb", link.climb)
                                 .set("via", via)
                                 .set("signedIn", signedIn));
  lookUpLinkedWorld(app, link.world);
  if (signedIn)
    sendReferralOnce(app);
  else
    showWelcome(app);
  if (app.window) app.window->restoreAndRaise();
}

void refuseCode(App& app, const std::string& message) {
  app.links.fail(message);
  app.log.event("ride-code-failed", pv::Json::object().set("message", message));
}

// What stands behind a code passes the same checks as a link.
void takeCodeAnswer(App& app, const pv::Json& answer) {
  const auto text = [&](const char* member) { return pv::jsonStringOr(answer[member], ""); };
  const auto link = pv::links::parseRideLink(pv::links::buildRideLink({.world = text("world"),
                                                                       .partner = text("partner"),
                                                                       .campaign = text("campaign"),
                                                                       .climb = text("climb"),
                                                                       .token = text("token")}));
  if (!link || link->world.empty()) return refuseCode(app, "This code does not lead to a ride.");
  app.links.succeed();
  landLink(app, *link, "code");
}

std::string codeFailure(const AccountError& error) {
  if (error.status == 0) return "No connection. Check the network and try again.";
  return error.status == 404 ? "That code is unknown or has expired (codes last 7 days). Open the climb's page again "
                               "for a new one."
                             : error.message;
}

void lookUpCode(App& app, const std::string& code) {
  app.links.view.busy = true;
  app.log.event("ride-code", pv::Json::object().set("code", code));
  app.worker.post([account = app.services.account.get(), code, outcomes = app.links.outcomes] {
    AccountError error;
    const std::optional<pv::Json> answer = account->getContinue(code, error);
    outcomes->add([answer, failure = codeFailure(error)](App& here) {
      answer ? takeCodeAnswer(here, *answer) : refuseCode(here, failure);
    });
  });
}

// A link or a code somewhere in the text.
void takeRideInput(App& app, const std::string& text, const char* nothingFound) {
  app.links.view.message.clear();
  const std::optional<RideLinkTarget> found = pv::links::parsePastedRideInput(text);
  if (!found) return app.links.fail(nothingFound);
  if (!found->code.empty()) return lookUpCode(app, found->code);
  app.links.succeed();
  landLink(app, *found, "paste");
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
    app.front.notice = "This Pelvantir link is not one this version understands.";
    app.front.noticeUntil = platform::nowSeconds() + 10;
    return;
  }
  if (!link->code.empty()) return lookUpCode(app, link->code);
  if (!link->token.empty())
    app.worker.post([account = app.services.account.get(), token = link->token] { account->openPartnerLink(token); });
  landLink(app, *link, "link");
}

void submitRideCode(App& app, const UiAction& action) {
  if (!app.run.servicesStarted || app.links.view.busy) return;
  takeRideInput(app, action.text,
                "There is no ride code or Pelvantir link in that. A ride code is six letters and numbers, like K7Q X3M.");
}

void pasteRideCode(App& app, const UiAction&) {
  if (!app.run.servicesStarted || app.links.view.busy) return;
  constexpr std::size_t enough = 2000;  // characters
  const std::string text = pv::truncateCodePoints(platform::clipboardText(), enough);
  if (const auto found = pv::links::parsePastedRideInput(text); found && !found->code.empty()) {
    app.links.view.codeText = found->code.substr(0, 3) + " " + found->code.substr(3);
    ++app.links.view.codeTextGeneration;
  }
  takeRideInput(app, text, "There is no ride code or Pelvantir link on the clipboard.");
}

}  // namespace pvw
