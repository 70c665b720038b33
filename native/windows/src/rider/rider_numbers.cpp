#include "rider/rider_numbers.h"

#include <algorithm>
#include <cmath>

namespace pvw {
namespace {

constexpr ProfileField fields[] = {ProfileField::ftp, ProfileField::weight, ProfileField::height,
                                   ProfileField::units};

pv::Json knownNumber(double value) {
  return value > 0 ? pv::Json(value) : pv::Json();
}

bool same(const pv::Json& a, const pv::Json& b) {
  const auto x = a.asNumber(), y = b.asNumber();
  return x && y ? std::abs(*x - *y) < 1e-6 : a.type() == b.type() && a.asString() == b.asString();
}

UnsentChoice* find(RiderSettings& settings, ProfileField field, const std::string& rider) {
  const auto found = std::ranges::find_if(
      settings.unsent, [&](const UnsentChoice& one) { return one.field == field && one.rider == rider; });
  return found == settings.unsent.end() ? nullptr : &*found;
}

void drop(RiderSettings& settings, ProfileField field, const std::string& rider) {
  std::erase_if(settings.unsent,
                [&](const UnsentChoice& one) { return one.field == field && one.rider == rider; });
}

// A value that breaks its rule counts as none.
void setField(RiderSettings& settings, ProfileField field, const pv::Json& value) {
  const double number = value.asNumber().value_or(0);
  const std::string text = pv::jsonStringOr(value, "");
  if (field == ProfileField::ftp) settings.ftpW = ftpRange.holds(number) ? number : 0;
  if (field == ProfileField::weight) settings.riderKg = riderKgRange.holds(number) ? number : 0;
  if (field == ProfileField::height) settings.riderCm = riderCmRange.holds(number * 100) ? number * 100 : 0;
  if (field == ProfileField::units) settings.units = text == "metric" || text == "imperial" ? text : "";
}

// As this PC would send it, or it could not be compared with what this PC has.
pv::Json accountsValue(const pv::Json& profile, ProfileField field) {
  RiderSettings held;
  setField(held, field, profile[profileName(field)]);
  return profileValue(held, field);
}

}  // namespace

const char* profileName(ProfileField field) {
  constexpr const char* names[] = {"ftp_w", "weight_kg", "height_m", "units"};
  return names[static_cast<int>(field)];
}

pv::Json profileValue(const RiderSettings& settings, ProfileField field) {
  if (field == ProfileField::ftp) return knownNumber(std::round(settings.ftpW));
  if (field == ProfileField::weight) return knownNumber(std::round(settings.riderKg * 10) / 10);
  if (field == ProfileField::height) return knownNumber(settings.riderCm / 100);
  return settings.units.empty() ? pv::Json() : pv::Json(settings.units);
}

void noteChoice(RiderSettings& settings, ProfileField field, const pv::Json& before,
                const std::string& rider) {
  const pv::Json value = profileValue(settings, field);
  if (UnsentChoice* known = find(settings, field, rider)) {
    known->value = value;  // the account still has what it had before the first change
    return;
  }
  const bool accountsOwn = !rider.empty() && settings.numbersOf == rider;
  settings.unsent.push_back({field, rider, value, accountsOwn ? std::optional(before) : std::nullopt});
}

void beginWithRider(RiderSettings& settings, const std::string& rider) {
  if (settings.numbersOf.empty() || settings.numbersOf == rider) return;
  for (const ProfileField field : fields)
    if (!find(settings, field, "")) setField(settings, field, {});
  const RiderSettings usual;
  settings.maxHr = usual.maxHr;
  settings.restHr = usual.restHr;
  settings.planStart.clear();
  settings.trainingAt = 0;
  settings.numbersOf.clear();
}

void takeProfile(RiderSettings& settings, const std::string& rider, const pv::Json& profile) {
  if (profile.type() != pv::Json::Object) return;
  beginWithRider(settings, rider);
  for (const ProfileField field : fields) {
    const pv::Json account = accountsValue(profile, field);
    const UnsentChoice* own = find(settings, field, rider);
    const UnsentChoice* nobodys = find(settings, field, "");
    if (own && (!account || !own->was || same(account, *own->was))) {
      setField(settings, field, own->value);
    } else if (account) {
      drop(settings, field, rider);
      setField(settings, field, profile[profileName(field)]);
    } else if (nobodys) {
      const pv::Json value = nobodys->value;
      settings.unsent.push_back({field, rider, value, pv::Json()});
    }
    drop(settings, field, "");
  }
  settings.numbersOf = rider;
}

pv::Json unsentProfile(const RiderSettings& settings, const std::string& rider) {
  pv::Json body = pv::Json::object();
  for (const UnsentChoice& one : settings.unsent)
    if (one.rider == rider) body.set(profileName(one.field), one.value);
  return body;
}

void forgetChoices(RiderSettings& settings, const std::string& rider, const pv::Json& sent) {
  for (const ProfileField field : fields)
    if (sent[profileName(field)]) drop(settings, field, rider);
}

void profileWasTaken(RiderSettings& settings, const std::string& rider, const pv::Json& sent) {
  for (const ProfileField field : fields) {
    const pv::Json value = sent[profileName(field)];
    UnsentChoice* own = find(settings, field, rider);
    if (!value || !own) continue;
    if (same(own->value, value))
      drop(settings, field, rider);
    else
      own->was = value;  // chosen anew meanwhile
  }
}

}  // namespace pvw
