#pragma once
#include <algorithm>
#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "pv/base/json.h"

namespace pvw {

// Colours as 0xRRGGBB, -1 for the model's own: jersey, bib shorts, helmet, bike, shoes, hair; then hair
// style, skin tone (a colour), facial hair, dark lenses.
using LookChoices = std::array<std::int32_t, 10>;
inline constexpr LookChoices ownLook = {-1, -1, -1, -1, -1, -1, 0, -1, 0, 0};
// What an entry becomes when a file or a screen asks for this value.
std::int32_t lookEntry(std::size_t entry, double value);

// What a number of the rider's may be.
struct NumberRange {
  double low, high;
  bool holds(double value) const { return value >= low && value <= high; }
  double clamp(double value) const { return std::clamp(value, low, high); }
};
inline constexpr NumberRange riderKgRange = {30, 200}, bicycleKgRange = {4, 25}, riderCmRange = {130, 215},
                             ftpRange = {50, 600}, maxHrRange = {120, 230}, restHrRange = {30, 100};

inline constexpr std::size_t longestPlanStart = 2000;  // bytes

// What this PC and the account both keep. rider_numbers.h has the rules.
enum class ProfileField { ftp, weight, height, units, maxHr, restHr, plans };

// A choice of which the account has not said yet that it took it.
struct UnsentChoice {
  ProfileField field = ProfileField::ftp;
  std::string rider = {};            // the account's id; "" when nobody was signed in
  pv::Json value = {};               // as the account has them
  std::optional<pv::Json> was = {};  // the account's then; null: none, false: it gives way; else unknown
  pv::Json sent = {};  // what went to the account last: it may have that though its answer was lost
};

// What each rider of this PC has for himself, and no account knows: kept for who isn't there.
struct OwnChoices {
  std::string rider;  // the account's id
  LookChoices look = ownLook;
  bool communityGuidelines = false;  // accepted
};

// The rider's choices and numbers on this PC: settings.json. Every value stays inside its range.
struct RiderSettings {
  std::string units;             // "imperial", "metric" or empty: not chosen yet
  std::string camera = "third";  // "third", "far" or "first"
  bool diagnostics = true;
  bool powerAverage3s = true;  // power as a mean of three seconds, not as it comes
  LookChoices look = ownLook;
  std::int32_t hud = 1919;  // one bit for each item of the ride screen
  bool commentary = true;
  std::int32_t trainerDifficulty = 100;  // percent: 25, 50, 75 or 100
  bool communityGuidelines = false;      // accepted
  std::string skyLight = "actual";
  std::string skyClock = "rider";             // "rider" or "route"
  std::string headlightMode = "auto";         // "auto", "on" or "off"
  std::int32_t headlight = 1;                 // 0 low, 1 medium, 2 high
  double maxHr = 0;                           // bpm; 0: estimated from rides
  double restHr = 60;                         // bpm
  double riderKg = 0, riderCm = 0, ftpW = 0;  // 0: unknown
  double bikeKg = 9;
  std::string ownOf;  // whose look and agreement these are; "" before anybody has signed in
  std::vector<OwnChoices> others;
  std::string numbersOf;             // the account that the numbers and units came from; "" when none has
  std::vector<UnsentChoice> unsent;  // at most one for each field and rider
  std::string planStart;             // the plans that are followed, with their first days: plan_starts.h
  double trainingAt =
      0;  // of the account's heart rates and plans that were taken last, milliseconds since 1970
};

inline constexpr std::int32_t hudItems = 2047;              // all bits
std::int32_t knownTrainerDifficulty(std::int32_t percent);  // 100 for all but 25, 50 and 75

// Who has no own look yet begins with the one that is there.
void beginWithOwnChoices(RiderSettings& settings, const std::string& rider);

// A value that breaks its rule reads as the default.
RiderSettings readRiderSettings(const pv::Json& document);
pv::Json riderSettingsDocument(const RiderSettings& settings);

}  // namespace pvw
