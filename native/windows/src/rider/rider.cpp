#include "rider/rider.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "platform/clock.h"
#include "platform/system.h"
#include "pv/base/file.h"
#include "rider/rider_numbers.h"
#include "toolbox/jobs.h"
#include "toolbox/rider_file.h"

namespace pvw {
namespace {

constexpr double usualFtpW = 200, usualKg = 75, usualCm = 178;
constexpr double poundsPerKilogram = 2.20462, cmPerInch = 2.54;
constexpr double sendPause = 1.5;  // seconds after the last step: a burst of steps is sent once

double rounded(double value, double stepsPerUnit, double steps) {
  return (std::round(value * stepsPerUnit) + steps) / stepsPerUnit;
}

}  // namespace

Rider::Rider() : account_(std::make_unique<AccountClient>()) {}
Rider::~Rider() = default;

void Rider::open(Setup setup) {
  folder_ = std::move(setup.folder);
  hasService_ = setup.account != nullptr;
  account_ = setup.account ? std::move(setup.account) : std::make_unique<AccountClient>();
  worker_ = setup.worker;
  thisRun_ = setup.thisRun;
  systemImperial_ = platform::usesUsMeasures();
  if (!folder_.empty())
    settings_ = readRiderSettings(readRiderFileAt(pv::joinPath(folder_, "settings.json")));
  written_ = riderSettingsDocument(settings_).dump(2);
  followSession();
  changed_ = ended_ = false;  // who was signed in before still is
  if (onSettings) onSettings(settings_);
}

void Rider::update(bool mayAskAgain) {
  if (sessionRequests_ == 0) followSession();
  exchangeNumbers(mayAskAgain);
}

bool Rider::takeChange() {
  return std::exchange(changed_, false);
}

bool Rider::takeLeaving() {
  return std::exchange(gone_, false);
}

bool Rider::takeSessionEnd() {
  return std::exchange(ended_, false);
}

// --- the account ---

// Requests on workers renew and end sessions: what the client keeps is what holds.
void Rider::followSession() {
  const bool isIn = account_->isSignedIn();  // first: who is signed out between the two needn't sign in again
  AccountUser now = account_->currentUser().value_or(AccountUser{});
  if (now.name.empty()) now.name = now.email;
  const bool before = std::exchange(signedIn_, isIn && !now.id.empty());
  const std::string left = std::exchange(user_, std::move(now)).id;
  const bool other = left != user_.id;
  ended_ |= before && sessionEnded();
  if (!other && (before || !signedIn_)) return;
  changed_ = true;
  profileKnown_ = false;
  displayName_.clear();
  const bool gone = other && !left.empty();
  gone_ |= gone;
  if (gone && worker_) worker_->cancelResults();  // what was asked for him
  if (!signedIn_) return;
  change([&](RiderSettings& settings) { beginWithRider(settings, user_.id); });
  readProfile();
}

// Behind what is still being sent for him, and the program may end before. Nobody waits for the answer: the next update
// sees that he is gone.
void Rider::signOut() {
  account_->forgetStored();
  if (worker_) worker_->post([account = account_.get()] { account->signOut(); });
}

void Rider::readProfile() {
  numbersDue_.want();
}

// Another rider may be signed in by now.
void Rider::takeProfile(const pv::Json& profile, const std::string& ofRider) {
  if (ofRider != user_.id || ofRider.empty() || profile.type() != pv::Json::Object) return;
  profileKnown_ = true;
  displayName_ = pv::jsonStringOr(profile["display_name"], "");
  // Or the account would take nothing from here while another device's clock is ahead.
  lastStamp_ = std::max(lastStamp_, profile["updated_at"].asNumber().value_or(0));
  change([&](RiderSettings& settings) { pvw::takeProfile(settings, ofRider, profile); });
}

// Earlier versions saved the address of who had no name, for everybody to read.
std::string Rider::profileName() const {
  for (const std::string& name : {displayName_, user_.name})
    if (!name.empty() && name != user_.email) return name;
  return "";
}

double Rider::nextWriteStamp() {
  return lastStamp_ = std::max(lastStamp_ + 1, platform::wallMs());
}

// What the account holds comes first: what was chosen here is put over that.
void Rider::exchangeNumbers(bool mayAskAgain) {
  const double now = platform::nowSeconds();
  if (!worker_ || !signedIn() || !numbersDue_.now(now) || now < chosenAt_ + sendPause) return;
  if (!numbersDue_.wanted() && !mayAskAgain) return;
  numbersDue_.began();
  worker_->postBehind([account = account_.get()] { return account->getProfile(); },
                      [this, rider = user_.id](const std::optional<pv::Json>& profile) {
                        const bool told = profile && profile->type() == pv::Json::Object;
                        if (told) takeProfile(*profile, rider);
                        if (told && rider == user_.id && hasUnsent(settings_, rider)) return sendUnsent();
                        numbersDue_.ended(platform::nowSeconds(), told ? Reply::taken : Reply::silent, told);
                      });
}

void Rider::sendUnsent() {
  const pv::Json body = unsentProfile(settings_, user_.id, platform::wallMs());
  change([&](RiderSettings& settings) {
    for (UnsentChoice& one : settings.unsent)
      if (one.rider == user_.id) one.sent = one.value;
  });
  worker_->postBehind(
      [account = account_.get(), body, stamp = nextWriteStamp(), rider = user_.id] {
        const std::optional<AccountUser> user = account->currentUser();  // others may have come first
        return user && user->id == rider ? account->saveProfile(body, stamp) : ProfileSaveResult{};
      },
      [this, body, rider = user_.id](const std::optional<ProfileSaveResult>& result) {
        const bool taken = result && result->saved;
        if (taken) change([&](RiderSettings& settings) { profileWasTaken(settings, rider, body); });
        if (result) takeProfile(result->profile, rider);
        const Reply reply = taken ? Reply::taken : result ? result->error.reply : Reply::silent;
        numbersDue_.ended(platform::nowSeconds(), reply, taken);
      });
}

// --- the numbers ---

double Rider::ftpW() const {
  return ftpKnown() ? settings_.ftpW : usualFtpW;
}

bool Rider::ftpChosen() const {
  return ftpKnown() && !choosingFtp_ && !mayGiveWay(settings_, ProfileField::ftp, user_.id);
}

double Rider::kg() const {
  return thisRun_.kg.value_or(settings_.riderKg > 0 ? settings_.riderKg : usualKg);
}

double Rider::heightCm() const {
  return settings_.riderCm > 0 ? settings_.riderCm : usualCm;
}

bool Rider::imperial() const {
  return thisRun_.imperial.value_or(settings_.units.empty() ? systemImperial_
                                                            : settings_.units == "imperial");
}

// What the account keeps too: it is told soon, and the choice is noted until it has taken it.
void Rider::choose(std::initializer_list<ProfileField> chosen,
                   const std::function<void(RiderSettings& settings)>& change) {
  const RiderSettings before = settings_;
  change(settings_);
  for (const ProfileField field : chosen) noteChoice(settings_, field, profileValue(before, field), user_.id);
  settingsChanged(Keep::now);
  chosenAt_ = platform::nowSeconds();
  numbersDue_.want();
}

void Rider::changeTraining(const std::function<void(RiderSettings& settings)>& change) {
  choose({ProfileField::maxHr, ProfileField::restHr, ProfileField::plans}, change);
}

void Rider::stepFtp(double steps) {
  choosingFtp_ |= !ftpKnown();
  choose({ProfileField::ftp}, [&](RiderSettings& settings) {
    settings.ftpW = ftpRange.clamp(std::round((ftpW() + 5 * steps) / 5) * 5);
  });
}

void Rider::stepWeight(double steps) {
  const double base = settings_.riderKg > 0 ? settings_.riderKg : usualKg;
  choose({ProfileField::weight}, [&](RiderSettings& settings) {
    settings.riderKg = riderKgRange.clamp(rounded(base, imperial() ? poundsPerKilogram : 2, steps));
  });
}

void Rider::stepHeight(double steps) {
  choose({ProfileField::height}, [&](RiderSettings& settings) {
    settings.riderCm = riderCmRange.clamp(rounded(heightCm(), imperial() ? 1 / cmPerInch : 1, steps));
  });
}

void Rider::stepBicycleWeight(double steps) {
  const double stepsPerKg = imperial() ? 2 * poundsPerKilogram : 10;  // half pounds, 100 grams
  change([&](RiderSettings& settings) {
    settings.bikeKg = bicycleKgRange.clamp(rounded(settings.bikeKg, stepsPerKg, steps));
  });
}

void Rider::chooseUnits(bool imperial) {
  thisRun_.imperial.reset();
  choose({ProfileField::units},
         [&](RiderSettings& settings) { settings.units = imperial ? "imperial" : "metric"; });
}

// --- the settings ---

void Rider::settingsChanged(Keep keep) {
  if (onSettings) onSettings(settings_);
  if (folder_.empty() || keep == Keep::later) return;
  std::string text = riderSettingsDocument(settings_).dump(2);
  if (text == written_) return;
  written_ = std::move(text);
  keepRiderFileAt(pv::joinPath(folder_, "settings.json"), written_);
}

}  // namespace pvw
