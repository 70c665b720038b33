#include "pv/sky/time_of_day.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace pv::sky {

namespace {

constexpr double sampleMs = 10 * minuteMs;

double wholeMs(double instant) {
  return std::floor(instant + 0.5);
}

// The moment between two samples on either side of a height.
double crossing(double from, double height, bool rising, const Place& place) {
  double low = from, high = from + sampleMs;
  for (int i = 0; i < 10; i++) {
    const double middle = (low + high) / 2;
    ((sunAltitude(middle, place) >= height) == rising ? high : low) = middle;
  }
  return wholeMs((low + high) / 2);
}

TimeLapse lapseBetween(double start, double end, const Place& place) {
  TimeLapse out;
  out.start = start;
  out.end = end;
  const double difference = end - start;
  const int steps = std::max(1, static_cast<int>(std::ceil(std::abs(difference) / (5 * minuteMs))));
  out.step = difference / steps;
  out.realSeconds.reserve(static_cast<std::size_t>(steps) + 1);
  out.realSeconds.push_back(0);
  double before = sunAltitude(start, place);
  for (int i = 1; i <= steps; i++) {
    const double after = sunAltitude(start + i * out.step, place);
    const double height = (before + after) / 2, skySeconds = std::abs(out.step) / 1000;
    double real = 0;
    if (skySeconds > 0) {
      const double twilight = smoothstep(-15, -12, height) * (1 - smoothstep(6, 9, height));
      const double colourful = smoothstep(-10.5, -9, height) * (1 - smoothstep(3, 4.5, height));
      const double pace = std::abs(after - before) / skySeconds * twilight / (0.2 - 0.128 * colourful);
      real = std::max(1.0 / 1800, pace) * skySeconds;
    }
    out.realSeconds.push_back(out.realSeconds.back() + real);
    before = after;
  }
  out.duration = out.realSeconds.back();
  out.ramp = std::min(out.duration / 3, 3.0);
  return out;
}

}  // namespace

SunDay sunDay(double instant, const Place& place) {
  const double local = instant + place.longitude / 15 * hourMs;
  const double start = instant - (local - std::floor(local / dayMs) * dayMs);
  std::array<double, 145> heights;
  for (std::size_t i = 0; i < heights.size(); i++) {
    heights[i] = sunAltitude(start + static_cast<double>(i) * sampleMs, place);
  }
  SunDay day;
  day.noon = start + static_cast<double>(std::max_element(heights.begin(), heights.end()) - heights.begin()) *
                         sampleMs;
  const auto find = [&](double height) {
    SunEvents events;
    for (std::size_t i = 0; i + 1 < heights.size(); i++) {
      const bool rising = heights[i] < height;
      if (rising == (heights[i + 1] < height)) continue;
      std::optional<double>& event = rising ? events.dawn : events.dusk;
      if (!event) event = crossing(start + static_cast<double>(i) * sampleMs, height, rising, place);
    }
    return events;
  };
  day.horizon = find(-0.833);
  day.civil = find(-6);
  return day;
}

double presetTime(std::string_view name, double instant, const Place& place) {
  const SunDay day = sunDay(instant, place);
  const double noon = day.noon;
  const double sunrise = day.horizon.dawn.value_or(noon - 6 * hourMs);
  const double sunset = day.horizon.dusk.value_or(noon + 6 * hourMs);
  if (name == "morning") return wholeMs(std::min(sunrise + 2 * hourMs, noon - hourMs));
  if (name == "midday") return noon;
  if (name == "afternoon") return wholeMs(noon + std::min(0.55 * (sunset - noon), 3.5 * hourMs));
  if (name == "golden") return wholeMs(std::max(noon + 0.8 * (sunset - noon), sunset - 50 * minuteMs));
  if (name == "dusk") {
    return wholeMs(day.civil.dusk ? (sunset + *day.civil.dusk) / 2 + 6 * minuteMs : sunset + 25 * minuteMs);
  }
  if (name == "night") return noon + 12 * hourMs;
  return instant;
}

double minSunAltitude(double a, double b, const Place& place) {
  const double first = std::min(a, b), span = std::abs(b - a);
  const int steps = std::max(1, static_cast<int>(std::ceil(span / sampleMs)));
  double least = 90;
  for (int i = 0; i <= steps; i++) {
    least = std::min(least, sunAltitude(first + static_cast<double>(i) / steps * span, place));
  }
  return least;
}

double targetTime(std::string_view name, double skyNow, double actualNow, const Place& place) {
  std::optional<double> next, previous;
  for (int day = -1; day <= 2; day++) {
    const double candidate =
        name == "actual" ? actualNow + day * dayMs : presetTime(name, skyNow + day * dayMs, place);
    if (std::abs(candidate - skyNow) <= minuteMs) return candidate;
    if (candidate > skyNow) {
      next = std::min(next.value_or(candidate), candidate);
    } else {
      previous = std::max(previous.value_or(candidate), candidate);
    }
  }
  // A sky that ran days ahead of the clock has nothing after it.
  if (!next) return actualNow;
  const bool back = previous && skyNow - *previous <= 12 * hourMs &&
                    minSunAltitude(skyNow, *next, place) < 0 && minSunAltitude(*previous, skyNow, place) > 0;
  return back ? *previous : *next;
}

TimeLapse timeLapse(double start, double end, const Place& place, double rate) {
  const TimeLapse first = lapseBetween(start, end, place);
  // It lands where the clock will be by then.
  return rate > 0 ? lapseBetween(start, end + first.duration * 1000 * rate, place) : first;
}

double timeLapseAt(const TimeLapse& lapse, double elapsed) {
  const double duration = lapse.duration, ramp = lapse.ramp;
  if (elapsed >= duration) return lapse.end;
  if (elapsed <= 0) return lapse.start;
  // Speeds up, cruises and slows down, over the same length.
  const double speed = duration / (duration - ramp);
  double at = speed * (elapsed - ramp / 2);
  if (elapsed < ramp) at = speed * elapsed * elapsed / (2 * ramp);
  if (elapsed > duration - ramp) {
    at = duration - speed * (duration - elapsed) * (duration - elapsed) / (2 * ramp);
  }
  const std::vector<double>& times = lapse.realSeconds;
  const auto after = std::upper_bound(times.begin() + 1, times.end() - 1, at);
  const double from = *(after - 1), to = *after;
  const double part = to > from ? (at - from) / (to - from) : 0;
  return lapse.start + (static_cast<double>(after - 1 - times.begin()) + part) * lapse.step;
}

}  // namespace pv::sky
