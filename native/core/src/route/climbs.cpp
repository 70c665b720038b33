#include "pv/route/climbs.h"

#include <algorithm>

namespace pv {

namespace {

constexpr std::size_t fewestSamples = 10;
constexpr double risingGrade = 0.5;
constexpr int dipSamples = 10;  // a shorter descent belongs to the climb
constexpr double joinM = 200;
constexpr double shortestM = 500;
constexpr double gentlest = 3;

struct Range {
  std::size_t start = 0;
  std::size_t end = 0;  // included
};

std::vector<Range> risingRanges(const std::vector<double>& grades) {
  std::vector<Range> ranges;
  bool climbing = false;
  std::size_t start = 0;
  std::size_t descending = 0;
  for (std::size_t i = 0; i < grades.size(); ++i) {
    if (!climbing) {
      climbing = grades[i] > risingGrade;
      start = i;
      descending = 0;
      continue;
    }
    descending = grades[i] < -risingGrade ? descending + 1 : 0;
    if (descending <= dipSamples) continue;
    if (const std::size_t end = i - descending; end > start) ranges.push_back({start, end});
    climbing = false;
  }
  if (climbing && start + 1 < grades.size()) ranges.push_back({start, grades.size() - 1});
  return ranges;
}

const char* categoryOf(double score) {
  if (score >= 8000) return "HC";
  if (score >= 4000) return "Cat 1";
  if (score >= 2000) return "Cat 2";
  if (score >= 800) return "Cat 3";
  return "Cat 4";
}

}  // namespace

std::vector<Climb> detectClimbs(const std::vector<double>& distances, const std::vector<double>& elevations,
                                const std::vector<double>& grades) {
  std::vector<Climb> climbs;
  if (grades.size() < fewestSamples) return climbs;

  std::vector<Range> merged;
  for (const Range& range : risingRanges(grades)) {
    if (!merged.empty() && distances[range.start] - distances[merged.back().end] < joinM) {
      merged.back().end = range.end;
    } else {
      merged.push_back(range);
    }
  }

  for (const Range& range : merged) {
    const double length = distances[range.end] - distances[range.start];
    const double gain = elevations[range.end] - elevations[range.start];
    if (!(length >= shortestM && gain > 0)) continue;
    const double average = gain / length * 100;
    if (average < gentlest) continue;
    Climb climb;
    climb.name = "Climb " + std::to_string(climbs.size() + 1);
    climb.category = categoryOf(average * gain);
    climb.startDistance = distances[range.start];
    climb.summitDistance = distances[range.end];
    climb.elevationGain = gain;
    climb.avgGrade = average;
    const auto first = grades.begin() + static_cast<std::ptrdiff_t>(range.start);
    const auto last = grades.begin() + static_cast<std::ptrdiff_t>(range.end);
    climb.maxGrade = *std::max_element(first, last + 1);
    climbs.push_back(std::move(climb));
  }
  return climbs;
}

bool isClimbName(std::string_view name) {
  constexpr std::string_view counted = "Climb ";
  const bool isNumber = name.size() > counted.size() && name.starts_with(counted) &&
                        name.find_first_not_of("0123456789", counted.size()) == name.npos;
  return !name.empty() && !isNumber;
}

}  // namespace pv
