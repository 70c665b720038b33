/*
 * Estimates rolling resistance and drag from a recorded ride. Each steady sample becomes one
 * linear equation that sets the measured power against rolling, drag, climbing and acceleration,
 * and a least-squares fit over the equations gives the two coefficients. aeroSamples first picks
 * the usable records; fitAeroFromRide then builds the equations, solves them and reports the
 * typical error in watts.
 */
#include "pv/training/aero_fit.h"

#include <algorithm>
#include <cmath>

#include "pace_model.h"

namespace pv {
namespace {

constexpr std::size_t leastSamples = 120;

// One second as an equation: rolling × crr + drag × cda = rest.
struct Equation {
  double rolling = 0, drag = 0, rest = 0;
};

// The samples around each one for which near(a, b) holds.
struct Window {
  std::size_t first = 0, last = 0;
};

// Means over the samples within 40 m either way. Running sums make each mean one subtraction, and
// both ends of the window only move forward, which needs distances that do not fall.
std::vector<double> smoothAltitudes(std::span<const AeroSample> samples) {
  constexpr double around = 40;  // metres
  std::vector<double> sums(samples.size() + 1), smooth;
  for (std::size_t i = 0; i < samples.size(); ++i) sums[i + 1] = sums[i] + samples[i].altitude;
  Window window;
  for (std::size_t i = 0; i < samples.size(); ++i) {
    while (samples[window.first].distance < samples[i].distance - around) ++window.first;
    // Keeps the sample itself in its window, so the count divided by is at least 1.
    window.last = std::max(window.last, i);
    while (window.last + 1 < samples.size() &&
           samples[window.last + 1].distance <= samples[i].distance + around)
      ++window.last;
    smooth.push_back((sums[window.last + 1] - sums[window.first]) /
                     static_cast<double>(window.last + 1 - window.first));
  }
  return smooth;
}

// Steps outwards until 15 m are covered on each side, so inside a ride the span is 30 m or more.
// Where the recording begins or ends it can be shorter, and below 20 m the road counts as flat.
double gradientAt(std::span<const AeroSample> samples, const std::vector<double>& altitudes, std::size_t i) {
  constexpr double ahead = 15, leastSpan = 20;  // metres
  std::size_t a = i, b = i;
  while (a > 0 && samples[a].distance >= samples[i].distance - ahead) --a;
  while (b + 1 < samples.size() && samples[b].distance < samples[i].distance + ahead) ++b;
  const double span = samples[b].distance - samples[a].distance;
  return span >= leastSpan ? (altitudes[b] - altitudes[a]) / span : 0;
}

// Lies above the limit of 0.3 in equationsOf, so returning it drops the sample.
constexpr double unsteady = 9;

// Change of speed across three seconds each way: 6 s with a sample every second. A span of zero or
// above 8 s gives unsteady.
double accelerationAt(std::span<const AeroSample> samples, std::size_t i) {
  constexpr double around = 3, longest = 8;  // seconds; more is a pause of the recording
  std::size_t a = i, b = i;
  while (a > 0 && samples[i].t - samples[a].t < around) --a;
  while (b + 1 < samples.size() && samples[b].t - samples[i].t < around) ++b;
  const double span = samples[b].t - samples[a].t;
  return span > 0 && span <= longest ? (samples[b].speed - samples[a].speed) / span : unsteady;
}

std::vector<Equation> equationsOf(std::span<const AeroSample> samples, double massKg) {
  const std::vector<double> altitudes = smoothAltitudes(samples);
  std::vector<Equation> equations;
  for (std::size_t i = 0; i < samples.size(); ++i) {
    const AeroSample& s = samples[i];
    // The range is negated as a whole so that a NaN speed fails it too.
    if (!(s.speed >= 2 && s.speed <= 30 && s.power >= 20)) continue;
    const double gradient = gradientAt(samples, altitudes, i), acceleration = accelerationAt(samples, i);
    if (std::abs(gradient) > 0.25 || std::abs(acceleration) > 0.3) continue;
    const double theta = std::atan(gradient), weight = massKg * gravity;
    // The power spent on climbing and accelerating goes to the right-hand side, which leaves the
    // two unknowns on the left. With 80 kg at 10 m/s on the flat, rolling is 7848, so a crr of
    // 0.004 costs about 31 W.
    equations.push_back(
        {.rolling = std::cos(theta) * weight * s.speed,
         .drag = airDensityAt(s.altitude) * 0.5 * std::pow(s.speed, 3),
         .rest = s.power - std::sin(theta) * weight * s.speed - acceleration * s.speed * massKg});
  }
  return equations;
}

bool plausibleDrag(double cda) {
  return cda >= 0.15 && cda <= 0.7;
}

// By least squares: both unknowns where the ride can tell them apart, else the drag alone.
void solve(const std::vector<Equation>& equations, AeroFit& fit) {
  double rr = 0, dd = 0, rd = 0, zr = 0, zd = 0;
  for (const Equation& e : equations) {
    rr += e.rolling * e.rolling;
    dd += e.drag * e.drag;
    rd += e.rolling * e.drag;
    zr += e.rest * e.rolling;
    zd += e.rest * e.drag;
  }
  const double determinant = rr * dd - rd * rd;
  constexpr double rounding = 1e-9;  // of the products: at one speed on the flat nothing else is left
  if (std::abs(determinant) > rounding * rr * dd) {
    // Cramer's rule on the two normal equations. Both results have to be plausible, or neither is
    // used and the drag is fitted alone.
    const double crr = (zr * dd - zd * rd) / determinant, cda = (zd * rr - zr * rd) / determinant;
    if (crr >= 0.002 && crr <= 0.012 && plausibleDrag(cda)) {
      fit.crr = crr;
      fit.cda = cda;
      fit.ok = true;
      return;
    }
  }
  // With crr held at the value fit came in with, only one unknown is left. The -1 fails
  // plausibleDrag, so a sum of zero ends in the message below.
  const double cda = dd > 0 ? (zd - fit.crr * rd) / dd : -1;
  if (!plausibleDrag(cda)) {
    fit.message =
        "This ride does not give believable numbers (wind, drafting or braking). The standard values are "
        "kept.";
    return;
  }
  fit.cda = cda;
  // Success with a message: a message alone does not mean that the fit failed.
  fit.ok = true;
  fit.message =
      "This ride could not separate rolling resistance from drag, so rolling resistance was kept at 0.0040 "
      "and only the drag was "
      "measured. A ride with a slow climb and a fast flat on a calm day separates them.";
}

}  // namespace

// Negative power and altitudes of -1000 m or less count as missing. Dropping records leaves gaps
// in time, and accelerationAt rejects the samples beside the longer ones.
std::vector<AeroSample> aeroSamples(std::span<const FitSample> ride) {
  std::vector<AeroSample> samples;
  for (const FitSample& s : ride) {
    if (s.power < 0 || !s.hasSpeed || !s.hasDistance || s.altitude <= -1000) continue;
    samples.push_back({.t = s.t,
                       .power = double(s.power),
                       .speed = s.speed,
                       .distance = s.distance,
                       .altitude = s.altitude});
  }
  return samples;
}

AeroFit fitAeroFromRide(std::span<const AeroSample> samples, double massKg) {
  AeroFit fit;
  fit.totalSamples = static_cast<int>(samples.size());
  if (samples.size() < leastSamples || !(massKg > 0)) {
    fit.message = "The ride is too short to analyse (two minutes of riding with power at least).";
    return fit;
  }
  const std::vector<Equation> equations = equationsOf(samples, massKg);
  fit.usedSamples = static_cast<int>(equations.size());
  // Counted again because the filters of equationsOf may have left far fewer than the ride had.
  if (equations.size() < leastSamples) {
    fit.message = "Too little steady riding with power to analyse.";
    return fit;
  }
  solve(equations, fit);
  if (!fit.ok) return fit;
  // Root mean square of what the fitted coefficients leave unexplained, in watts since each
  // equation is in watts.
  double squares = 0;
  for (const Equation& e : equations) squares += std::pow(e.rest - fit.cda * e.drag - fit.crr * e.rolling, 2);
  fit.typicalErrorW = std::sqrt(squares / static_cast<double>(equations.size()));
  return fit;
}

}  // namespace pv
