/*
 * Moves the rider's profile between the form, this PC's settings and the account. The form is
 * filled by fillProfileForm, checked by readForm and sent at once by saveProfile. The step buttons
 * change the settings first, then the loaded profile, and leave the sending for later through
 * sendSoon. Jobs that talk to the server work on copies and on the shared state, which they touch
 * under its mutex, and they drop an answer when another user has signed in meanwhile.
 */
#include <algorithm>
#include <cmath>

#include "backend/account.h"
#include "pv/base/format.h"
#include "pv/base/number.h"
#include "pv/base/text.h"
#include "training/form_answer.h"
#include "training/hub_shared.h"
#include "training/hub_state.h"
#include "training/training_hub.h"
#include "ui/ui.h"

namespace pvw {
namespace {

constexpr double kilogramsPerPound = 0.45359237, poundsPerKilogram = 2.20462;
constexpr double sendPause = 1.5;  // seconds after the last step: a burst of steps is sent once

struct Range {
  double low, high;
  bool holds(double value) const { return value >= low && value <= high; }
  double clamp(double value) const { return std::clamp(value, low, high); }
};
// What is typed outside these limits is refused, while steps stop at them.
constexpr Range riderKg = {30, 200}, bicycleKg = {4, 25}, ftpWatts = {50, 600}, heightCm = {130, 215};

std::string shortNumber(double value) {  // "70", "154.3"
  std::string text = pv::formatNumber("%.1f", value);
  if (text.ends_with(".0")) text.resize(text.size() - 2);
  return text;
}

// A number that a rider typed; none when there is anything behind it.
std::optional<double> typedNumber(const std::string& text) {
  // Blank text has no first character to find, so the position is held to the text's size. The
  // substring is then empty, where an unlimited position would throw.
  return pv::parseNumber(std::string_view(text).substr(std::min(text.find_first_not_of(" \t"), text.size())));
}

std::string trimBlanks(const std::string& text) {
  const std::size_t first = text.find_first_not_of(' ');
  return first == std::string::npos ? "" : text.substr(first, text.find_last_not_of(' ') - first + 1);
}

// What the form sends, or why it can't.
struct ProfileBody {
  pv::Json body = pv::Json::object();
  const char* error = nullptr;
};
// An empty field is left out of the body instead of being sent as empty. The first value that
// breaks its rule ends the reading, and the body is then not used.
ProfileBody readForm(const UiAction& form) {
  constexpr std::size_t longestName = 60;
  const bool imperial = form.index == 1;
  ProfileBody result;
  const std::string name = trimBlanks(form.text);
  if (name.size() > longestName) return {{}, "The name is longer than 60 characters."};
  if (!name.empty()) result.body.set("display_name", name);
  if (!form.text2.empty()) {
    // Text that is no number becomes 0, which lies below the range, so one message covers both
    // mistakes. For example, 150 pounds are 68.04 kg and are sent as 68.0.
    const double weight = typedNumber(form.text2).value_or(0) * (imperial ? kilogramsPerPound : 1);
    if (!riderKg.holds(weight))
      return {{}, imperial ? "Weight: a number of pounds between 66 and 440."
                           : "Weight: a number of kilograms between 30 and 200."};
    result.body.set("weight_kg", std::round(weight * 10) / 10);
  }
  if (!form.text3.empty()) {
    const double ftp = typedNumber(form.text3).value_or(0);
    if (!ftpWatts.holds(ftp)) return {{}, "FTP: a number of watts between 50 and 600."};
    result.body.set("ftp_w", std::round(ftp));
  }
  result.body.set("units", imperial ? "imperial" : "metric");
  return result;
}

// The server's version, with its units for the next frame. The mutex is held.
void takeServersProfile(HubShared& shared, const pv::Json& profile) {
  // A reply without a profile leaves the known one in place.
  if (profile.type() != pv::Json::Object) return;
  shared.profile = profile;
  shared.profilePresent = shared.profileUnitsPending = true;
  // Units that are missing or unknown count as imperial, as they do when the form is filled.
  shared.profileImperial = pv::jsonStringOr(profile["units"], "") != "metric";
}

}  // namespace

// --- the form ---

void TrainingHub::fillProfileForm(const pv::Json& profile) {
  // The account's FTP goes before the one on this PC. With neither, 200 is used for calculation
  // but does not count as known, so the form shows an empty field instead of a number the rider
  // never gave.
  const double ftp = profile["ftp_w"].asNumber().value_or(0);
  account.ftpKnown = ftp > 0 || settings.ftpW > 0;
  account.ftpUsed = ftp > 0 ? ftp : settings.ftpW > 0 ? settings.ftpW : 200;
  account.form.imperial = pv::jsonStringOr(profile["units"], "") != "metric";
  {
    // Jobs change the display name, so it is read under the mutex, which is held no longer than
    // that.
    const std::lock_guard lock(shared->mutex);
    account.form.name = pv::jsonStringOr(profile["display_name"], shared->displayName);
  }
  const double weight = profile["weight_kg"].asNumber().value_or(0);
  // The account keeps metres and the steps work in centimetres: 1.78 becomes 178. A height or
  // weight outside its range is kept as 0, which means unknown.
  const double height = profile["height_m"].asNumber().value_or(0) * 100;
  account.accountWeightKg = riderKg.holds(weight) ? weight : 0;
  account.accountHeightCm = heightCm.holds(height) ? height : 0;
  account.form.weight =
      weight > 0 ? shortNumber(account.form.imperial ? weight / kilogramsPerPound : weight) : "";
  account.form.ftp = account.ftpKnown ? pv::formatNumber("%.0f", std::round(account.ftpUsed)) : "";
}

void TrainingHub::saveProfile(const UiAction& action) {
  const ProfileBody form = readForm(action);
  if (form.error) return refuse(form.error);
  if (!canPost() || !account.signedIn) return refuse("Sign in to keep your profile in your account.");
  // The job captures copies and not the hub itself. The stamp and the user are taken now, so they
  // belong to the moment of saving and not to the moment the job runs.
  state_->host.post([client = state_->host.accountClient, to = shared, body = form.body,
                     stamp = nextWriteStamp(), user = signedInUser(), request = action.request] {
    FormAnswer answer(to, request, "The profile could not be saved.");
    const ProfileSaveResult result = client->saveProfile(body, stamp);
    result.saved ? answer.succeed("Saved. The web Player and the iPhone app show it at their next start.")
                 : answer.fail(result.error.message);
    const std::lock_guard lock(to->mutex);
    // A conflict also brings the server's version, which is taken over. Any other failure changes
    // nothing, and neither does an answer for a user who is no longer signed in.
    if ((!result.saved && !result.conflict) || to->userId != user) return;
    takeServersProfile(*to, result.profile);
    if (const std::optional<std::string> name = body["display_name"].asString()) to->displayName = *name;
  });
}

void TrainingHub::sendUnits() {
  if (!canPost() || !account.signedIn) return;
  const pv::Json body = pv::Json::object().set("units", settings.units);
  state_->host.post([client = state_->host.accountClient, to = shared, body, stamp = nextWriteStamp(),
                     user = signedInUser()] {
    const ProfileSaveResult result = client->saveProfile(body, stamp);
    const std::lock_guard lock(to->mutex);
    if (to->userId != user || result.profile.type() != pv::Json::Object) return;
    // Only a conflict can bring units other than those just sent, so only here are they marked for
    // the next frame to take over.
    if (result.conflict) return takeServersProfile(*to, result.profile);
    to->profile = result.profile;
    to->profilePresent = true;
  });
}

// --- steps ---

// A change made here, for as long as the server has not answered. A job may read the old document: it stays.
void TrainingHub::changeProfile(const char* member, double value) {
  const std::lock_guard lock(shared->mutex);
  if (shared->profile.type() != pv::Json::Object) return;
  pv::Json changed = pv::Json::object();
  for (const auto& [name, old] : shared->profile.members()) changed.set(name, old);
  shared->profile = changed.set(member, value);
}

void TrainingHub::sendSoon(bool& pending) {
  if (!account.signedIn) return;
  pending = true;
  account.sendPendingAt = state_->host.seconds() + sendPause;
}

void TrainingHub::adjustFtp(double step) {
  if (sampleMode) return;
  // Lands on multiples of five watts even from a number between them: 212 and one step up make
  // 217, which is rounded to 215.
  const double ftp = ftpWatts.clamp(std::round((metricsFtp() + 5 * step) / 5) * 5);
  settings.ftpW = account.ftpUsed = ftp;
  account.ftpKnown = true;
  saveSettings();
  if (account.profileLoaded) {
    changeProfile("ftp_w", ftp);
    account.form.ftp = pv::formatNumber("%.0f", ftp);
  }
  sendSoon(account.pendingFtp);
  // The rows come last because they are worked out from the FTP.
  refreshWorkoutRows();
}

void TrainingHub::adjustHeight(double step, bool imperial) {
  constexpr double usualCm = 178, cmPerInch = 2.54;
  if (sampleMode) return;
  const double base = account.accountHeightCm > 0 ? account.accountHeightCm
                      : settings.riderCm > 0      ? settings.riderCm
                                                  : usualCm;
  const double unit = imperial ? cmPerInch : 1;
  // Rounds to a whole centimetre or inch before stepping, so that each press moves the shown
  // number by one. In inches, 178 cm is 70.08, rounded to 70, and one step up gives 71 inches or
  // 180.34 cm.
  settings.riderCm = heightCm.clamp((std::round(base / unit) + step) * unit);
  saveSettings();
  if (account.profileLoaded) {
    changeProfile("height_m", settings.riderCm / 100);
    account.accountHeightCm = settings.riderCm;
  }
  sendSoon(account.pendingHeight);
}

void TrainingHub::adjustWeight(Weight whose, double step, bool imperial) {
  if (sampleMode) return;
  if (whose == Weight::Bike) {
    const double stepsPerKg = imperial ? 2 * poundsPerKilogram : 10;  // half pounds, 100 grams
    // The bicycle's weight stays on this PC: it is saved here and never marked for sending. In
    // half pounds, 9 kg is 39.7, rounded to 40, and one step up gives 41, about 9.3 kg.
    settings.bikeKg = bicycleKg.clamp((std::round(settings.bikeKg * stepsPerKg) + step) / stepsPerKg);
    return saveSettings();
  }
  // The rider's weight moves by whole pounds or half kilograms: 70 kg is 140 halves, and one step
  // up gives 70.5 kg.
  const double stepsPerKg = imperial ? poundsPerKilogram : 2;
  settings.riderKg = riderKg.clamp((std::round(riderWeightKg() * stepsPerKg) + step) / stepsPerKg);
  saveSettings();
  if (account.profileLoaded) {
    const double weight = account.accountWeightKg = settings.riderKg;
    changeProfile("weight_kg", weight);
    account.form.weight = shortNumber(account.form.imperial ? weight / kilogramsPerPound : weight);
  }
  sendSoon(account.pendingWeight);
}

}  // namespace pvw
