#include "pv/stage/animals.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "pv/base/number.h"

namespace pv::animals {
namespace {

constexpr std::size_t rowFloats = 16;
constexpr double standing = 0.5;  // metres of path below which an animal stays where it is
constexpr double pi = std::numbers::pi;

std::int32_t rounded(float value) {
  return std::isfinite(value) ? toInt32(std::round(value)) : 0;
}

double fraction(double value) {
  return value - std::floor(value);
}

double smooth(double t) {
  const double c = std::clamp(t, 0.0, 1.0);
  return c * c * (3 - 2 * c);
}

const Species& speciesOf(const Animal& animal) {
  const auto index = static_cast<std::size_t>(animal.species);
  return species()[animal.species >= 0 && index < species().size() ? index : 0];
}

// The height of the path, which reaches beyond its ends by the length of a body's half.
double heightAt(const Animal& animal, double reach, double along) {
  const double whole = 2 * reach + animal.length;
  if (!(whole > 1e-9)) return animal.ground[2];
  const double q = (along + reach) / whole * 4;
  if (!(q > 0)) return animal.ground[0];
  if (q >= 4) return animal.ground[4];
  const auto i = static_cast<std::size_t>(q);
  return animal.ground[i] + (animal.ground[i + 1] - animal.ground[i]) * (q - std::floor(q));
}

// A pause at an end of the path: the animal turns round in place, then grazes. Answers how much of the half
// turn is done.
double pauseAt(const Species& kind, double seconds, Pose& pose) {
  pose.walking = seconds < kind.turnSeconds;
  pose.clipPhase = fraction(pose.walking ? kind.walkSpeedMps * seconds * 0.5 / kind.strideM
                                         : (seconds - kind.turnSeconds) / kind.grazeSeconds);
  return smooth(seconds / kind.turnSeconds);
}

// Fills all but the position; answers how far along its path the animal is.
double pace(const Animal& animal, const Species& kind, double seconds, Pose& pose) {
  const double walkSeconds = animal.length / kind.walkSpeedMps;
  const double period = 2 * (walkSeconds + animal.pause);
  const double now = fraction(seconds / period + animal.phase) * period;
  const double there = animal.pause + walkSeconds;
  if (now < animal.pause) {
    pose.yaw = animal.heading + (1 - pauseAt(kind, now, pose)) * pi;
    return 0;
  }
  if (now >= there && now < there + animal.pause) {
    pose.yaw = animal.heading + pauseAt(kind, now - there, pose) * pi;
    return animal.length;
  }
  const bool back = now >= there;
  const double walked = (now - animal.pause - (back ? there : 0)) * kind.walkSpeedMps;
  pose.yaw = animal.heading + (back ? pi : 0);
  pose.walking = true;
  pose.clipPhase = fraction(walked / kind.strideM);
  return back ? animal.length - walked : walked;
}

}  // namespace

std::span<const Species> species() {
  static constexpr Species table[] = {{"elk-bull", 1.1, 2.2, 6.0, 2.5, 3.0},
                                      {"elk-cow", 1.1, 2.0, 5.5, 2.2, 2.6},
                                      {"goat", 0.6, 1.1, 4.5, 1.5, 2.0},
                                      {"grizzly", 0.9, 1.9, 7.0, 2.0, 3.2}};
  return table;
}

std::vector<Animal> readRows(std::span<const float> rows) {
  std::vector<Animal> animals;
  for (; rows.size() >= rowFloats; rows = rows.subspan(rowFloats)) {
    Animal animal;
    animal.species = rounded(rows[0]);
    if (animal.species < 0 || static_cast<std::size_t>(animal.species) >= species().size()) continue;
    animal.x = rows[1], animal.z = rows[2];
    animal.heading = rows[3];
    animal.length = rows[4];
    std::copy_n(rows.begin() + 5, 5, animal.ground.begin());
    animal.scale = rows[10], animal.phase = rows[11], animal.pause = rows[12];
    animals.push_back(animal);
  }
  return animals;
}

Pose poseAt(const Animal& animal, double seconds) {
  const Species& kind = speciesOf(animal);
  Pose pose;
  double along = 0;
  if (animal.length < standing) {
    pose.yaw = animal.heading;
    pose.clipPhase = fraction(seconds / kind.grazeSeconds + animal.phase);
  } else {
    along = pace(animal, kind, seconds, pose);
  }
  pose.x = animal.x + std::sin(animal.heading) * along;
  pose.z = animal.z + std::cos(animal.heading) * along;
  // The lower foot decides: none hangs in the air on a slope.
  const double reach = 0.4 * kind.bodyLengthM * animal.scale;
  pose.y = std::min(heightAt(animal, reach, along + reach), heightAt(animal, reach, along - reach));
  return pose;
}

int clipFrame(double clipPhase, int frames) {
  return frames < 1 ? 0 : std::clamp(toInt32(std::floor(frames * clipPhase)), 0, frames - 1);
}

}  // namespace pv::animals
