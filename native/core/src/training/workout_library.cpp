/*
 * Builds the ready-made workouts, each from a few numbers, a description and a list of steps. The
 * functions put their steps together with join, repeat and the small step helpers, then hand them
 * to libraryWorkout, which adds the id prefix and the author and lets makeWorkout compute the
 * hash. Powers are fractions of FTP, and the lengths given to steady, ramp and freeRide are
 * seconds. Descriptions repeat many of these numbers as plain text, so a changed power or length
 * has to be changed there as well. libraryWorkouts gathers a fixed selection and keeps it.
 */
#include "pv/training/workout_library.h"

#include <algorithm>
#include <cmath>

#include "library_steps.h"

namespace pv {
namespace {

using namespace library;

Workout libraryWorkout(const std::string& name, const std::string& title, const std::string& about,
                       WorkoutSteps steps) {
  // The id is made from the name and not at random, so it is the same on each run. It doesn't
  // depend on the steps: a changed power gives a new hash under the old id. Names therefore have
  // to differ between workouts, which is why the builders put their arguments into them, as in
  // lib-sweetspot-3x12 and lib-sweetspot-3x15.
  return makeWorkout("lib-" + name, title, about, "Pelvantir", std::move(steps));
}

std::string text(int number) {
  return std::to_string(number);
}

// Sets of twelve minutes: two powers in turn, four times through, each set with both cues.
WorkoutSteps alternatingSets(int count, const WorkoutStep& first, const WorkoutStep& second) {
  WorkoutSteps steps;
  for (int i = 0; i < count; ++i) {
    // Goes before each set but the first, so the easy six minutes lie only between sets and the
    // last set runs straight into what follows.
    if (i > 0) steps.push_back(steady(360, 0.5));
    // The last recovery has to be ridden here, because the second step is part of the work.
    // Without it a set would end one step early and fall short of twelve minutes.
    WorkoutSteps set = repeat(4, first, second, LastRecovery::Ridden);
    // The second step sits at the odd places 1, 3, 5 and 7. Starting at 3 leaves its cue at place
    // 1, so it is shown once in each set.
    for (std::size_t j = 3; j < set.size(); j += 2) set[j].text.reset();
    steps.insert(steps.end(), set.begin(), set.end());
  }
  return steps;
}

}  // namespace

Workout ftpTestWorkout() {
  // The part between warm-up with primer and cool-down is 300 + 600 + 1200 s, or 35 minutes. The
  // last 20 are a free ride because a target would decide the very power the test is meant to
  // find. By the rule in the text, an average of 260 W there means an FTP of about 247 W.
  return libraryWorkout(
      "ftp-test-20", "FTP test · 20 minutes",
      "The 20-minute test. After the warm-up, ride hard for 5 minutes to take the edge off, then 10 minutes "
      "easy. Then come 20 minutes without a target: ride the highest power you can hold evenly. Start a "
      "little under it and build.\n\n"
      "Your FTP is about 95 % of your average power over those 20 minutes; the ride summary shows it. Set "
      "it in your profile, because every target follows from it. Test when you are rested, and again every "
      "four to six weeks.",
      join(
          {warmUp(15),
           primer(3),
           {steady(300, 1.08, "Five minutes hard. This takes the freshness out so the 20 minutes is honest."),
            steady(600, 0.5, "Easy. Get ready."),
            freeRide(1200, "20 minutes, best even effort. Start controlled; nothing left at the end.")},
           coolDown(10)}));
}

Workout enduranceWorkout(int minutes) {
  // The two ramps take 300 s each, so the steady middle gets the rest: 60 minutes leave 50, or
  // 3000 s. The argument has to be above 10, or nothing is left for the middle. The total then
  // matches the number in the title.
  return libraryWorkout(
      "endurance-" + text(minutes), "Endurance " + text(minutes) + " min",
      "Steady riding at 65–70 % of FTP, below the first lactate threshold. You should be able to talk in "
      "whole sentences.\n\n"
      "Why: easy hours give you most of your aerobic fitness and cost little. Successful endurance athletes "
      "ride about four sessions in five this easily, and that is what lets their hard days be hard. Keep it "
      "boring. Don't chase the number up the hills.",
      {ramp(300, 0.5, 0.65),
       steady((minutes - 10) * 60, 0.68, "Steady. Breathing through the nose should be possible."),
       ramp(300, 0.62, 0.45)});
}

Workout recoveryWorkout() {
  // One step of 1800 s, the 30 minutes of the title, with a cadence of 90 as its last argument.
  return libraryWorkout(
      "recovery-30", "Recovery spin 30 min",
      "Thirty minutes at 50 % of FTP with a light, quick cadence. This is for your circulation, not for "
      "your fitness: ride it on the day after a hard session or a race. If it feels like work, it is too "
      "hard. A day off does the same job.",
      {steady(1800, 0.5, "Very easy. Light on the pedals.", 90)});
}

Workout tempoWorkout(int count, int minutes) {
  // Used in both title and description, so the two agree. For 3 and 15 it reads 3 × 15, and the
  // efforts below become 900 s each.
  const std::string sets = text(count) + " × " + text(minutes);
  return libraryWorkout(
      "tempo-" + text(count) + "x" + text(minutes), "Tempo " + sets + " min",
      sets +
          " minutes at 83 % of FTP with 5 minutes easy between. Why: tempo lies between your two lactate "
          "thresholds. It builds the muscular endurance that long climbs ask for, and it leads you into "
          "harder work when sweet spot is still too much. It costs more recovery than its pace suggests, so "
          "use it early in a training block and then replace it.",
      join({warmUp(10),
            repeat(count, steady(minutes * 60, 0.83, "Tempo: firm, steady, a few words at a time."),
                   steady(300, 0.55)),
            coolDown(8)}));
}

Workout sweetSpotWorkout(int count, int minutes) {
  const std::string sets = text(count) + " × " + text(minutes);
  // The minutes of work in the description are computed, so they follow the arguments: 3 × 12
  // gives 36 and 3 × 15 gives 45. The power of 90 % and the 5 minutes between are fixed text and
  // have to be kept in step with 0.9 and 300 by hand.
  return libraryWorkout(
      "sweetspot-" + text(count) + "x" + text(minutes), "Sweet spot " + sets + " min",
      sets + " minutes at 90 % of FTP, 5 minutes easy between: " + text(count * minutes) +
          " minutes of work. Why: 88–94 % of FTP is close enough to threshold to train it and easy enough "
          "to repeat, so you can collect many minutes there. FTP grows with the time you spend near it: add "
          "minutes, not watts.",
      join({warmUp(10), primer(2),
            repeat(count,
                   steady(minutes * 60, 0.9,
                          "Sweet spot: hard but controlled. You should finish each one able to do another."),
                   steady(300, 0.55)),
            coolDown(8)}));
}

Workout thresholdWorkout(int count, int minutes) {
  const std::string sets = text(count) + " × " + text(minutes);
  // A third of the effort in whole minutes, but at least 4: 20 minutes give 6, because the
  // division drops the remainder, and 8 minutes give 4. The description and the recovery step both
  // use this value.
  const int recovery = std::max(4, minutes / 3);
  return libraryWorkout(
      "threshold-" + text(count) + "x" + text(minutes), "Threshold " + sets + " min",
      sets + " minutes at 98 % of FTP with " + text(recovery) +
          " minutes easy between. Why: this is the hardest pace at which lactate stays level. Riding there "
          "is the most direct way to raise the power you hold for 30–60 minutes, on a long climb or in a "
          "time trial. 2 × 20 is the classic form. Ride no more than two such sessions a week, and none on "
          "tired legs. If your last interval fades by more than 5 %, your FTP is set too high.",
      join({warmUp(12), primer(3),
            repeat(count,
                   steady(minutes * 60, 0.98,
                          "Threshold: the hardest pace that stays steady. Relax the shoulders."),
                   steady(recovery * 60, 0.5)),
            coolDown(8)}));
}

Workout vo2maxWorkout(int count, int minutes) {
  const std::string sets = text(count) + " × " + text(minutes);
  // Longer efforts get less power: 4 minutes are ridden at 1.15, 5 to 7 at 1.10, and 8 or more at
  // 1.06.
  const double power = minutes < 5 ? 1.15 : minutes < 8 ? 1.10 : 1.06;
  // Recovery is as long as the effort up to 7 minutes and stays at 4 from 8 minutes on. Both 5 × 4
  // and 4 × 8 therefore rest for 4 minutes.
  const int recovery = minutes < 8 ? minutes : 4;
  // The percentage is rounded because 1.15 * 100 comes out just below 115 in floating point, and a
  // plain cast would print 114.
  return libraryWorkout(
      "vo2-" + text(count) + "x" + text(minutes), "VO2max " + sets + " min",
      sets + " minutes at " + text(static_cast<int>(std::lround(power * 100))) + " % of FTP with " +
          text(recovery) +
          " minutes easy between. Why: long intervals at 90–95 % of your maximum heart rate keep you near "
          "the most oxygen your body can use, and time there is what raises it. In a 2007 study, 4 × 4 "
          "minutes did more than the same work at threshold or easy; in one of 2013, 4 × 8 minutes at a "
          "slightly lower power brought the largest gains over seven weeks. A higher VO2max lifts the "
          "ceiling above your threshold. By the second half of each interval your breathing should be deep "
          "and hard. Once or twice a week at most.",
      join({warmUp(12), primer(3),
            repeat(
                count,
                steady(minutes * 60, power, "VO2max: start at the target, not above it. Hold on at the end."),
                steady(recovery * 60, 0.5)),
            coolDown(10)}));
}

Workout overUndersWorkout(int sets) {
  // One round is 120 + 60 s, and four rounds make the 12 minutes named in the title. Three sets
  // come to 36 minutes of work and two breaks of 6, or 48 minutes without warm-up, primer and
  // cool-down. The average power within a set is about 99 % of FTP, so the under minutes are no
  // real rest.
  return libraryWorkout(
      "overunders-" + text(sets) + "x12", "Over-unders " + text(sets) + " × 12 min",
      text(sets) +
          " sets of 12 minutes: 2 minutes at 95 % of FTP, 1 minute at 106 %, four times through, 6 minutes "
          "easy between sets. Why: the minute above threshold floods your legs with lactate, and in the two "
          "minutes just below it you clear it while you keep working. That is how a climb feels when its "
          "gradient changes, or when you answer an attack. You train your threshold, and how well you bear "
          "going over it.",
      join({warmUp(12), primer(3),
            alternatingSets(sets, steady(120, 0.95, "Under: just below threshold."),
                            steady(60, 1.06, "Over: push above it, then settle back without stopping.")),
            coolDown(8)}));
}

Workout climbSurgesWorkout(int blocks) {
  // The 160 s of climbing and 20 s of surge add up to 180 s, which gives the surge every 3 minutes
  // that the text promises. If one is changed, the other has to make up the difference, or the
  // sets are no longer 12 minutes. The surges lift the average of a set from 92 to about 97 % of
  // FTP.
  return libraryWorkout(
      "climbsurges-" + text(blocks) + "x12", "Climb with surges " + text(blocks) + " × 12 min",
      text(blocks) +
          " × 12 minutes at 92 % of FTP with a 20-second surge to 135 % every 3 minutes, 6 minutes easy "
          "between. Why: nobody rides a real climb at one power. A steeper ramp, a hairpin or another rider "
          "takes you well over threshold, and the climb goes on. Here you practise what comes after each "
          "effort: going back to climbing pace, not to easy.",
      join({warmUp(12), primer(3),
            alternatingSets(
                blocks, steady(160, 0.92, "Climbing pace, just under threshold."),
                steady(20, 1.35, "Surge: out of the saddle for 20 seconds, then straight back to pace.")),
            coolDown(8)}));
}

Workout lowCadenceWorkout(int count) {
  // The cadence of 58 lies inside the 55–60 rpm that the cue and the description name. Only the
  // efforts are given one; the recoveries leave it open for the easy spinning.
  return libraryWorkout(
      "lowcadence-" + text(count) + "x6", "Low-cadence climbs " + text(count) + " × 6 min",
      text(count) +
          " × 6 minutes at 88 % of FTP at 55–60 rpm, seated, with 4 minutes of easy spinning between. Best "
          "on a climb of 5 % or more. Why: on a steep climb you run out of gears and your cadence drops. "
          "Pushing that much torque smoothly from the saddle is a skill, and here you rehearse it at a "
          "controlled effort below threshold. To be honest, studies of low-cadence work disagree: take it "
          "as practice for steep roads, not as a short cut. Stop if your knees complain.",
      join({warmUp(12),
            repeat(count,
                   steady(360, 0.88, "Seated, 55–60 rpm. Still upper body, push over the top of the stroke.",
                          58),
                   steady(240, 0.5)),
            coolDown(8)}));
}

Workout thirtyFifteenWorkout() {
  const WorkoutStep on = steady(30, 1.25), off = steady(15, 0.5);
  // Same effort as on, but with the cue. Only the first set is built from it, so the later sets
  // don't repeat the instruction.
  const WorkoutStep firstOn = steady(30, 1.25, "30 on, 15 off. Smooth: sit, spin up, hold.");
  // A set is 13 × 45 s = 585 s, and its last effort ends after 570 s, the 9.5 minutes in the text.
  // As the last 15 s are ridden too, 195 easy seconds lie between the last effort of one set and
  // the first of the next.
  const WorkoutSteps rest = {steady(180, 0.45)}, set = repeat(13, on, off, LastRecovery::Ridden);
  return libraryWorkout(
      "vo2-30-15", "30 / 15s · 3 × 13",
      "Three sets of 13 × (30 seconds at 125 % of FTP, 15 seconds at 50 %) with 3 minutes easy between "
      "sets.\n\n"
      "Why: 15 seconds are too short for your breathing to come down. Your oxygen uptake stays very high "
      "for almost the whole 9.5-minute set, while your legs get just enough relief to go on. In studies of "
      "2015 and, with elite cyclists, of 2020, this format improved VO2max and 20–40 minute power more than "
      "the same time in 4 × 5-minute intervals. The first set feels easy. The third does not.",
      join({warmUp(12), primer(3), repeat(13, firstOn, off, LastRecovery::Ridden), rest, set, rest, set,
            coolDown(10)}));
}

Workout sprintWorkout() {
  // Written as a loop because each sprint is a free ride, whose cue should come up every time. Six
  // rounds of 30 + 240 s make 27 minutes.
  WorkoutSteps sprints;
  for (int i = 0; i < 6; ++i) {
    sprints.push_back(freeRide(30, "Sprint! All out for 30 seconds."));
    sprints.push_back(steady(240, 0.4));
  }
  // Index 1 is the first recovery, since sprints and recoveries alternate from 0. Setting the cue
  // after the loop gives it to that one alone.
  sprints[1].text = "Very easy. Keep the legs turning.";
  return libraryWorkout("sprint-6x30", "Sprint intervals 6 × 30 s",
                        "Six all-out sprints of 30 seconds with 4 minutes very easy between. There is no "
                        "target: give everything from the first pedal stroke, every time.\n\n"
                        "Why: in studies from 2005 to 2008, a few sessions of four to six such sprints "
                        "improved endurance, and the muscles' ability to use oxygen, about as much as far "
                        "longer steady training. It is a small dose with a large effect on your sprint and "
                        "your anaerobic capacity. Warm up well. Not more than twice a week, and not on the "
                        "day before another hard session.",
                        join({warmUp(15), primer(3), sprints, coolDown(6)}));
}

Workout openersWorkout() {
  // A sprint and its easy spin fill 3 minutes, 10 + 170 s. Joined twice below, the pair gives the
  // two sprints of the description, each with its recovery.
  const WorkoutSteps sprint = {freeRide(10, "Sprint 10 seconds."), steady(170, 0.5)};
  return libraryWorkout("openers-45", "Openers 45 min",
                        "Forty-five easy minutes with three 1-minute efforts at 110 % of FTP and two short "
                        "sprints. Ride it on the day before a test, an event or a big climb.\n\n"
                        "Why: after easy days your legs can feel flat. A few short efforts at race "
                        "intensity, with full recovery after each, keep them ready. It is the rule of every "
                        "taper in one ride: keep a little intensity, cut the volume.",
                        join({warmUp(12, 0.7),
                              {steady(480, 0.65)},
                              repeat(3, steady(60, 1.1, "One minute, brisk and smooth.", 100),
                                     steady(180, 0.5), LastRecovery::Ridden),
                              sprint,
                              sprint,
                              {steady(420, 0.62)},
                              coolDown(6)}));
}

Workout summitDayWorkout() {
  // The hour is an upper bound for a climb of unknown length, so it is a free ride and has no
  // target. This workout isn't part of the list in libraryWorkouts, and its id follows from its
  // name, not its title.
  return libraryWorkout(
      "test-climb", "Summit day",
      "A warm-up, then up to an hour without a target: your climb, at the best even pace you can ride. This "
      "is what the climbing plan was for.\n\n"
      "Kestrel Pass, Choestoe Gap and Owl Gap are waiting for you in the worlds, and a road of your own "
      "will do as well. If you would like a plan to ride against, set the pace coach. Start a little easier "
      "than feels right: the fastest climbs are ridden evenly.",
      join({warmUp(15),
            primer(2),
            {freeRide(3600, "Your climb. Even effort: the first third should feel too easy.")},
            coolDown(10)}));
}

const std::vector<Workout>& libraryWorkouts() {
  // Built on the first call and kept until the program ends, so the returned reference stays valid
  // and later calls cost nothing. A new entry needs arguments that give it an id of its own. The
  // pairs of numbers are count first, then minutes: vo2maxWorkout(5, 4) is five efforts of four
  // minutes.
  static const std::vector<Workout> workouts = {
      ftpTestWorkout(),     enduranceWorkout(60),    enduranceWorkout(90),    recoveryWorkout(),
      tempoWorkout(3, 15),  sweetSpotWorkout(3, 12), sweetSpotWorkout(3, 15), thresholdWorkout(2, 20),
      overUndersWorkout(3), vo2maxWorkout(5, 4),     vo2maxWorkout(4, 8),     thirtyFifteenWorkout(),
      sprintWorkout(),      lowCadenceWorkout(5),    climbSurgesWorkout(3),   openersWorkout()};
  return workouts;
}

}  // namespace pv
