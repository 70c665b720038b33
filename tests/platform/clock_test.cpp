#include "platform/clock.h"

#include <cstdlib>
#include <ctime>

#include "platform/clock_by_hand.h"
#include "support.h"

namespace {

class clock : public testing::Test {
 protected:
  void SetUp() override { useZone("CET-1CEST,M3.5.0,M10.5.0/3"); }
  void TearDown() override {
    unsetenv("TZ");
    tzset();
  }
  static void useZone(const char* zone) {
    setenv("TZ", zone, 1);
    tzset();
  }
};

TEST_F(clock, calendarTimesAndInstants) {
  const struct {
    const char* name;
    std::int64_t ms;
    platform::LocalTime time;
    int offsetMinutes;
  } rows[] = {
      {"winter", 1767225600000, {2026, 1, 1, 1, 0, 0, 4}, 60},
      {"summer", 1782864000000, {2026, 7, 1, 2, 0, 0, 3}, 120},
      {"last second before summer time", 1774745999000, {2026, 3, 29, 1, 59, 59, 0}, 60},
      {"first second of summer time", 1774746000000, {2026, 3, 29, 3, 0, 0, 0}, 120},
      {"before 1970", -1000, {1970, 1, 1, 0, 59, 59, 4}, 60},
  };
  for (const auto& row : rows) {
    SCOPED_TRACE(row.name);
    const auto time = platform::toLocalTime(row.ms);
    ASSERT_TRUE(time);
    EXPECT_EQ(time->year, row.time.year);
    EXPECT_EQ(time->month, row.time.month);
    EXPECT_EQ(time->day, row.time.day);
    EXPECT_EQ(time->hour, row.time.hour);
    EXPECT_EQ(time->minute, row.time.minute);
    EXPECT_EQ(time->second, row.time.second);
    EXPECT_EQ(time->weekday, row.time.weekday);
    EXPECT_EQ(platform::utcOffsetMinutes(row.ms), row.offsetMinutes);
  }
  // A fraction of a second before 1970 belongs to the second before it.
  EXPECT_EQ(platform::toLocalTime(-1)->second, 59);
}

TEST_F(clock, absurdInstantsHaveNoCalendarTime) {
  for (const std::int64_t ms : {INT64_MAX, INT64_MIN, std::int64_t{300'000'000'000'000}})
    EXPECT_FALSE(platform::toLocalTime(ms)) << ms;
}

TEST_F(clock, textAndMillisecondsTellTheSameTime) {
  const std::int64_t before = platform::nowMs() / 1000;
  std::tm parts{};
  ASSERT_TRUE(strptime(platform::utcNowText().c_str(), "%Y-%m-%dT%H:%M:%SZ", &parts));
  EXPECT_GE(timegm(&parts), before);
  EXPECT_LE(timegm(&parts), platform::nowMs() / 1000);
}

TEST_F(clock, standsStillWhileItIsMovedByHand) {
  {
    platform::ClockByHand hand(1767225600000);
    const double before = platform::nowSeconds();
    hand.pass(2.5);
    EXPECT_NEAR(platform::nowSeconds() - before, 2.5, 1e-6);
    EXPECT_EQ(platform::nowMs(), 1767225602500);
    EXPECT_EQ(platform::utcNowText(), "2026-01-01T00:00:02Z");
    EXPECT_LT(platform::realSeconds(), platform::nowSeconds()) << "the system's own goes on";
  }
  const double real = platform::realSeconds(), now = platform::nowSeconds();
  EXPECT_LE(real, now);
  EXPECT_LE(now, platform::realSeconds());
}

}  // namespace
