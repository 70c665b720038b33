#include <algorithm>

#include "links/links.h"
#include "pv/base/format.h"
#include "rider/rider.h"
#include "toolbox/client_log.h"
#include "toolbox/jobs.h"
#include "ui/ui_numbers.h"
#include "worlds/worlds.h"

namespace pvw {

bool Links::welcomes() const {
  return !notNow_ && rider_.hasAccountService() && !rider_.signedIn();
}

void Links::fillWelcome() {
  view_.title.clear();
  view_.details = toldOffline_ ? "No connection yet." : "";
  const pv::WorldEntry* world = worlds_.list.find(pending_->world);
  if (!world) return;
  view_.title = world->title;
  if (world->distanceM > 0)
    view_.details = pv::distanceText(world->distanceM, rider_.imperial(), 1) + "  ·  ↑ " +
                    pv::heightText(world->ascentM, rider_.imperial());
}

void Links::showWelcome() {
  if (ui_.mayInterrupt()) ui_.openSheet(Sheet::Welcome);
  if (ui_.topSheet() != Sheet::Welcome) return;
  lookUpWorld(pending_->world);  // nobody may have answered yet
  fillWelcome();
}

void Links::takeWelcomeChoice(const UiAction& action) {
  constexpr const char* taps[] = {"Welcome: create account", "Welcome: sign in", "Welcome: not now"};
  log_.event("tap", pv::Json::object().set("label", taps[std::clamp(action.index, 0, 2)]));
  if (action.index == 0 || action.index == 1)
    ui_.openSheet(action.index == 0 ? Sheet::CreateAccount : Sheet::SignIn);
  else
    notNow_ = true;
}

void Links::sendReferralOnce() {
  AccountClient* account = &rider_.account();
  const std::optional<AccountUser> user =
      account && account->isSignedIn() ? account->currentUser() : std::nullopt;
  const std::optional<ReferralRecord> referral = readReferral();
  if (!rider_.signedIn() || !referral || referral->sentFor == rider_.id()) return;
  worker_.post(
      [account = &rider_.account(), report = referralReport(*referral)] {
        AccountError error;
        return account->postReferral(report, error);
      },
      [this, id = rider_.id()](std::optional<bool> taken) {
        if (!taken.value_or(false)) return;  // the next link tries again
        if (std::optional<ReferralRecord> sent = readReferral()) {
          sent->sentFor = id;
          saveReferral(sent);
        }
        log_.event("referral-sent", pv::Json::object());
      });
}

}  // namespace pvw
