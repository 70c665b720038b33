/*
 * Plays slope commands against made-up times in seconds. next() hands out a slope when one is due,
 * and done() must report how it went before another comes out. A change of a tenth or more waits
 * half a second after the last command, one of 0.05 a whole second.
 */
#include "pv/sensors/grade_control.h"

#include "support.h"

namespace {

using Urgency = pv::GradeControl::Urgency;

// 2 % were sent at 10 s, and arrived.
pv::GradeControl afterTwoPercent() {
  pv::GradeControl control;
  control.setTarget(2, Urgency::paced);
  EXPECT_EQ(control.next(10), 2.0);
  control.done(true);
  return control;
}

TEST(grade_control, whenASlopeGoesOut) {
  struct Row {
    const char* name;
    double grade, early, due;  // seconds after the last one: not yet, and then
  };
  const Row rows[] = {{"a change that is felt", 2.5, 0.45, 0.5},
                      {"exactly a tenth", 2.1, 0.45, 0.5},
                      {"one that adds up", 2.05, 0.95, 1}};
  support::forEachRow(rows, [](const Row& row) {
    pv::GradeControl control = afterTwoPercent();
    control.setTarget(row.grade, Urgency::paced);
    EXPECT_EQ(control.next(10 + row.early), std::nullopt);
    EXPECT_EQ(control.next(10 + row.due), row.grade);
    EXPECT_EQ(control.next(99), std::nullopt) << "one command at a time";
  });
}

TEST(grade_control, whatIsTooSmallWaitsForAReason) {
  pv::GradeControl control = afterTwoPercent();
  control.setTarget(2.005, Urgency::paced);
  EXPECT_EQ(control.next(99), std::nullopt);
  control.restart();
  EXPECT_EQ(control.next(99), 2.005) << "another trainer";
  control.done(false);
  // The attempt at 99 failed, so the same slope is due again half a second later.
  EXPECT_EQ(control.next(99.4), std::nullopt);
  EXPECT_EQ(control.next(99.5), 2.005) << "the last one failed";
  control.done(true);
  control.setTarget(2.005, Urgency::atOnce);
  // The paced call must not take back the urgency of the one before it: the slope goes out at the
  // same 99.5, though it has just arrived.
  control.setTarget(2.005, Urgency::paced);
  EXPECT_EQ(control.next(99.5), 2.005) << "the ride ended";
}

}  // namespace
