#include "track_points.h"

#include <cmath>

#include "pv/base/number.h"
#include "pv/base/text.h"

namespace pv::rideimport {
namespace {

std::string localName(std::string_view name) {
  return toLower(name.substr(name.rfind(':') + 1));
}

std::string attribute(const XmlAttributes& attributes, std::string_view name) {
  for (const auto& [key, value] : attributes)
    if (key == name) return value;
  return "";
}

std::optional<double> finiteNumber(std::string_view text) {
  const std::optional<double> value = parseNumber(text);
  return value && std::isfinite(*value) ? value : std::nullopt;
}

// Takes count digits off the text, and the character behind them when one is asked for.
std::optional<int> takeDigits(std::string_view& text, std::size_t count, std::string_view behind = "") {
  if (text.size() < count + (behind.empty() ? 0 : 1)) return std::nullopt;
  int value = 0;
  for (const char c : text.substr(0, count)) {
    if (c < '0' || c > '9') return std::nullopt;
    value = 10 * value + (c - '0');
  }
  if (!behind.empty() && behind.find(text[count]) == std::string_view::npos) return std::nullopt;
  text.remove_prefix(count + (behind.empty() ? 0 : 1));
  return value;
}

// Days since 1970-01-01, with years that begin in March.
double daysOfDate(int year, int month, int day) {
  year -= month <= 2 ? 1 : 0;
  const int era = year / 400, yearOfEra = year - era * 400;
  const int dayOfYear = (153 * (month + (month > 2 ? -3 : 9)) + 2) / 5 + day - 1;
  return era * 146097.0 + yearOfEra * 365 + yearOfEra / 4 - yearOfEra / 100 + dayOfYear - 719468;
}

// "2024-06-01T10:00:00.5+02:00" in seconds since 1970. Without a zone it is UTC; devices write a blank for
// the T.
std::optional<double> parseIsoTime(std::string_view text) {
  const auto year = takeDigits(text, 4, "-"), month = takeDigits(text, 2, "-"),
             day = takeDigits(text, 2, "T ");
  const auto hour = takeDigits(text, 2, ":"), minute = takeDigits(text, 2, ":"), second = takeDigits(text, 2);
  if (!year || !month || !day || !hour || !minute || !second) return std::nullopt;
  double seconds = daysOfDate(*year, *month, *day) * 86400 + *hour * 3600 + *minute * 60 + *second;
  if (text.starts_with('.')) {
    text.remove_prefix(1);
    for (double unit = 0.1; !text.empty() && text[0] >= '0' && text[0] <= '9';
         unit /= 10, text.remove_prefix(1))
      seconds += unit * (text[0] - '0');
  }
  if (text.starts_with('+') || text.starts_with('-')) {
    const int sign = text[0] == '+' ? 1 : -1;
    text.remove_prefix(1);
    const auto zoneHour = takeDigits(text, 2);
    if (!zoneHour) return std::nullopt;
    if (text.starts_with(':')) text.remove_prefix(1);
    seconds -= sign * (*zoneHour * 3600 + takeDigits(text, 2).value_or(0) * 60);
  }
  return seconds;
}

}  // namespace

void TrackXml::startElement(std::string_view element, const XmlAttributes& attributes) {
  open_.push_back(localName(element));
  text_.clear();
  if (isTcx_ && open_.back() == "activity" && ++activities_ == 1) sport = attribute(attributes, "Sport");
  if (isTcx_ && open_.back() == "course") isCourse = true;
  if (isTcx_ && open_.back() == "trackpoint" && activities_ == 1) current_.emplace();
  if (!isTcx_ && open_.back() == "trkpt") {
    current_.emplace();
    current_->latitude = finiteNumber(attribute(attributes, "lat"));
    current_->longitude = finiteNumber(attribute(attributes, "lon"));
  }
}

void TrackXml::characters(std::string_view text) {
  constexpr std::size_t enough = 256;  // for every value that is looked at
  if (text_.size() < enough) text_ += text;
}

void TrackXml::endElement(std::string_view element) {
  std::string local = localName(element);
  if (!open_.empty()) {
    local = std::move(open_.back());
    open_.pop_back();
  }
  const std::string parent = open_.empty() ? "" : open_.back();
  const std::string value = trimText(text_);
  text_.clear();
  if (current_) {
    if (local == (isTcx_ ? "trackpoint" : "trkpt")) {
      if (current_->timeS) points.push_back(*current_);
      current_.reset();
    } else {
      setValue(local, parent, value);
    }
  } else if (!isTcx_ && parent == "trk") {
    if (local == "name" && !name && !value.empty()) name = value;
    if (local == "type" && !type) type = value;
  }
}

// A value that is no number counts as absent, also when an earlier one was there.
void TrackXml::setValue(const std::string& element, const std::string& parent, const std::string& value) {
  using Member = std::optional<double> TrackPoint::*;
  struct Row {
    const char* element;
    Member member;
  };
  static constexpr Row gpx[] = {{"ele", &TrackPoint::altitudeM},       {"hr", &TrackPoint::heartRate},
                                {"heartrate", &TrackPoint::heartRate}, {"cad", &TrackPoint::cadence},
                                {"cadence", &TrackPoint::cadence},     {"power", &TrackPoint::powerW},
                                {"powerinwatts", &TrackPoint::powerW}, {"watts", &TrackPoint::powerW},
                                {"speed", &TrackPoint::speedMps}};
  static constexpr Row tcx[] = {
      {"latitudedegrees", &TrackPoint::latitude}, {"longitudedegrees", &TrackPoint::longitude},
      {"altitudemeters", &TrackPoint::altitudeM}, {"cadence", &TrackPoint::cadence},
      {"runcadence", &TrackPoint::cadence},       {"watts", &TrackPoint::powerW},
      {"distancemeters", &TrackPoint::distanceM}, {"speed", &TrackPoint::speedMps}};
  if (element == "time") {
    current_->timeS = parseIsoTime(value);
    return;
  }
  if (isTcx_ && element == "value" && parent == "heartratebpm") current_->heartRate = finiteNumber(value);
  for (const Row& row : isTcx_ ? std::span<const Row>(tcx) : std::span<const Row>(gpx))
    if (element == row.element) current_.value().*row.member = finiteNumber(value);
}

}  // namespace pv::rideimport
