#include "rider/rider_settings.h"

#include <algorithm>
#include <initializer_list>
#include <string_view>
#include <utility>

#include "pv/base/number.h"

namespace pvw {
namespace {

constexpr double whiteRgb = 0xFFFFFF;
constexpr std::string_view fieldNames[] = {"ftp",   "weight", "height", "units",
                                           "maxHr", "restHr", "plans"};  // as ProfileField

// Reads one setting after the other; what breaks its rule leaves the default in place.
class Reader {
 public:
  explicit Reader(const pv::Json& document) : document_(document) {}

  void text(const char* key, std::string& value, std::initializer_list<std::string_view> allowed) const {
    const std::string found = pv::jsonStringOr(document_[key], "");
    if (std::find(allowed.begin(), allowed.end(), found) != allowed.end()) value = found;
  }
  void flag(const char* key, bool& value) const { value = document_[key].asBool().value_or(value); }
  void range(const char* key, double& value, const NumberRange& allowed) const {
    const double found = document_[key].asNumber().value_or(value);
    if (allowed.holds(found)) value = found;
  }
  std::int32_t integer(const char* key, std::int32_t fallback) const {
    const std::optional<double> found = document_[key].asNumber();
    return found ? pv::toInt32(*found) : fallback;
  }

 private:
  const pv::Json& document_;
};

std::vector<UnsentChoice> readUnsent(const pv::Json& list) {
  std::vector<UnsentChoice> unsent;
  for (const pv::Json& item : list.items()) {
    const auto field = std::ranges::find(fieldNames, pv::jsonStringOr(item["what"], ""));
    if (field == std::end(fieldNames) || !item["value"]) continue;
    UnsentChoice& one = unsent.emplace_back();
    one.field = static_cast<ProfileField>(field - std::begin(fieldNames));
    one.rider = pv::jsonStringOr(item["rider"], "");
    one.value = item["value"];
    one.sent = item["sent"];
    for (const auto& [name, value] : item.members())
      if (name == "was") one.was = value;  // null says more than nothing
  }
  return unsent;
}

pv::Json unsentDocument(const std::vector<UnsentChoice>& unsent) {
  pv::Json list = pv::Json::array();
  for (const UnsentChoice& one : unsent) {
    pv::Json item = pv::Json::object();
    item.set("what", fieldNames[static_cast<int>(one.field)]).set("rider", one.rider).set("value", one.value);
    if (one.was) item.set("was", *one.was);
    if (one.sent) item.set("sent", one.sent);
    list.push(item);
  }
  return list;
}

LookChoices readLook(const pv::Json& list) {
  LookChoices look;
  for (std::size_t i = 0; i < look.size(); ++i) look[i] = lookEntry(i, list.at(i).asNumber().value_or(-1));
  return look;
}

pv::Json lookDocument(const LookChoices& look) {
  pv::Json list = pv::Json::array();
  for (const std::int32_t entry : look) list.push(entry);
  return list;
}

void setKnown(pv::Json& out, const char* key, double value) {
  if (value > 0) out.set(key, value);
}

}  // namespace

std::int32_t lookEntry(std::size_t entry, double value) {
  constexpr std::size_t hairStyle = 6, facialHair = 8, darkLenses = 9;
  const std::int32_t number = value >= -1 && value <= whiteRgb ? static_cast<std::int32_t>(value) : -1;
  if (entry == hairStyle) return number >= 0 && number <= 6 ? number : 0;
  if (entry == facialHair) return number >= 0 && number <= 4 ? number : 0;
  if (entry == darkLenses) return number == 1 ? 1 : 0;
  return number;
}

void beginWithOwnChoices(RiderSettings& s, const std::string& rider) {
  const std::string before = std::exchange(s.ownOf, rider);
  if (before.empty() || before == rider) return;
  s.others.push_back({before, s.look, std::exchange(s.communityGuidelines, false)});
  const auto own = std::ranges::find(s.others, rider, &OwnChoices::rider);
  if (own == s.others.end()) return;
  s.look = own->look;
  s.communityGuidelines = own->communityGuidelines;
  s.others.erase(own);
}

std::int32_t knownTrainerDifficulty(std::int32_t percent) {
  return percent == 25 || percent == 50 || percent == 75 ? percent : 100;
}

RiderSettings readRiderSettings(const pv::Json& document) {
  RiderSettings s;
  const Reader read(document);
  read.text("units", s.units, {"imperial", "metric"});
  read.text("camera", s.camera, {"third", "far", "first"});
  read.flag("diagnostics", s.diagnostics);
  s.powerAverage3s = document["power"].asString() != "instant";
  s.trainerDifficulty = knownTrainerDifficulty(read.integer("trainerDifficulty", s.trainerDifficulty));
  s.hud = read.integer("hud", s.hud) & hudItems;
  read.flag("commentary", s.commentary);
  read.flag("communityGuidelines", s.communityGuidelines);
  s.planStart = pv::jsonStringOr(document["planStart"], "");
  if (s.planStart.size() > longestPlanStart) s.planStart.clear();
  read.range("riderKg", s.riderKg, riderKgRange);
  read.range("bikeKg", s.bikeKg, bicycleKgRange);
  read.range("riderCm", s.riderCm, riderCmRange);
  read.range("ftpW", s.ftpW, ftpRange);
  s.numbersOf = pv::jsonStringOr(document["numbersOf"], "");
  s.unsent = readUnsent(document["unsent"]);
  read.range("maxHr", s.maxHr, maxHrRange);
  read.range("restHr", s.restHr, restHrRange);
  s.trainingAt = document["trainingAt"].asNumber().value_or(0);
  read.text("skyLight", s.skyLight,
            {"actual", "world", "morning", "midday", "afternoon", "golden", "dusk", "night"});
  read.text("skyClock", s.skyClock, {"rider", "route"});
  read.text("headlightMode", s.headlightMode, {"auto", "on", "off"});
  s.headlight = std::clamp(read.integer("headlight", s.headlight), 0, 2);
  s.look = readLook(document["kit"]);
  s.ownOf = pv::jsonStringOr(document["kitOf"], s.numbersOf);  // earlier versions kept one for all riders
  const pv::Json others = document["others"];
  for (const pv::Json& other : others.items())
    s.others.push_back({pv::jsonStringOr(other["rider"], ""), readLook(other["kit"]),
                        other["communityGuidelines"].asBool().value_or(false)});
  return s;
}

pv::Json riderSettingsDocument(const RiderSettings& s) {
  pv::Json out = pv::Json::object();
  out.set("units", s.units).set("camera", s.camera).set("diagnostics", s.diagnostics);
  out.set("power", s.powerAverage3s ? "average3s" : "instant").set("trainerDifficulty", s.trainerDifficulty);
  out.set("hud", s.hud).set("commentary", s.commentary);
  if (s.communityGuidelines) out.set("communityGuidelines", true);
  setKnown(out, "riderKg", s.riderKg);
  setKnown(out, "riderCm", s.riderCm);
  setKnown(out, "ftpW", s.ftpW);
  out.set("bikeKg", s.bikeKg);
  if (!s.numbersOf.empty()) out.set("numbersOf", s.numbersOf);
  if (!s.unsent.empty()) out.set("unsent", unsentDocument(s.unsent));
  if (!s.planStart.empty()) out.set("planStart", s.planStart);
  out.set("maxHr", s.maxHr).set("restHr", s.restHr);
  setKnown(out, "trainingAt", s.trainingAt);
  out.set("skyLight", s.skyLight).set("skyClock", s.skyClock);
  out.set("headlight", s.headlight).set("headlightMode", s.headlightMode);
  if (!s.ownOf.empty()) out.set("kitOf", s.ownOf);
  pv::Json others = pv::Json::array();
  for (const OwnChoices& other : s.others)
    others.push(pv::Json::object()
                    .set("rider", other.rider)
                    .set("kit", lookDocument(other.look))
                    .set("communityGuidelines", other.communityGuidelines));
  if (!s.others.empty()) out.set("others", others);
  return out.set("kit", lookDocument(s.look));
}

}  // namespace pvw
