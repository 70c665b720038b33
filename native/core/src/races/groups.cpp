/*
 * Splits the riders on the road into groups by distance and gives each group a kind, its jerseys
 * and a time gap to the head of the race. GapTracker holds the history this rests on: record notes
 * when the head first reached a distance, and gapAt reads that back. groupRiders ties it together:
 * it clusters the positions, asks the tracker for the gaps, picks peloton and grupetto, and merges
 * groups when there are too many. For gaps that fit the positions, record has to see them before
 * groupRiders runs.
 */
#include "pv/races/groups.h"

#include <algorithm>

namespace pv::races {

namespace {

template <typename T>
std::optional<T> entry(const std::vector<std::optional<T>>* list, int rider) {
  // A negative rider becomes a huge index here, so it fails the size check just like one past the
  // end.
  const auto i = static_cast<std::size_t>(rider);
  return list && i < list->size() ? (*list)[i] : std::nullopt;
}

int pelotonOf(const std::vector<std::vector<int>>& clusters) {
  int peloton = -1;
  // Starting at 1 keeps a lone rider from being the peloton; if nobody rides together the result
  // stays -1.
  std::size_t most = 1;
  for (std::size_t k = 0; k < clusters.size(); ++k) {
    // Equal sizes keep the earlier cluster, which is the one further ahead: sizes 2, 5, 5 give
    // index 1.
    if (clusters[k].size() <= most) continue;
    most = clusters[k].size();
    peloton = static_cast<int>(k);
  }
  return peloton;
}

// The order of the tests matters: a peloton at the very front is still called "peloton". Without
// one both indices are -1, so the first cluster is the "head" and those behind it are plain
// groups.
const char* kindOf(int k, int peloton, int grupetto) {
  if (k == peloton) return "peloton";
  if (k == 0) return peloton > 0 ? "break" : "head";
  if (k < peloton) return "chase";
  return k == grupetto ? "grupetto" : "group";
}

std::vector<std::string> jerseysIn(const std::vector<int>& riders, const JerseyHolders& holders) {
  std::vector<std::string> worn;
  for (const std::string& kind : jerseyKinds()) {
    const auto holder = holders.find(kind);
    if (holder != holders.end() && std::find(riders.begin(), riders.end(), holder->second) != riders.end()) {
      worn.push_back(kind);
    }
  }
  return worn;
}

// Walking jerseyKinds instead of joining the two lists keeps the fixed order and lists a kind once
// even if both groups have it.
std::vector<std::string> jerseysOfBoth(const RaceGroup& a, const RaceGroup& b) {
  std::vector<std::string> worn;
  for (const std::string& kind : jerseyKinds()) {
    for (const auto* list : {&a.jerseys, &b.jerseys}) {
      if (std::find(list->begin(), list->end(), kind) == list->end()) continue;
      worn.push_back(kind);
      break;
    }
  }
  return worn;
}

// Joins the closest neighbours until the list is short enough. The head, the peloton and the subject's group
// stay what they are.
void mergeGroups(std::vector<RaceGroup>& groups, std::size_t limit) {
  const auto isProtected = [](const RaceGroup& group) {
    return group.number == 1 || group.kind == "peloton" || group.hasSubject;
  };
  while (groups.size() > limit && groups.size() >= 2) {
    std::size_t best = groups.size();
    double smallest = 0;
    for (std::size_t i = 0; i + 1 < groups.size(); ++i) {
      if (isProtected(groups[i]) || isProtected(groups[i + 1])) continue;
      // The gap runs from the back of one group to the front of the next, so groups merged earlier
      // count with their full extent. Of equal gaps the pair further ahead wins.
      const double gap = groups[i + 1].gapFrontS - groups[i].gapBackS;
      if (best < groups.size() && gap >= smallest) continue;
      best = i;
      smallest = gap;
    }
    // Each remaining pair touches a protected group, so the list stays longer than the limit.
    if (best == groups.size()) return;
    RaceGroup& group = groups[best];
    const RaceGroup& next = groups[best + 1];
    group.jerseys = jerseysOfBoth(group, next);
    // Number, frontRider and gapFrontS stay those of the front part, and the groups behind are not
    // renumbered: joining 3 and 4 leaves 1, 2, 3, 5.
    group.kind = "merged";
    group.gapBackS = next.gapBackS;
    group.clusterCount += next.clusterCount;
    group.riderCount += next.riderCount;
    // This comes last because next refers into the vector and is no longer valid after the erase.
    groups.erase(groups.begin() + static_cast<std::ptrdiff_t>(best) + 1);
  }
}

// Ranks riders by their stored time plus their cluster's gap on the road. With 100 s stored at gap
// 0 and 50 s stored at gap 30, the second rider leads by 80 to 100. Riders without a stored time
// are left out.
std::optional<VirtualGc> virtualGcOf(const std::vector<std::vector<int>>& clusters,
                                     const std::vector<double>& gaps, const GcTimes& gcTimes, int subject) {
  struct Entry {
    double total;
    int rider;
    bool before(const Entry& other) const {
      return total != other.total ? total < other.total : rider < other.rider;
    }
  };
  std::vector<Entry> entries;
  for (std::size_t k = 0; k < clusters.size(); ++k) {
    for (const int rider : clusters[k]) {
      if (const auto time = entry(&gcTimes, rider)) entries.push_back({gaps[k] + *time, rider});
    }
  }
  if (entries.empty()) return std::nullopt;
  std::sort(entries.begin(), entries.end(), [](const Entry& a, const Entry& b) { return a.before(b); });
  VirtualGc gc;
  gc.leaderRider = entries.front().rider;
  for (std::size_t i = 0; i < entries.size(); ++i) {
    // A subject without a time never matches, and its place and gap keep their defaults.
    if (entries[i].rider != subject) continue;
    gc.subjectPlace = static_cast<int>(i) + 1;
    gc.subjectGapS = entries[i].total - entries.front().total;
  }
  return gc;
}

}  // namespace

const std::vector<std::string>& jerseyKinds() {
  static const std::vector<std::string> kinds = {"gc", "points", "kom", "combative"};
  return kinds;
}

void GapTracker::record(double now, const Positions& positions) {
  now_ = now;
  std::optional<double> head;
  for (const auto& position : positions) {
    if (position && (!head || *position > *head)) head = position;
  }
  // Only a head further on than before is stored, so distances_ rises strictly. The binary search
  // and the division in gapAt both depend on that.
  if (!head || (!distances_.empty() && *head <= distances_.back())) return;
  times_.push_back(now);
  distances_.push_back(*head);
}

// Returns how long ago the head passed this distance, interpolated between the two samples around
// it.
double GapTracker::gapAt(double distance) const {
  if (distances_.empty() || distance > distances_.back()) return 0;
  if (distance <= distances_.front()) {  // who joins late has not seen it there: it came from the start line
    // Before the first sample a steady ride from time 0 is assumed. With a first sample of 400 m
    // at 40 s and now at 100 s, 200 m gives 100 - 20 = 80 s.
    const double share = distances_.front() > 0 ? std::max(distance / distances_.front(), 0.0) : 1;
    return std::max(now_ - share * times_.front(), 0.0);
  }
  const auto found = std::lower_bound(distances_.begin(), distances_.end(), distance);
  // The distance lies beyond the first sample and not beyond the last, so high is at least 1 and
  // within the list.
  const auto high = static_cast<std::size_t>(found - distances_.begin()), low = high - 1;
  const double share = (distance - distances_[low]) / (distances_[high] - distances_[low]);
  return std::max(now_ - (times_[low] + share * (times_[high] - times_[low])), 0.0);
}

std::vector<std::vector<int>> clusterRiders(const Positions& positions) {
  constexpr double gapM = 25;
  std::vector<int> riders;
  for (std::size_t i = 0; i < positions.size(); ++i) {
    if (positions[i]) riders.push_back(static_cast<int>(i));
  }
  const auto at = [&](int rider) { return *positions[static_cast<std::size_t>(rider)]; };
  std::sort(riders.begin(), riders.end(),
            [&](int a, int b) { return at(a) != at(b) ? at(a) > at(b) : a < b; });
  std::vector<std::vector<int>> clusters;
  for (const int rider : riders) {
    // The gap is measured to the rider directly ahead, not to the cluster's front, so a long line
    // stays together: 100, 80, 60 and 30 m give one cluster of three and one single rider.
    if (clusters.empty() || at(clusters.back().back()) - at(rider) > gapM) clusters.emplace_back();
    clusters.back().push_back(rider);
  }
  return clusters;
}

RaceGroups groupRiders(const GapTracker& tracker, const Positions& positions, int subject,
                       const JerseyHolders& jerseys, const GcTimes* gcTimes) {
  constexpr double grupettoGapS = 60;
  constexpr std::size_t grupettoMinRiders = 3, maxGroups = 5;
  const auto clusters = clusterRiders(positions);
  std::vector<double> gaps;
  for (const auto& cluster : clusters) {
    gaps.push_back(tracker.gapAt(*positions[static_cast<std::size_t>(cluster.front())]));
  }
  const int peloton = pelotonOf(clusters);
  int grupetto = -1;
  for (int k = peloton + 1; peloton >= 0 && k < static_cast<int>(clusters.size()); ++k) {
    const auto i = static_cast<std::size_t>(k);
    const bool large = clusters[i].size() >= grupettoMinRiders;
    // Later matches overwrite earlier ones, so the last large cluster more than 60 s behind the
    // peloton becomes the grupetto.
    if (large && gaps[i] - gaps[static_cast<std::size_t>(peloton)] > grupettoGapS) grupetto = k;
  }

  RaceGroups race;
  for (std::size_t k = 0; k < clusters.size(); ++k) {
    const std::vector<int>& riders = clusters[k];
    RaceGroup group;
    group.kind = kindOf(static_cast<int>(k), peloton, grupetto);
    group.number = static_cast<int>(k) + 1;
    group.riderCount = static_cast<int>(riders.size());
    group.frontRider = riders.front();
    group.gapFrontS = group.gapBackS = gaps[k];
    group.jerseys = jerseysIn(riders, jerseys);
    group.hasSubject = subject >= 0 && std::find(riders.begin(), riders.end(), subject) != riders.end();
    race.groups.push_back(std::move(group));
  }
  mergeGroups(race.groups, maxGroups);
  // This uses the clusters from before merging, so the group limit has no effect on the ranking.
  if (gcTimes) race.virtualGc = virtualGcOf(clusters, gaps, *gcTimes, subject);
  return race;
}

}  // namespace pv::races
