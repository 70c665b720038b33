/*
 * Supplies the facts and words about one rider, a break or a climb that event lines add to those
 * of the race. A rider's come from his details in the setup, the tour's jerseys and an earlier
 * effort stored under his name. effortOf gives the current race in that same form. Details that
 * aren't known are left out or empty.
 */
#include <cmath>

#include "pv/commentary/engine.h"
#include "pv/commentary/words.h"

// What may be said of a rider, a break or a climb.
namespace pv::commentary {
namespace {

// An unknown key gives an empty string, so a new archetype or category needs an entry in its table
// before it can be spoken.
std::string look(const std::map<std::string, std::string>& table, const std::string& key) {
  const auto found = table.find(key);
  return found == table.end() ? "" : found->second;
}

std::string styleWord(const std::string& archetype) {
  static const std::map<std::string, std::string> words = {{"diesel", "diesel"},
                                                           {"puncheur", "puncheur"},
                                                           {"sprinter", "sprinter"},
                                                           {"attacker", "attacker"},
                                                           {"wheelsucker", "wheel-sitter"},
                                                           {"domestique", "domestique"},
                                                           {"cobbler", "cobble specialist"},
                                                           {"climber", "climber"},
                                                           {"erratic", "wildcard"}};
  return look(words, archetype);
}

std::string categoryWord(const std::string& category) {
  static const std::map<std::string, std::string> words = {{"HC", "hors-catégorie"},
                                                           {"Cat 1", "first-category"},
                                                           {"Cat 2", "second-category"},
                                                           {"Cat 3", "third-category"},
                                                           {"Cat 4", "fourth-category"}};
  return look(words, category);
}

}  // namespace

// The index must be a valid one in counters_. breakM is rounded to whole metres, so watchBridges,
// which asks for 0, treats less than half a metre in the break as none.
Effort Engine::effortOf(int rider) const {
  const Counters& counters = counters_[static_cast<std::size_t>(rider)];
  return {.name = nameOf(rider),
          .hardS = double(counters.hardS),
          .attacks = counters.attacks,
          .breakM = std::floor(counters.breakM + 0.5)};
}

const Effort* Engine::lastEffort(int rider) const {
  // Found by name, not by index. The pointer leads into the map and is null when nothing is
  // stored.
  const auto found = previousEfforts_.find(nameOf(rider));
  return found == previousEfforts_.end() ? nullptr : &found->second;
}

Facts Engine::riderFacts(int rider) const {
  const RiderInfo* info = infoOf(rider);
  Facts facts;
  // Set even without details, so a condition can always compare it; the facts about age are
  // missing then.
  facts["archetype"] = info ? info->archetype : "";
  if (info) {
    facts["age"] = double(info->age);
    // At 24 he is young and at 36 a veteran; from 25 to 35 he is neither.
    facts["young"] = info->age < 25;
    facts["veteran"] = info->age > 35;
  }
  if (setup_.tour) {
    for (const std::string& jersey : races::jerseyKinds()) {
      const auto holder = setup_.tour->leaders.find(jersey);
      // There is room for one jersey: if he leads several, the last in the order of jerseyKinds
      // stays.
      if (holder != setup_.tour->leaders.end() && holder->second == rider) facts["jersey"] = jersey;
    }
  }
  const Effort* last = lastEffort(rider);
  facts["riderLastBig"] = last && last->isBig();
  return facts;
}

Words Engine::riderWords(int rider) const {
  // The user's name may be empty here; the "You" from the rider list is not used for him.
  const std::string name = rider == me_ ? setup_.myName.value_or("") : nameOf(rider);
  Words words = {{"rider", name}, {"surname", races::surname(name)}};
  if (const RiderInfo* info = infoOf(rider)) {
    words["country"] = info->countryName;
    words["style"] = styleWord(info->archetype);
    if (info->age != 0) words["age"] = std::to_string(info->age);
  }
  if (const Effort* last = lastEffort(rider)) words["riderLast"] = effortText(*last, setup_.imperial);
  return words;
}

Words Engine::breakWords(const Riders& riders) const {
  std::vector<std::string> names;
  for (const int rider : riders) {
    // The user is left out of the names but counted in the size: with him and two others, the size
    // is three and two names are given.
    if (rider != me_) names.push_back(races::surname(nameOf(rider)));
  }
  Words words = {{"size", numberWord(static_cast<int>(riders.size()))}};
  // Names are listed for three riders at most; a bigger break is told by its size alone.
  if (riders.size() < 4 && !names.empty()) words["riders"] = joinNames(names);
  // A lone rider also gets his own words, so a text can speak of him as in any line about one
  // rider.
  if (riders.size() == 1) merge(words, riderWords(riders[0]));
  return words;
}

Facts Engine::climbFacts(int climb) const {
  const Climb& record = climbs_[static_cast<std::size_t>(climb)];
  // Steep begins at 7 per cent and long at 5 km, both included. A climb without a category
  // compares unequal to "HC".
  return {{"steep", setup_.route.gradeOf(record) >= 7},
          {"long", record.endM - record.startM >= 5000},
          {"hc", record.category == "HC"}};
}

Words Engine::climbWords(int climb) const {
  const Climb& record = climbs_[static_cast<std::size_t>(climb)];
  // addRoadWords looks these up by key to build the words for the next climb, so a renamed key
  // must change there too.
  Words words = {{"length", distanceText(record.endM - record.startM, setup_.imperial)},
                 {"grade", percentText(setup_.route.gradeOf(record))}};
  if (record.name) words["climb"] = *record.name;
  if (record.category) words["category"] = categoryWord(*record.category);
  return words;
}

}  // namespace pv::commentary
