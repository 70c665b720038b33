#include "pv/races/groups.h"

#include <gtest/gtest.h>

namespace {

using namespace pv::races;

// Riders in clusters of these sizes, 100 m apart, one metre between riders.
Positions clusters(const std::vector<int>& sizes) {
  Positions positions;
  double at = 5000;
  for (const int size : sizes) {
    for (int i = 0; i < size; ++i) positions.push_back(at -= 1);
    at -= 100;
  }
  return positions;
}

std::string labelsOf(const std::vector<int>& sizes, int subject = -1) {
  const Positions positions = clusters(sizes);
  GapTracker tracker;
  tracker.record(0, positions);
  std::string text;
  const auto groups = groupRiders(tracker, positions, subject, {}, nullptr).groups;
  for (const auto& label : labelGroups(groups, clusterRiders(positions), {}, nullptr))
    text += label.label + ", ";
  return text;
}

TEST(race_groups, labels) {
  EXPECT_EQ(labelsOf({1, 1, 1, 1}), "Head of race, Group 2, Group 3, Group 4, ");
  EXPECT_EQ(labelsOf({1, 3, 8, 8, 2}), "Break, Chase, Peloton, Off the back, Off the back 2, ");
  EXPECT_EQ(labelsOf({1, 1, 1, 8}), "Break, Chase 1, Chase 2, Peloton, ");
  EXPECT_EQ(labelsOf({8, 2}), "Peloton, Off the back, ");
  EXPECT_EQ(labelsOf({}), "");
}

TEST(race_groups, mergesThoseWhomNobodyFollows) {
  const Positions positions = clusters({1, 8, 1, 2, 1, 1, 2, 1});
  GapTracker tracker;
  for (int t = 0; t <= 500; ++t) {
    Positions head = {10.0 * t};
    tracker.record(t, head);
  }
  const auto groups = groupRiders(tracker, positions, 1, {{"kom", 10}}, nullptr).groups;
  ASSERT_EQ(groups.size(), 5u);
  EXPECT_EQ(groups[0].kind, "break");
  EXPECT_TRUE(groups[1].kind == "peloton" && groups[1].hasSubject);
  int riders = 0;
  for (const auto& group : groups) riders += group.riderCount;
  EXPECT_EQ(riders, 17);
  EXPECT_EQ(groups[2].jerseys, std::vector<std::string>{"kom"});
}

TEST(race_groups, gapsInSeconds) {
  GapTracker tracker;
  EXPECT_EQ(tracker.gapAt(50), 0);
  tracker.record(10, {100.0, std::nullopt});
  tracker.record(20, {200.0, 150.0});
  tracker.record(25, {200.0, 180.0});
  EXPECT_EQ(tracker.gapAt(150), 10);
  EXPECT_EQ(tracker.gapAt(50), 20) << "where it was before anybody looked it had come from the start";
  EXPECT_EQ(tracker.gapAt(201), 0);
}

TEST(race_groups, virtualClassification) {
  GapTracker tracker;
  tracker.record(0, {0.0, 0.0});
  tracker.record(100, {1000.0, 500.0});
  const GcTimes times = {60.0, 10.0};  // 50 s on the road eat up the lead
  const Positions positions = {1000.0, 500.0};
  const auto race = groupRiders(tracker, positions, 1, {}, &times);
  ASSERT_TRUE(race.virtualGc);
  EXPECT_EQ(race.virtualGc->leaderRider, 0);
  EXPECT_EQ(race.virtualGc->subjectPlace, 2);
  EXPECT_EQ(race.virtualGc->subjectGapS, 0);
  const auto labels = labelGroups(race.groups, clusterRiders(positions), {"Ann van der Berg", "Bo"}, &times);
  EXPECT_EQ(labels[0].label, "van der Berg");
  EXPECT_EQ(labels[1].label, "Bo");
}

TEST(race_groups, surnames) {
  const std::pair<const char*, const char*> cases[] = {{"", ""},
                                                       {"Cher", "Cher"},
                                                       {"Ann van der Berg", "van der Berg"},
                                                       {"Ann De La Cruz ", "De La Cruz"},
                                                       {"Van Berg", "Berg"},
                                                       {"Ann  Bea Cox", "Cox"}};
  for (const auto& [full, name] : cases) EXPECT_EQ(surname(full), name) << full;
}

}  // namespace
