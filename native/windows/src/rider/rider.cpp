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
constexpr double firstRetry = 5, longestRetry = 600;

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

void Rider::update() {
  if (sessionRequests_ == 0) followSession();
  sendUnsent();
}

bool Rider::takeChange() {
  return std::exchange(changed_, false);
}

bool Rider::takeSessionEnd() {
  return std::exchange(ended_, false);
}

// --- the account ---

// Requests on workers renew and end sessions: what the client keeps is what holds.
void Rider::followSession() {
  AccountUser now = account_->currentUser().value_or(AccountUser{});
  if (now.name.empty()) now.name = now.email;
  const bool before = std::exchange(signedIn_, account_->isSignedIn() && !now.id.empty());
  const std::string left = std::exchange(user_, std::move(now)).id;
  const bool other = left != user_.id;
  ended_ |= before && sessionEnded();
  if (!other && (before || !signedIn_)) return;
  changed_ = true;
  profileKnown_ = false;
  sendAt_ = 0;
  if (other && !left.empty() && worker_) worker_->cancelResults();  // what was asked for him
  if (!signedIn_) return;
  change([&](RiderSettings& settings) { beginWithRider(settings, user_.id); });
  readProfile();
}

void Rider::signOut() {
  if (worker_) worker_->post([account = account_.get()] { account->signOut(); });
}

void Rider::readProfile() {
  if (!worker_ || !signedIn()) return;
  worker_->post([account = account_.get()] { return account->getProfile(); },
                [this, rider = user_.id](const std::optional<pv::Json>& profile) {
                  if (profile) takeProfile(*profile, rider);
                  if (hasUnsent() && sendAt_ <= 0) sendAt_ = platform::nowSeconds();
                });
}

// Another rider may be signed in by now.
void Rider::takeProfile(const pv::Json& profile, const std::string& ofRider) {
  if (ofRider != user_.id || ofRider.empty() || profile.type() != pv::Json::Object) return;
  profileKnown_ = true;
  change([&](RiderSettings& settings) { pvw::takeProfile(settings, ofRider, profile); });
}

double Rider::nextWriteStamp() {
  return lastStamp_ = std::max(lastStamp_ + 1, static_cast<double>(platform::nowMs()));
}

bool Rider::hasUnsent() const {
  return signedIn() && !unsentProfile(settings_, user_.id).members().empty();
}

void Rider::sendUnsent() {
  if (sendAt_ <= 0 || platform::nowSeconds() < sendAt_ || sending_ || !worker_) return;
  sendAt_ = 0;
  if (!hasUnsent()) return;
  sending_ = true;
  const pv::Json body = unsentProfile(settings_, user_.id);
  worker_->post([account = account_.get(), body,
                 stamp = nextWriteStamp()] { return account->saveProfile(body, stamp); },
                [this, body, rider = user_.id](const std::optional<ProfileSaveResult>& result) {
                  sending_ = false;
                  const bool taken = result && result->saved;
                  if (taken) change([&](RiderSettings& settings) { profileWasTaken(settings, rider, body); });
                  if (result) takeProfile(result->profile, rider);
                  retryPause_ = taken ? 0 : std::clamp(2 * retryPause_, firstRetry, longestRetry);
                  if (hasUnsent() && sendAt_ <= 0) sendAt_ = platform::nowSeconds() + retryPause_;
                });
}

// --- the numbers ---

double Rider::ftpW() const {
  return ftpKnown() ? settings_.ftpW : usualFtpW;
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
template <typename Change>
void Rider::choose(ProfileField field, Change change) {
  const pv::Json before = profileValue(settings_, field);
  change(settings_);
  noteChoice(settings_, field, before, user_.id);
  settingsChanged(Keep::now);
  sendAt_ = platform::nowSeconds() + sendPause;
}

void Rider::stepFtp(double steps) {
  choose(ProfileField::ftp, [&](RiderSettings& settings) {
    settings.ftpW = ftpRange.clamp(std::round((ftpW() + 5 * steps) / 5) * 5);
  });
}

void Rider::stepWeight(double steps) {
  const double base = settings_.riderKg > 0 ? settings_.riderKg : usualKg;
  choose(ProfileField::weight, [&](RiderSettings& settings) {
    settings.riderKg = riderKgRange.clamp(rounded(base, imperial() ? poundsPerKilogram : 2, steps));
  });
}

void Rider::stepHeight(double steps) {
  choose(ProfileField::height, [&](RiderSettings& settings) {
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
  choose(ProfileField::units,
         [&](RiderSettings& settings) { settings.units = imperial ? "imperial" : "metric"; });
}

// --- the settings ---

double Rider::trainingStamp() {
  return static_cast<double>(platform::nowMs());
}

void Rider::settingsChanged(Keep keep) {
  if (onSettings) onSettings(settings_);
  if (folder_.empty() || keep == Keep::later) return;
  std::string text = riderSettingsDocument(settings_).dump(2);
  if (text == written_) return;
  written_ = std::move(text);
  writeRiderFileAt(pv::joinPath(folder_, "settings.json"), written_);
}

}  // namespace pvw
