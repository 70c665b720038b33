#include "app/app.h"
#include "backend/social_client.h"
#include "links/links.h"
#include "platform/clock.h"
#include "platform/secret.h"
#include "pv/base/url.h"

namespace pvw {
namespace {

constexpr const char* noConnection = "No connection. Nothing was deleted; try again online.";

// Nothing is gone before every server has agreed; the account itself goes last. Answers why it failed, or "".
std::string deleteEverywhere(AccountClient& account, const std::string& socialBase, const std::string& password) {
  AccountError error;
  const std::optional<AccountUser> user = account.currentUser();
  if (!user || !account.signIn(user->email, password, error))
    return user && error.status == 0 ? noConnection : "That is not the password of this account.";

  if (!pv::parseBaseUrl(socialBase).none()) {
    const SocialResult groups = SocialClient(socialBase).requestJson("DELETE", "/me", {}, account.sessionToken());
    if (groups.status == 0) return noConnection;
    if (!groups.ok() && groups.status != 404)
      return "Your groups and shared things could not be deleted (" + groups.message +
             "). Nothing was deleted; try again.";
  }
  if (account.deleteAccount(password, error)) return "";
  return error.message.empty() ? "The account could not be deleted." : error.message;
}

// What this PC has of the account. Another rider's things stay.
void forgetAccount(App& app, const std::string& userId) {
  Services& services = app.services;
  services.hub.forgetAccountRides(userId);
  saveReferral({});
  savePendingLink({});
  {
    const std::lock_guard lock(services.accountState.mutex);
    services.accountState.signedIn = false;
    services.accountState.name.clear();
    services.accountState.email.clear();
  }
  app.log.event("account-deleted", pv::Json::object());
  app.front.notice = "Your account and everything in it was deleted.";
  app.front.noticeUntil = platform::nowSeconds() + 12;
}

}  // namespace

void deleteAccount(App& app, const UiAction& action) {
  if (!app.services.accountService || std::exchange(app.links.view.busy, true)) return;
  app.log.event("tap", pv::Json::object().set("label", "Delete account"));
  app.worker.post([account = app.services.account.get(), social = app.options.socialBase,
                   password = action.text, outcomes = app.links.outcomes]() mutable {
    const std::string userId = account->currentUser().value_or(AccountUser()).id;
    const std::string failure = deleteEverywhere(*account, social, password);
    platform::wipe(password);
    outcomes->add([failure, userId](App& here) {
      if (!failure.empty()) return here.links.fail(failure);
      forgetAccount(here, userId);
      here.links.succeed();
    });
  });
}

}  // namespace pvw
