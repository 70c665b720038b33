/*
 * Sends account requests to the worker and brings their results back through the shared state.
 * Each task carries its own references to the client and the shared state, and not the hub itself.
 * Profile results are kept only if the rider who asked is still the one signed in, while the forms
 * report through a FormAnswer, which queues its outcome when it goes out of scope. What can be
 * refused at once is refused before anything is posted.
 */
#include <algorithm>
#include <cmath>

#include "backend/account.h"
#include "training/form_answer.h"
#include "training/hub_shared.h"
#include "training/hub_state.h"
#include "training/training_hub.h"
#include "ui/ui.h"

namespace pvw {
namespace {

constexpr const char* noAccounts = "This Pelvantir has no account service.";

// Keeps a profile for the rider whom it was asked for; another one may be signed in by now.
template <typename Change>
void storeForUser(HubShared& shared, const std::string& userId, Change change) {
  // change runs under the lock, so that nobody else can sign in between the test and the writes.
  const std::lock_guard lock(shared.mutex);
  if (shared.userId == userId) change();
}

}  // namespace

bool TrainingHub::canPost() const {
  const HubHost& host = state_->host;
  return host.accountClient && host.post && !host.offline && !sampleMode;
}

std::string TrainingHub::signedInUser() const {
  const std::lock_guard lock(shared->mutex);
  return shared->userId;
}

double TrainingHub::nextWriteStamp() {
  // Stamps grow by at least 1 even when the clock stands still or is set back: after 1000, a clock
  // at 990 gives 1001 and one at 5000 gives 5000.
  return account.lastWriteStamp = std::max(account.lastWriteStamp + 1, state_->host.wallMs());
}

void TrainingHub::refreshAccount() {
  if (!canPost()) return;
  // The user is read now and not on the worker, since it has to be the one who asked.
  state_->host.post([client = state_->host.accountClient, to = shared, user = signedInUser()] {
    const pv::Json profile = client->getProfile();
    const std::optional<AccountUser> found = client->currentUser();
    storeForUser(*to, user, [&] {
      // Set before the test, so that the next frame reloads also when no profile came.
      to->dirty = true;
      if (!profile) return;
      to->profile = profile.type() == pv::Json::Object ? profile : pv::Json::object();
      to->displayName = found ? found->name : "";
      to->profilePresent = to->profileFetched = to->profileUnitsPending = true;
      // A profile that names no units counts as imperial.
      to->profileImperial = pv::jsonStringOr(profile["units"], "") != "metric";
    });
  });
  startRideSync();
}

void TrainingHub::sendPendingFields() {
  account.sendPendingAt = 0;
  if (!account.signedIn || !canPost()) return;
  pv::Json body = pv::Json::object();
  const bool nothing = !account.pendingFtp && !account.pendingWeight && !account.pendingHeight;
  // Weight also goes along when nothing is pending, so the body is not empty. It is rounded to a
  // tenth: 71.26 becomes 71.3.
  if (account.pendingWeight || nothing) body.set("weight_kg", std::round(riderWeightKg() * 10) / 10);
  if (account.pendingFtp) body.set("ftp_w", std::round(metricsFtp()));
  const double heightCm = account.accountHeightCm > 0 ? account.accountHeightCm : settings.riderCm;
  if (account.pendingHeight && heightCm > 0) body.set("height_m", heightCm / 100);
  // Cleared before the request goes out, so that a change made in the meantime marks its field
  // again.
  account.pendingFtp = account.pendingWeight = account.pendingHeight = false;

  state_->host.post([client = state_->host.accountClient, to = shared, user = signedInUser(), body,
                     stamp = nextWriteStamp()] {
    const ProfileSaveResult result = client->saveProfile(body, stamp);
    if (result.profile.type() != pv::Json::Object) return;
    storeForUser(*to, user, [&] {
      to->profile = result.profile;
      to->profilePresent = true;
    });
  });
}

void TrainingHub::signUp(const UiAction& form) {
  const HubHost& host = state_->host;
  if (!host.accountClient || !host.post) return refuse(noAccounts);
  if (form.text.find('@') == std::string::npos) return refuse("Enter your e-mail address.");
  if (form.text2.size() < 8) return refuse("The password needs 8 characters or more.");
  // Copies of the task share one form through the pointer, so a single wipe is enough for them.
  host.post([client = host.accountClient, to = shared, changed = host.onAccountChanged,
             forms = std::make_shared<std::vector<UiAction>>(1, form)] {
    bool created = false;
    {
      // The answer is queued at the end of this block, and so before changed() is called below.
      // The form is wiped only after signUp has used it.
      const UiAction& sent = forms->front();
      FormAnswer answer(to, sent.request, "The account could not be created.");
      AccountError error;
      created = client->signUp(sent.text, sent.text2, sent.text3, error);
      // An empty message leaves the general failure text in place.
      created ? answer.succeed("") : answer.fail(error.message);
      wipe(*forms);
    }
    if (created && changed) changed();
  });
}

void TrainingHub::requestPasswordReset(const UiAction& form) {
  const HubHost& host = state_->host;
  if (!host.accountClient || !host.post) return refuse(noAccounts);
  if (form.text.find('@') == std::string::npos) return refuse("Enter your e-mail address.");
  host.post([client = host.accountClient, to = shared, email = form.text, request = form.request] {
    FormAnswer answer(to, request, "The request could not be sent.");
    AccountError error;
    if (client->requestPasswordReset(email, error))
      answer.succeed("If that address has an account, a reset link is on its way.");
    else
      answer.fail(error.message);
  });
}

}  // namespace pvw
