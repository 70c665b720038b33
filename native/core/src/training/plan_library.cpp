/*
 * Builds the fixed training plans of the library from ready-made workouts. Each plan function
 * lists its weeks as rows of four places, and libraryPlan turns the row and the place into a day
 * of the program. libraryPlans builds the list once and hands out the same one from then on. The
 * descriptions quote sessions, minutes and weekdays, so text and rows have to change together.
 */
#include "pv/training/plan_library.h"

#include <algorithm>

#include "pv/training/workout_library.h"

namespace pv {
namespace {

using Week = std::vector<std::optional<Workout>>;  // its rides in order; an empty one leaves its day free

// Days come out in rising order as long as a week has at most four places, because the last day of
// one week, 7, lies before the first of the next, 9.
Program libraryPlan(const std::string& name, const std::string& title, const std::string& about,
                    const std::vector<Week>& weeks) {
  constexpr std::int32_t days[] = {2, 4, 6, 7};  // Tuesday, Thursday and the weekend after a start on Monday
  // The id depends on the name alone, so a new title or text leaves it as it is: "ftp-builder-4"
  // becomes "lib-ftp-builder-4".
  Program plan = {.id = "lib-" + name, .title = title, .about = about, .author = "Pelvantir", .entries = {}};
  // The first row lands on days 2, 4, 6 and 7, the third on 14 + 2 = 16 up to 21. An empty place
  // adds no entry but still uses up its position, so the rides after it keep their days. The index
  // is held at 3, so a fifth ride would share day 7 with the fourth.
  for (std::size_t week = 0; week < weeks.size(); ++week)
    for (std::size_t slot = 0; slot < weeks[week].size(); ++slot)
      if (const auto& workout = weeks[week][slot])
        plan.entries.push_back(
            {static_cast<std::int32_t>(week) * 7 + days[std::min<std::size_t>(slot, 3)], *workout});
  return plan;
}

// The two numbers of a key session multiply to the minutes in the text: 3 x 12, 3 x 15 and 3 x 18
// make 36, 45 and 54 at sweet spot, and 2 x 15, 3 x 12 and 2 x 20 make 30, 36 and 40 at threshold.
// The key sessions stand first in a row and so fall on Tuesday and Thursday. In the last row the
// test is third, on day 21 + 6 = 27, two days after the openers.
Program ftpBuilder() {
  return libraryPlan(
      "ftp-builder-4", "4-Week FTP Builder",
      "Three weeks with more and more time at sweet spot and threshold, then an easy week and a new test. "
      "Four rides a week: two that count and two easy ones.\n\n"
      "Why: FTP answers to the minutes you spend near it. Your two key sessions grow by about a fifth each "
      "week: 36, 45, then 54 minutes of sweet spot, and 30, 36, then 40 at threshold. The other rides are "
      "easy, because athletes who improve ride about four sessions in five that way. Week four cuts the "
      "load roughly in half. Fatigue goes, fitness shows, and that is when a test is worth taking.\n\n"
      "Before you start, set your FTP; if you don't know it, take the test. If you can't finish a key "
      "session, repeat that week.\n\n"
      "Day 1 is the day you start. Start on a Monday and you ride on Tuesday, Thursday, Saturday and Sunday.",
      {{sweetSpotWorkout(3, 12), thresholdWorkout(2, 15), enduranceWorkout(75), enduranceWorkout(60)},
       {sweetSpotWorkout(3, 15), thresholdWorkout(3, 12), enduranceWorkout(90), enduranceWorkout(60)},
       {sweetSpotWorkout(3, 18), thresholdWorkout(2, 20), enduranceWorkout(105), enduranceWorkout(60)},
       {enduranceWorkout(60), openersWorkout(), ftpTestWorkout(), recoveryWorkout()}});
}

// The summit ride has to stay last in the last row, which puts it on day 35 + 7 = 42. The empty
// place in week four leaves day 28 free before the VO2max work begins on day 30. The long ride
// stands third, on the Saturday, and goes 90, 105, 120, then 75 in the easier week and back to
// 120.
Program climbingCamp() {
  return libraryPlan(
      "climbing-camp-6", "6-Week Climbing Camp",
      "Six weeks that end on a summit. Four rides a week.\n\n"
      "Why: you ride a long climb at or just under threshold for 20 to 60 minutes, so your speed is almost "
      "entirely the power per kilogram that you can hold.\n\n"
      "Weeks 1 and 2 build time at tempo and sweet spot, and practise the slow, seated push of steep ramps. "
      "Week 3 moves up to threshold, with over-unders for changes of gradient. Week 4 is easier, so that "
      "the first three sink in. Week 5 adds VO2max intervals, which raise the ceiling above your threshold, "
      "and surges on the climb. Week 6 is a taper: less volume, a little intensity, and then your climb.\n\n"
      "The long endurance ride grows, because long climbs are also simply long. Ride the key sessions on a "
      "real climb of the worlds if you can.",
      {{tempoWorkout(3, 15), lowCadenceWorkout(4), enduranceWorkout(90), enduranceWorkout(60)},
       {sweetSpotWorkout(3, 15), lowCadenceWorkout(5), enduranceWorkout(105), enduranceWorkout(60)},
       {thresholdWorkout(2, 20), overUndersWorkout(3), enduranceWorkout(120), recoveryWorkout()},
       {enduranceWorkout(60), sweetSpotWorkout(2, 15), enduranceWorkout(75), std::nullopt},
       {vo2maxWorkout(5, 4), climbSurgesWorkout(3), enduranceWorkout(120), enduranceWorkout(60)},
       {vo2maxWorkout(3, 4), enduranceWorkout(60), openersWorkout(), summitDayWorkout()}});
}

// Hard sessions take the first two places, so an easy day lies between them: days 2 and 4, then 9
// and 11. The third row keeps only the one on day 16 and fills the second place with endurance.
Program vo2maxBooster() {
  return libraryPlan(
      "vo2-booster-3", "3-Week VO2max Booster",
      "Two weeks with two VO2max sessions each, then an easier third. Four rides a week. For you if "
      "threshold work has stopped paying: the ceiling has to go up before the floor can.\n\n"
      "Why: VO2max answers to the time you spend near it. Studies that compared formats speak for long "
      "intervals (2007 and 2013) and for short efforts with shorter rests (2015), so you ride both. Two "
      "hard days with easy days between are as much as most riders can take in. Everything else is easy "
      "endurance. The third week keeps one lighter session and lets the gains arrive.\n\n"
      "Don't add threshold work to these weeks, and don't start them tired.",
      {{vo2maxWorkout(5, 4), thirtyFifteenWorkout(), enduranceWorkout(90), enduranceWorkout(60)},
       {vo2maxWorkout(4, 8), thirtyFifteenWorkout(), enduranceWorkout(105), enduranceWorkout(60)},
       {vo2maxWorkout(4, 4), enduranceWorkout(60), enduranceWorkout(75), recoveryWorkout()}});
}

}  // namespace

// The list is built on the first call, and C++ makes that initialisation happen once even if
// several threads call together. The reference stays good until the program exits, so callers
// needn't copy it.
const std::vector<Program>& libraryPlans() {
  static const std::vector<Program> plans = {ftpBuilder(), climbingCamp(), vo2maxBooster()};
  return plans;
}

}  // namespace pv
