#include "platform/clock.h"

#include <atomic>
#include <cmath>
#include <ctime>

#include "platform/clock_by_hand.h"

namespace platform {
namespace {

// Far outside of these years the C library still answers, with years that no file format can hold.
constexpr int firstYear = 1, lastYear = 9999;

std::time_t wholeSeconds(std::int64_t ms) {
  return ms / 1000 - (ms % 1000 < 0 ? 1 : 0);
}

std::int64_t nanoseconds(clockid_t clock) {
  timespec now{};
  clock_gettime(clock, &now);
  return std::int64_t{now.tv_sec} * 1'000'000'000 + now.tv_nsec;
}

// Nanoseconds; 0: the system's clock counts.
std::atomic<std::int64_t> steadyByHand, wallByHand;

std::optional<std::tm> brokenDown(std::int64_t ms) {
  const std::time_t seconds = wholeSeconds(ms);
  std::tm parts{};
  if (!localtime_r(&seconds, &parts)) return std::nullopt;
  if (parts.tm_year + 1900 < firstYear || parts.tm_year + 1900 > lastYear) return std::nullopt;
  return parts;
}

}  // namespace

double threadMs() {
  return static_cast<double>(nanoseconds(CLOCK_THREAD_CPUTIME_ID)) * 1e-6;
}

double realSeconds() {
  return static_cast<double>(nanoseconds(CLOCK_MONOTONIC)) * 1e-9;
}

std::int64_t nowNanoseconds() {
  const std::int64_t set = steadyByHand;
  return set ? set : nanoseconds(CLOCK_MONOTONIC);
}

double nowSeconds() {
  return static_cast<double>(nowNanoseconds()) * 1e-9;
}

double sleptSeconds() {
  if (steadyByHand) return 0;
  return static_cast<double>(nanoseconds(CLOCK_BOOTTIME) - nanoseconds(CLOCK_MONOTONIC)) * 1e-9;
}

std::int64_t nowMs() {
  const std::int64_t set = wallByHand;
  return (set ? set : nanoseconds(CLOCK_REALTIME)) / 1'000'000;
}

double wallMs() {
  return static_cast<double>(nowMs());
}
double wallSeconds() {
  return wallMs() / 1000;
}

// Always from the same second on: the last bit of a step decides when a simulated rider attacks. No machine has
// been up for so long, so the clock doesn't go back.
ClockByHand::ClockByHand(std::int64_t wallMs) {
  constexpr std::int64_t start = 100'000'000;
  steadyByHand = start * 1'000'000'000;
  wallByHand = wallMs * 1'000'000;
}

ClockByHand::~ClockByHand() {
  steadyByHand = wallByHand = 0;
}

void ClockByHand::pass(double seconds) {
  const std::int64_t passed = std::llround(seconds * 1e9);
  steadyByHand += passed;
  wallByHand += passed;
}

std::string utcNowText() {
  const std::time_t seconds = wholeSeconds(nowMs());
  std::tm parts{};
  char text[32];
  gmtime_r(&seconds, &parts);
  return {text, std::strftime(text, sizeof text, "%Y-%m-%dT%H:%M:%SZ", &parts)};
}

std::optional<LocalTime> toLocalTime(std::int64_t ms) {
  const auto parts = brokenDown(ms);
  if (!parts) return std::nullopt;
  return LocalTime{.year = parts->tm_year + 1900,
                   .month = parts->tm_mon + 1,
                   .day = parts->tm_mday,
                   .hour = parts->tm_hour,
                   .minute = parts->tm_min,
                   .second = parts->tm_sec,
                   .weekday = parts->tm_wday};
}

int utcOffsetMinutes(std::int64_t ms) {
  const auto parts = brokenDown(ms);
  return parts ? static_cast<int>(parts->tm_gmtoff / 60) : 0;
}

}  // namespace platform
