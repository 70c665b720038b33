/*
 * Names the groups of a race for display. labelGroups first labels each by its place relative to
 * the peloton. If classification times are given, it replaces that label with the surname of the
 * group's best placed rider. Riders are indices shared by the clusters, the times and the names.
 */
#include <algorithm>
#include <array>

#include "pv/base/text.h"
#include "pv/races/groups.h"

namespace pv::races {

namespace {

std::string placeLabel(int k, int peloton, const RaceGroup& group) {
  const std::string number = std::to_string(group.number);
  if (peloton < 0) return k == 0 ? "Head of race" : "Group " + number;
  if (k == peloton) return "Peloton";
  if (k == 0) return "Break";
  // With the peloton at index 2 only one group lies between it and the break, so it needs no
  // number. At index 3 they are "Chase 1" and "Chase 2".
  if (k < peloton) return peloton <= 2 ? "Chase" : "Chase " + std::to_string(k);
  // The first group behind has no number and the next is "Off the back 2".
  return k == peloton + 1 ? "Off the back" : "Off the back " + std::to_string(k - peloton);
}

// The best rider of the group in the general classification, or -1.
int bestRider(const RaceGroup& group, const std::vector<std::vector<int>>& clusters, const GcTimes& gcTimes) {
  int best = -1;
  double bestTime = 0;
  // group.number counts clusters from one: number 3 with a clusterCount of 2 covers indices 2 and
  // 3.
  for (int k = group.number - 1; k < group.number - 1 + group.clusterCount; ++k) {
    if (k < 0 || k >= static_cast<int>(clusters.size())) continue;
    for (const int rider : clusters[static_cast<std::size_t>(k)]) {
      const auto i = static_cast<std::size_t>(rider);
      if (i >= gcTimes.size() || !gcTimes[i]) continue;
      const double time = *gcTimes[i];
      // The lowest time wins and a tie goes to the lower index, so the label does not depend on
      // the order within a cluster.
      if (best >= 0 && (time > bestTime || (time == bestTime && rider > best))) continue;
      best = rider;
      bestTime = time;
    }
  }
  return best;
}

}  // namespace

std::vector<GroupLabel> labelGroups(const std::vector<RaceGroup>& groups,
                                    const std::vector<std::vector<int>>& clusters,
                                    const std::vector<std::string>& riderNames, const GcTimes* gcTimes) {
  const auto found = std::find_if(groups.begin(), groups.end(),
                                  [](const RaceGroup& group) { return group.kind == "peloton"; });
  const int peloton = found == groups.end() ? -1 : static_cast<int>(found - groups.begin());
  std::vector<GroupLabel> labels;
  for (std::size_t k = 0; k < groups.size(); ++k) {
    const RaceGroup& group = groups[k];
    GroupLabel label = {placeLabel(static_cast<int>(k), peloton, group), group.gapFrontS, group.riderCount};
    const int best = gcTimes ? bestRider(group, clusters, *gcTimes) : -1;
    // Without a rider who has both a time and a name the label by place stays.
    if (best >= 0 && static_cast<std::size_t>(best) < riderNames.size()) {
      const std::string name = surname(riderNames[static_cast<std::size_t>(best)]);
      if (!name.empty()) label.label = group.riderCount == 1 ? name : "Gr " + name;
    }
    labels.push_back(std::move(label));
  }
  return labels;
}

std::string surname(std::string_view fullName) {
  constexpr std::array<std::string_view, 17> particles = {"de",  "der", "den",   "van", "von", "da",
                                                          "di",  "del", "della", "du",  "la",  "le",
                                                          "ter", "ten", "mac",   "st",  "st."};
  std::vector<std::string> words = splitText(fullName, ' ');
  // Repeated spaces would leave empty words, and the last word could be one of them.
  std::erase(words, "");
  if (words.empty()) return "";
  std::string name = words.back();
  // Walks back from the word before the last and stops at the first that is no particle. "Anna de
  // la Cruz" gives "de la Cruz". The first word is never taken, so "De Vries" alone gives "Vries".
  for (std::size_t i = words.size() - 1; i-- > 1;) {
    if (std::find(particles.begin(), particles.end(), toLower(words[i])) == particles.end()) break;
    name = words[i] + " " + name;
  }
  return name;
}

}  // namespace pv::races
