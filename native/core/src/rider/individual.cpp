/*
 * Gives each rider a look and habits of its own from a seed, then decides from the seed and the
 * time how it sits and when it glances aside. individualOf draws the fixed traits; postureOf and
 * glanceOf ask spanAt, which cuts time into spans and gives each a repeatable chance. Nothing is
 * stored between calls, so the same seed and moment give the same answer in any order of calls.
 * moveInto eases towards the wanted posture, and the caller keeps the current one.
 */
#include "pv/rider/individual.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <numbers>

#include "pv/base/random.h"
#include "pv/math/vector.h"
#include "pv/rider/look.h"

namespace pv {
namespace {

// Time in spans of a rider's own: which one it is, how far it has gone, and a number from 0 to 1 for it.
struct Span {
  double gone = 0, chance = 0;  // seconds since it began
};
Span spanAt(const Individual& rider, double seconds, double length, std::uint32_t purpose) {
  // The factor is 2 to the power of -32, so a 32-bit hash becomes a share of one length and riders
  // do not all change at once. With length 47 and a share of a half, second 30 moves to 53.5: span
  // 1, 6.5 seconds gone.
  const double shifted = seconds + length * hashMix(rider.seed, purpose) * 2.3283064365386963e-10;
  const double number = std::floor(shifted / length);
  RngState random = hashMix(rider.seed + purpose, seedFromNumber(number));
  return {shifted - number * length, nextUnit(random)};
}

}  // namespace

Individual individualOf(std::uint32_t seed) {
  constexpr std::int32_t hairColours[] = {0x17120F, 0x2A1D15, 0x3B2718, 0x54381F,
                                          0x7A5630, 0xA88552, 0x6E3B1F};
  // All traits come from one sequence of draws. Adding, removing or moving a draw changes the
  // later traits of existing seeds.
  RngState random = hashMix(seed, 0x51DE);
  const auto between = [&](double low, double high) { return low + (high - low) * nextUnit(random); };
  const auto oneOf = [&](const auto& list) {
    return list[static_cast<std::size_t>(nextUnit(random) * static_cast<double>(std::size(list)))];
  };
  Individual rider;
  rider.seed = seed;
  rider.height = static_cast<float>(between(0.94, 1.05));
  rider.girth = static_cast<float>(between(0.94, 1.07));
  const double tone = nextUnit(random);
  // Squaring favours the light end of the slider: a tone of 0.5 gives position 0.33, not 0.54.
  rider.skin = look::sliderToSkinTone(static_cast<float>(0.12 + 0.83 * tone * tone));
  rider.hair = tone > 0.75 ? hairColours[0] : oneOf(hairColours);
  if (nextUnit(random) < 0.4) rider.hairStyle = oneOf(othersHairStyles);
  rider.crankAngle = between(0, 2 * std::numbers::pi);
  rider.cadence = between(0.88, 1.1);
  rider.bend = static_cast<float>(between(-0.06, 0.14));
  rider.helmet = static_cast<std::int32_t>(nextUnit(random) * (1 + othersHelmets.size()));
  return rider;
}

Posture postureOf(const Individual& rider, const RidingMoment& moment) {
  constexpr double climb = 0.035, fast = 11;  // m/s
  const Span hands = spanAt(rider, moment.seconds, 47, 1), stand = spanAt(rider, moment.seconds, 38, 2);
  if (moment.pedalling && moment.grade > climb && moment.speed > 1.5) {
    // Steeper means longer on the pedals: 6.75 seconds at a grade of 0.06. The rider stands at the
    // start of a 38-second span, in about six spans of ten.
    const double stands = 6 + 30 * (moment.grade - climb);
    if (stand.chance < 0.6 && stand.gone < stands) return {.bend = -0.04f, .standing = 1};
    if (hands.chance > 0.55) return {.bend = -0.10f, .drops = -1};  // upright, to breathe
    return {.bend = rider.bend - 0.02f};
  }
  // Share of the spans spent low: 0.25 up to 11 m/s, 0.65 at 13 m/s and 0.85 at most.
  const double low = 0.25 + std::clamp((moment.speed - fast) / 5, 0.0, 0.6);
  if (hands.chance < low) return {.bend = rider.bend * 0.5f + 0.14f, .drops = 1};
  if (hands.chance > 0.75 && moment.speed < fast) return {.bend = -0.12f, .drops = -1};
  return {.bend = rider.bend};
}

Posture moveInto(const Posture& from, const Posture& wanted, double seconds) {
  // The share depends on the time passed, so many short steps end where one long step does. After
  // 0.35 seconds 63 percent of the way is done.
  const auto share = static_cast<float>(1 - std::exp(-seconds / 0.35));
  return {.bend = mix(from.bend, wanted.bend, share),
          .drops = mix(from.drops, wanted.drops, share),
          .standing = mix(from.standing, wanted.standing, share)};
}

double glanceOf(const Individual& rider, double seconds) {
  constexpr double lasts = 1.7;
  const Span span = spanAt(rider, seconds, 13, 3);
  if (span.gone > lasts || span.chance > 0.7) return 0;
  // The digits after the first decimal serve as a second random number: a chance of 0.23 gives 0.3
  // and so a reach of 0.53.
  const double far = 0.35 + 0.6 * std::fmod(span.chance * 10, 1),
               there = std::sin(std::numbers::pi * span.gone / lasts);
  // Chances below 0.35 go one way, those up to 0.7 the other. The sine is raised by half and cut
  // at 1, so the glance swings out, rests and swings back.
  return (span.chance < 0.35 ? far : -far) * std::min(1.0, 1.5 * there);
}

}  // namespace pv
