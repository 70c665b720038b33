/*
 * Holds the names, labels and fixed values that the light and headlight settings may take, and
 * turns text or numbers into them.
 */
#include "pv/sky/settings.h"

#include <algorithm>
#include <array>

namespace pv::sky {

const std::vector<std::string>& lightPresets() {
  static const std::vector<std::string> names = {"morning", "midday", "afternoon", "golden", "dusk", "night"};
  return names;
}

// The two names besides the presets are accepted here but are not in lightPresets, so a list built
// from that lacks them.
bool isLightName(std::string_view name) {
  return name == "actual" || name == "world" || std::ranges::count(lightPresets(), name) > 0;
}

std::string lightLabel(std::string_view name) {
  static constexpr std::array<std::pair<std::string_view, std::string_view>, 8> labels = {
      {{"actual", "Actual time"},
       {"world", "The world's own light"},
       {"morning", "Morning"},
       {"midday", "Midday"},
       {"afternoon", "Afternoon"},
       {"golden", "Golden hour"},
       {"dusk", "Dusk"},
       {"night", "Night"}}};
  for (const auto& [known, label] : labels) {
    if (name == known) return std::string(label);
  }
  // An unknown name serves as its own label.
  return std::string(name);
}

// Matches exact lower-case words; anything else gives no value, which leaves the choice of a
// default to the caller.
std::optional<HeadlightMode> parseHeadlightMode(std::string_view text) {
  if (text == "auto") return HeadlightMode::automatic;
  if (text == "on") return HeadlightMode::on;
  if (text == "off") return HeadlightMode::off;
  return std::nullopt;
}

// An index out of range takes the nearest tier: -1 gives low, 7 gives high. The reference stays
// valid, as the table is static.
const HeadlightTier& headlightTier(int index) {
  static constexpr std::array<HeadlightTier, 3> tiers = {{{"low", 2.6, 32, 15, 30, 55, 0.16},
                                                          {"medium", 5.2, 62, 11, 25, 60, 0.14},
                                                          {"high", 9, 110, 7, 21, 65, 0.12}}};
  return tiers[static_cast<std::size_t>(std::clamp(index, 0, 2))];
}

}  // namespace pv::sky
