#pragma once
#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

// The shape of a race for those who watch it: who rides together, and how far apart in seconds. A rider is
// its index in the caller's list.
namespace pv::races {

// Metres along the race for each rider; none: not on the road (yet, or any more).
using Positions = std::vector<std::optional<double>>;
// Seconds in the general classification before this stage.
using GcTimes = std::vector<std::optional<double>>;
// "gc", "points", "kom", "combative": who wears the jersey.
using JerseyHolders = std::map<std::string, int, std::less<>>;

const std::vector<std::string>& jerseyKinds();  // in their order of rank

// Remembers when the head of the race was where, so that a distance becomes a gap in seconds. One for a race.
class GapTracker {
 public:
  void record(double now, const Positions& positions);  // first of all in every update
  double gapAt(double distance) const;                  // seconds since the head was there

 private:
  double now_ = 0;
  std::vector<double> times_, distances_;  // both grow
};

// Riders together, the first one first. A gap above 25 m splits them.
std::vector<std::vector<int>> clusterRiders(const Positions& positions);

struct RaceGroup {
  std::string kind;  // "head", "break", "chase", "peloton", "group", "grupetto", "merged"
  int number = 0;    // of its first cluster, from 1
  int clusterCount = 1;
  int riderCount = 0;
  int frontRider = -1;
  double gapFrontS = 0, gapBackS = 0;  // of its first and last cluster behind the head of the race
  std::vector<std::string> jerseys;
  bool hasSubject = false;
};

// The general classification if the race stopped now.
struct VirtualGc {
  int leaderRider = -1;
  std::optional<int> subjectPlace;
  std::optional<double> subjectGapS;
};

struct RaceGroups {
  std::vector<RaceGroup> groups;  // front first
  std::optional<VirtualGc> virtualGc;
};

// subject: whom the viewer follows, or -1. gcTimes may be null.
RaceGroups groupRiders(const GapTracker& tracker, const Positions& positions, int subject,
                       const JerseyHolders& jerseys, const GcTimes* gcTimes);

struct GroupLabel {
  std::string label;
  double gapS = 0;
  int riderCount = 0;
};

// clusters: of the same positions.
std::vector<GroupLabel> labelGroups(const std::vector<RaceGroup>& groups,
                                    const std::vector<std::vector<int>>& clusters,
                                    const std::vector<std::string>& riderNames, const GcTimes* gcTimes);

// "Ann van der Berg" is "van der Berg".
std::string surname(std::string_view fullName);

}  // namespace pv::races
