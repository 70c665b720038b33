/*
 * Carries out what the account forms ask for: checks the input, runs the request as a job and
 * answers through the given callback. Input or a state that rules the request out is answered at
 * once, before anything is posted. The job itself works only with the AccountClient and its own
 * copies, while the function that receives its result updates the Rider. Results travel as a
 * refusal text in which "" means success; signIn and signUp share changeSession, which also
 * follows the session afterwards.
 */
#include <string>
#include <utility>

#include "platform/secret.h"
#include "pv/base/text.h"
#include "rider/profile_form.h"
#include "rider/rider.h"
#include "rider/rider_numbers.h"
#include "toolbox/jobs.h"

// What the forms around the account ask for.
namespace pvw {
namespace {

constexpr const char* noAccounts = "This Pelvantir has no account service.";

Outcome refused(std::string reason) {
  return {.state = Outcome::Refused, .text = std::move(reason)};
}

// What a request has found out: "" when it worked, else why it did not.
Outcome outcomeOf(const std::optional<std::string>& refusal, const char* otherwise) {
  // Three cases: an empty text is success, any other text is the reason shown, and no value at all
  // means the job gave no result, so the general sentence is used.
  if (refusal && refusal->empty()) return {.state = Outcome::Done};
  return refused(refusal.value_or(otherwise));
}

std::string refusalOf(bool good, const AccountError& error, const char* otherwise) {
  // A failure without a message has to get the general sentence, because "" would be read as
  // success.
  return good ? "" : error.message.empty() ? otherwise : error.message;
}

}  // namespace

void Rider::changeSession(SessionRequest request, const char* failed, Answered then) {
  if (!hasService_ || !worker_) return then(refused(noAccounts));
  // Counted up before the job is posted and down first thing in its answer, so followSession no
  // longer counts this request as open.
  ++sessionRequests_;
  // The job gets a plain pointer, so account_ must stay alive until the posted requests are done.
  worker_->post([account = account_.get(), request = std::move(request)] { return request(*account); },
                [this, failed, then = std::move(then)](const std::optional<std::string>& refusal) {
                  --sessionRequests_;
                  followSession();  // before the sheet closes: something may wait for it
                  then(outcomeOf(refusal, failed));
                });
}

void Rider::signIn(const std::string& email, const std::string& password, Answered then) {
  constexpr const char* failed = "Sign-in failed.";
  if (email.empty() || password.empty()) return then(refused("Type your e-mail and your password."));
  changeSession(
      [email = pv::trimText(email), secret = password](AccountClient& account) mutable {
        AccountError error;
        const bool good = account.signIn(email, secret, error);
        // The lambda is mutable so that it can wipe its own copy of the password once the request
        // has used it. Only the e-mail is trimmed; the password goes out as typed.
        platform::wipe(secret);
        return refusalOf(good, error, failed);
      },
      failed, std::move(then));
}

void Rider::signUp(const std::string& email, const std::string& password, const std::string& name,
                   Answered then) {
  constexpr const char* failed = "The account could not be created.";
  // Asked before the input is checked, so that nobody has to correct a form that could not be sent
  // anyway.
  if (!hasService_) return then(refused(noAccounts));
  if (email.find('@') == std::string::npos) return then(refused("Enter your e-mail address."));
  if (password.size() < 8) return then(refused("The password needs 8 characters or more."));
  changeSession(
      [email = pv::trimText(email), secret = password, name](AccountClient& account) mutable {
        AccountError error;
        const bool good = account.signUp(email, secret, name, error);
        platform::wipe(secret);
        return refusalOf(good, error, failed);
      },
      failed,
      [this, then = std::move(then)](Outcome outcome) {
        // changeSession has called followSession by now, so user_.id is read after the sign-up and
        // not when the form was sent. Units already chosen are kept; only empty ones are filled in
        // and noted as a choice before giveChoicesTo runs.
        if (outcome.state == Outcome::Done)
          change([&](RiderSettings& settings) {
            if (settings.units.empty()) {  // he has read the system's all the while
              settings.units = systemImperial_ ? "imperial" : "metric";
              noteChoice(settings, ProfileField::units, {}, user_.id);
            }
            giveChoicesTo(settings, user_.id);
          });
        then(std::move(outcome));
      });
}

void Rider::requestPasswordReset(const std::string& email, Answered then) {
  constexpr const char* failed = "The request could not be sent.";
  if (!hasService_ || !worker_) return then(refused(noAccounts));
  if (email.find('@') == std::string::npos) return then(refused("Enter your e-mail address."));
  // Goes past changeSession, as this request signs nobody in: it is not counted and the session is
  // not followed.
  worker_->post(
      [account = account_.get(), email = pv::trimText(email)] {
        AccountError error;
        return refusalOf(account->requestPasswordReset(email, error), error, failed);
      },
      [then = std::move(then)](const std::optional<std::string>& refusal) {
        Outcome outcome = outcomeOf(refusal, failed);
        // Done means only that the request went through, so the text leaves open whether the
        // address has an account.
        if (outcome.state == Outcome::Done)
          outcome.text = "If that address has an account, a reset link is on its way.";
        then(std::move(outcome));
      });
}

void Rider::saveProfile(const ProfileForm& form, Answered then) {
  const ProfileBody sent = readProfileForm(form);
  if (sent.error) return then(refused(sent.error));
  if (!hasService_) return then(refused(noAccounts));
  if (!signedIn() || !worker_) return then(refused("Sign in to keep your profile in your account."));
  pv::Json body = pv::Json::object();  // what he has left as it was, another device may have changed since
  // Only fields that differ are sent: if just the name was changed, the body holds display_name
  // alone. The name is compared with displayName_, the others with what accountHas finds in the
  // settings. With no difference an empty object still goes out.
  for (const auto& [name, value] : sent.body.members())
    if (name == "display_name" ? value.asString() != displayName_
                               : !accountHas(settings_, user_.id, name, value))
      body.set(name, value);
  // The stamp is drawn when the job is created, so the stamps follow the order of the calls and
  // not the order in which the requests run.
  worker_->post(
      [account = account_.get(), body, stamp = nextWriteStamp()] {
        return account->saveProfile(body, stamp);
      },
      [this, then = std::move(then), body, rider = user_.id](const std::optional<ProfileSaveResult>& result) {
        // rider is the id from when the form was sent, so the answer is booked to that account
        // even if user_ has changed since.
        const bool saved = result && result->saved;
        if (saved) change([&](RiderSettings& settings) { forgetChoices(settings, rider, body); });
        // Done after a failed save as well: on a conflict the profile is the version the server
        // has now.
        if (result) takeProfile(result->profile, rider);
        if (saved)
          return then({.state = Outcome::Done,
                       .text = "Saved. The web Player and the iPhone app show it at their next start."});
        const std::string reason = result ? result->error.message : "";
        then(refused(reason.empty() ? "The profile could not be saved." : reason));
      });
}

}  // namespace pvw
