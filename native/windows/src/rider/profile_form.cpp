#include "rider/profile_form.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "pv/base/format.h"
#include "pv/base/number.h"
#include "pv/base/text.h"
#include "rider/rider_settings.h"
#include "rider/rider_view.h"

namespace pvw {
namespace {

constexpr double kilogramsPerPound = 0.45359237;

std::string shortNumber(double value) {  // "70", "154.3"
  std::string text = pv::formatNumber("%.1f", value);
  if (text.ends_with(".0")) text.resize(text.size() - 2);
  return text;
}

// A number that a rider typed, also with the comma of his language; none when there is anything behind it.
std::optional<double> typedNumber(const std::string& typed) {
  const std::string text = pv::replaceAll(typed, ",", ".");
  return pv::parseNumber(std::string_view(text).substr(std::min(text.find_first_not_of(" \t"), text.size())));
}

// An account keeps tenths of a kilogram: who typed 160 pounds must not read 160.1.
std::string poundsText(double kilograms) {
  const double pounds = kilograms / kilogramsPerPound, whole = std::round(pounds);
  const bool same = std::round(whole * kilogramsPerPound * 10) == std::round(kilograms * 10);
  return shortNumber(same ? whole : pounds);
}

std::string trimBlanks(const std::string& text) {
  const std::size_t first = text.find_first_not_of(' ');
  return first == std::string::npos ? "" : text.substr(first, text.find_last_not_of(' ') - first + 1);
}

}  // namespace

ProfileForm profileForm(const RiderView& rider, const RiderSettings& settings, bool imperial) {
  ProfileForm form{.name = rider.profileName, .weight = {}, .ftp = {}, .imperial = imperial};
  if (const double kg = settings.riderKg; kg > 0)
    form.weight = form.imperial ? poundsText(kg) : shortNumber(kg);
  if (rider.ftpKnown) form.ftp = pv::formatNumber("%.0f", std::round(rider.ftpW));
  return form;
}

ProfileBody readProfileForm(const ProfileForm& form) {
  constexpr std::size_t longestName = 60;
  ProfileBody result;
  const std::string name = trimBlanks(form.name);
  if (pv::truncateCodePoints(name, longestName) != name)
    return {{}, "The name is longer than 60 characters."};
  if (!name.empty()) result.body.set("display_name", name);
  if (!form.weight.empty()) {
    const double weight = typedNumber(form.weight).value_or(0) * (form.imperial ? kilogramsPerPound : 1);
    if (!riderKgRange.holds(weight))
      return {{},
              form.imperial ? "Weight: a number of pounds between 66 and 440."
                            : "Weight: a number of kilograms between 30 and 200."};
    result.body.set("weight_kg", std::round(weight * 10) / 10);
  }
  if (!form.ftp.empty()) {
    const double ftp = typedNumber(form.ftp).value_or(0);
    if (!ftpRange.holds(ftp)) return {{}, "FTP: a number of watts between 50 and 600."};
    result.body.set("ftp_w", std::round(ftp));
  }
  result.body.set("units", form.imperial ? "imperial" : "metric");
  return result;
}

void switchUnits(ProfileForm& form, bool imperial) {
  if (form.imperial == imperial) return;
  form.imperial = imperial;
  const double typed = typedNumber(form.weight).value_or(0);
  if (typed > 0) form.weight = shortNumber(imperial ? typed / kilogramsPerPound : typed * kilogramsPerPound);
}

}  // namespace pvw
