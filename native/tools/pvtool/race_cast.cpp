/*
 * Prints a line for each rider and checks the cast in two passes: first each rider alone, for
 * double ids and names, a wrong category or an unknown archetype, then each category from A to D
 * for its size and its sprint roles. Complaints go to stderr and the listing to stdout. A
 * complaint doesn't stop the check, so one run shows them all.
 */
#include "race_cast.h"

#include <algorithm>
#include <cstdio>
#include <set>
#include <string>

namespace {

constexpr const char* archetypes[] = {"diesel",     "puncheur", "sprinter", "attacker", "wheelsucker",
                                      "domestique", "cobbler",  "climber",  "erratic"};

class Complaints {
 public:
  void add(const std::string& who, const std::string& text) {
    std::fprintf(stderr, "%s: %s\n", who.c_str(), text.c_str());
    ++count_;
  }
  bool none() const { return count_ == 0; }

 private:
  int count_ = 0;
};

}  // namespace

bool checkCast(const std::vector<pv::races::Persona>& cast) {
  constexpr int fewest = 16;  // a tour wants 15 riders, and one to spare
  Complaints complaints;
  std::set<std::string> ids, names;
  for (const auto& persona : cast) {
    std::printf("%-16s %-24s %s %s %4.0f W %3.0f kg %4.2f W/kg %3.0f cm %2.0f  %s\n", persona.id.c_str(),
                persona.name.c_str(), persona.category.c_str(), persona.country.c_str(), persona.ftp,
                persona.kg, persona.ftp / persona.kg, persona.heightCm, persona.age, persona.style.c_str());
    // insert() tells whether the value was new, so the complaint comes at the second rider with
    // it, not the first.
    if (!ids.insert(persona.id).second) complaints.add(persona.id, "this id comes twice");
    if (!names.insert(persona.name).second) complaints.add(persona.id, "this name comes twice");
    // The category is worked out again from FTP and weight, so changing either in the file may
    // call for another category.
    if (pv::races::categoryForWkg(persona.ftp, persona.kg) != persona.category) {
      complaints.add(persona.id, "the category is not that of its W/kg");
    }
    if (std::find(std::begin(archetypes), std::end(archetypes), persona.archetype) == std::end(archetypes)) {
      complaints.add(persona.id, "unknown archetype " + persona.archetype);
    }
  }
  for (const std::string category : {"A", "B", "C", "D"}) {
    int riders = 0, wanted = 0, helpers = 0;
    for (const auto& persona : cast) {
      if (persona.category != category) continue;
      ++riders;
      wanted += persona.leadWanted >= 1;
      // Nobody counts on both sides. A leadWanted of 0.4 with a leadout of 0.5 is a helper; a
      // leadWanted of 1 with the same leadout is only one to be led out.
      helpers += persona.leadWanted < 1 && persona.leadout > 0;
    }
    std::printf("%s: %d riders\n", category.c_str(), riders);
    // The text holds the number itself and has to change along with the constant.
    if (riders < fewest) complaints.add(category, "fewer than 16 riders");
    if (wanted == 0) complaints.add(category, "nobody to lead out");
    if (helpers == 0) complaints.add(category, "nobody who leads out");
  }
  return complaints.none();
}
