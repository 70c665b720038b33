#include <algorithm>

#include "program/app.h"
#include "program/events/links.h"
#include "pv/base/format.h"

namespace pvw {
namespace {

void fillWelcomeLines(App& app) {
  Links& links = app.links;
  links.view.title.clear();
  links.view.details.clear();
  const std::int32_t index = app.worlds.list.indexOf(links.pending->world);
  if (index < 0) return;
  const pv::WorldEntry& world = app.worlds.list.worlds[static_cast<std::size_t>(index)];
  links.view.title = world.title;
  if (world.distanceM > 0)
    links.view.details = pv::distanceText(world.distanceM, app.rider.imperial(), 1) + "  ·  ↑ " +
                         pv::heightText(world.ascentM, app.rider.imperial());
}

}  // namespace

void showWelcome(App& app) {
  if (app.ui.mayInterrupt()) app.ui.openSheet(Sheet::Welcome);
  if (app.ui.topSheet() == Sheet::Welcome) fillWelcomeLines(app);  // the world may be known by now
}

void takeWelcomeChoice(App& app, const UiAction& action) {
  constexpr const char* taps[] = {"Welcome: create account", "Welcome: sign in", "Welcome: not now"};
  app.log.event("tap", pv::Json::object().set("label", taps[std::clamp(action.index, 0, 2)]));
  if (action.index == 0 || action.index == 1)
    app.ui.openSheet(action.index == 0 ? Sheet::CreateAccount : Sheet::SignIn);
  else
    app.links.notNow = true;
}

void sendReferralOnce(App& app) {
  AccountClient* account = &app.rider.account();
  const std::optional<AccountUser> user =
      account && account->isSignedIn() ? account->currentUser() : std::nullopt;
  const std::optional<ReferralRecord> referral = readReferral();
  if (!app.rider.signedIn() || !referral || referral->sentFor == app.rider.id()) return;
  app.worker.post(
      [account = &app.rider.account(), report = referralReport(*referral)] {
        AccountError error;
        return account->postReferral(report, error);
      },
      [&app, id = app.rider.id()](std::optional<bool> taken) {
        if (!taken.value_or(false)) return;  // the next link tries again
        if (std::optional<ReferralRecord> sent = readReferral()) {
          sent->sentFor = id;
          saveReferral(sent);
        }
        app.log.event("referral-sent", pv::Json::object());
      });
}

}  // namespace pvw
