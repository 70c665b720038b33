#pragma once
#include <array>
#include <cstdint>
#include <string>

#include "pv/base/json.h"

namespace pvw {

// Colours as 0xRRGGBB, -1 for the model's own: jersey, bib shorts, helmet, bike, shoes, hair; then hair
// style, skin tone (a colour), facial hair, dark lenses.
using LookChoices = std::array<std::int32_t, 10>;
inline constexpr LookChoices ownLook = {-1, -1, -1, -1, -1, -1, 0, -1, 0, 0};
// What an entry becomes when a file or a screen asks for this value.
std::int32_t lookEntry(std::size_t entry, double value);

// The rider's choices and numbers on this PC: settings.json. Every value stays inside its range. Main thread.
struct HubSettings {
  std::string units;             // "imperial", "metric" or empty: not chosen yet
  std::string camera = "third";  // "third", "far" or "first"
  bool diagnostics = true;
  bool powerAverage3s = true;  // power as a mean of three seconds, not as it comes
  LookChoices look = ownLook;
  bool lookDirty = false;   // changed, and not saved yet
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
  std::string planStart;  // the plans that are followed, with their first days
  double trainingAt = 0;  // when a training setting last changed, milliseconds since 1970
};

inline constexpr std::int32_t hudItems = 2047;              // all bits
std::int32_t knownTrainerDifficulty(std::int32_t percent);  // 100 for all but 25, 50 and 75

// A value that breaks its rule reads as the default.
HubSettings readHubSettings(const pv::Json& document);
pv::Json hubSettingsDocument(const HubSettings& settings);

}  // namespace pvw
