#include <algorithm>
#include <cmath>

#include "backend/account.h"
#include "training/hub_shared.h"
#include "training/hub_state.h"
#include "training/training_hub.h"
#include "ui/ui.h"

namespace pvw {
namespace {

// What a form will read when its request has ended. It is told in any case, also when the request throws.
class FormAnswer {
 public:
  FormAnswer(std::shared_ptr<HubShared> shared, const char* failure)
      : text(failure), shared_(std::move(shared)) {}
  ~FormAnswer() {
    const std::lock_guard lock(shared_->mutex);
    shared_->accountBusy = false;
    shared_->accountMessage = text;
    shared_->accountMessageIsError = !good;
    shared_->createdSerial += created;
    ++shared_->messageSerial;
  }
  void fail(const std::string& reason) {
    if (!reason.empty()) text = reason;
  }
  void succeed(const std::string& message) {
    text = message;
    good = true;
  }

  std::string text;
  bool good = false;
  bool created = false;

 private:
  std::shared_ptr<HubShared> shared_;
};

// Keeps a profile for the rider whom it was asked for; another one may be signed in by now.
template <typename Change>
void storeForUser(HubShared& shared, const std::string& userId, Change change) {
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
  return account.lastWriteStamp = std::max(account.lastWriteStamp + 1, state_->host.wallMs());
}

void TrainingHub::setAccountMessage(const std::string& text, bool isError, bool busy) {
  const std::lock_guard lock(shared->mutex);
  shared->accountMessage = text;
  shared->accountMessageIsError = isError;
  shared->accountBusy = busy;
  ++shared->messageSerial;
}

void TrainingHub::refreshAccount() {
  if (!canPost()) return;
  state_->host.post([client = state_->host.accountClient, to = shared, user = signedInUser()] {
    const pv::Json profile = client->getProfile();
    const std::optional<AccountUser> found = client->currentUser();
    storeForUser(*to, user, [&] {
      to->dirty = true;
      if (!profile) return;
      to->profile = profile.type() == pv::Json::Object ? profile : pv::Json::object();
      to->displayName = found ? found->name : "";
      to->profilePresent = to->profileFetched = to->profileUnitsPending = true;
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
  if (account.pendingWeight || nothing) body.set("weight_kg", std::round(riderWeightKg() * 10) / 10);
  if (account.pendingFtp) body.set("ftp_w", std::round(metricsFtp()));
  const double heightCm = account.accountHeightCm > 0 ? account.accountHeightCm : settings.riderCm;
  if (account.pendingHeight && heightCm > 0) body.set("height_m", heightCm / 100);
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
  if (!host.accountClient || !host.post) return;
  if (form.text.find('@') == std::string::npos)
    return setAccountMessage("Enter your e-mail address.", true, false);
  if (form.text2.size() < 8)
    return setAccountMessage("The password needs 8 characters or more.", true, false);
  setAccountMessage("Creating your account…", false, true);
  host.post([client = host.accountClient, to = shared, changed = host.onAccountChanged,
             forms = std::make_shared<std::vector<UiAction>>(1, form)] {
    bool created = false;
    {
      FormAnswer answer(to, "The account could not be created.");
      AccountError error;
      const UiAction& sent = forms->front();
      created = client->signUp(sent.text, sent.text2, sent.text3, error);
      answer.created = created;
      created ? answer.succeed("") : answer.fail(error.message);
      wipe(*forms);
    }
    if (created && changed) changed();
  });
}

void TrainingHub::requestPasswordReset(const UiAction& form) {
  const HubHost& host = state_->host;
  if (!host.accountClient || !host.post) return;
  if (form.text.find('@') == std::string::npos)
    return setAccountMessage("Enter your e-mail address.", true, false);
  setAccountMessage("Sending…", false, true);
  host.post([client = host.accountClient, to = shared, email = form.text] {
    FormAnswer answer(to, "The request could not be sent.");
    AccountError error;
    if (client->requestPasswordReset(email, error))
      answer.succeed("If that address has an account, a reset link is on its way.");
    else
      answer.fail(error.message);
  });
}

}  // namespace pvw
