#include "platform/secret.h"
#include "program/app.h"
#include "program/events/links.h"
#include "pv/base/url.h"
#include "toolbox/social_client.h"

namespace pvw {
namespace {

constexpr const char* noConnection = "No connection. Nothing was deleted; try again online.";
constexpr const char* notDeleted = "The account could not be deleted.";

// Nothing is gone before every server has agreed; the account itself goes last. Answers why it failed, or "".
std::string deleteEverywhere(AccountClient& account, const std::string& socialBase,
                             const std::string& password) {
  AccountError error;
  const std::optional<AccountUser> user = account.currentUser();
  if (!user || !account.signIn(user->email, password, error)) {
    if (user && error.reply == Reply::silent) return noConnection;
    return user && error.reply == Reply::failed ? notDeleted : "That is not the password of this account.";
  }

  if (!pv::parseBaseUrl(socialBase).none()) {
    const SocialResult groups =
        SocialClient(socialBase).requestJson("DELETE", "/me", {}, account.sessionToken());
    if (groups.reply == Reply::silent) return noConnection;
    const bool hasNone = groups.reply == Reply::refused && groups.status == 404;
    if (!groups.ok() && !hasNone)
      return "Your groups and shared things could not be deleted (" + groups.message +
             "). Nothing was deleted; try again.";
  }
  if (account.deleteAccount(password, error)) return "";
  return error.message.empty() ? notDeleted : error.message;
}

// What this PC has of the account. Another rider's things stay.
void forgetAccount(App& app, const std::string& userId) {
  Services& services = app.services;
  services.history.forgetAccountRides(userId);
  saveReferral({});
  savePendingLink({});
  app.log.event("account-deleted", pv::Json::object());
  app.ui.tell("Your account and everything in it was deleted.");
}

}  // namespace

void deleteAccount(App& app, const UiAction& action) {
  if (!app.rider.hasAccountService()) return;
  app.log.event("tap", pv::Json::object().set("label", "Delete account"));
  app.rider.changeSession(
      [social = app.options.socialBase, password = action.text](AccountClient& account) mutable {
        std::string failure = deleteEverywhere(account, social, password);
        platform::wipe(password);
        return failure;
      },
      noConnection,
      [&app, request = action.request, userId = app.rider.id()](Outcome outcome) {
        if (outcome.state == Outcome::Done) forgetAccount(app, userId);
        app.ui.answer(request, std::move(outcome));
      });
}

}  // namespace pvw
