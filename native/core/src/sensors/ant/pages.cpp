#include "pv/sensors/ant/pages.h"

#include <numbers>

namespace pv::ant {
namespace {

constexpr int repeatsBeforeStill = 12;
constexpr std::uint8_t noCadence = 0xFF;

// Counters start again at 0: only the difference in their own width means something.
std::uint16_t since(std::uint16_t now, std::uint16_t before) {
  return static_cast<std::uint16_t>(now - before);
}
std::uint8_t since(std::uint8_t now, std::uint8_t before) {
  return static_cast<std::uint8_t>(now - before);
}

PowerValues powerOnly(const Page& page, PowerState& state) {
  const std::uint8_t events = page[1];
  const std::uint16_t accumulated = number16(page, 4);
  if (!state.powerValid) {
    state.averagePower = number16(page, 6);
    state.staleCount = 0;
  } else if (events != state.eventCount) {
    state.averagePower =
        static_cast<double>(since(accumulated, state.accumulatedPower)) / since(events, state.eventCount);
    state.staleCount = 0;
  } else {
    ++state.staleCount;
  }
  state.eventCount = events;
  state.accumulatedPower = accumulated;
  state.powerValid = true;

  const bool turning = state.staleCount < repeatsBeforeStill;
  PowerValues values;
  values.power = turning ? state.averagePower : 0;
  if (page[3] != noCadence) values.cadence = turning ? page[3] : 0;
  return values;
}

PowerValues torque(const Page& page, PowerState& state) {
  constexpr double wattsPerUnit = 128 * std::numbers::pi;  // 2π · (1/32 Nm) / (1/2048 s)
  constexpr double rpmPerUnit = 60 * 2048;
  const std::uint8_t events = page[1];
  const std::uint16_t period = number16(page, 4), accumulated = number16(page, 6);
  PowerValues values;
  if (state.torqueValid && events == state.torqueEventCount) {
    if (++state.torqueStaleCount >= repeatsBeforeStill) values.power = values.cadence = 0;
  } else if (state.torqueValid) {
    state.torqueStaleCount = 0;
    if (const double time = since(period, state.period); time > 0) {
      values.power = since(accumulated, state.accumulatedTorque) * wattsPerUnit / time;
      const bool atTheCrank = page[0] == 0x12;
      if (atTheCrank) values.cadence = since(events, state.torqueEventCount) * rpmPerUnit / time;
    }
  }
  if (!values.cadence && page[3] != noCadence && state.torqueStaleCount < repeatsBeforeStill)
    values.cadence = page[3];
  state.torqueEventCount = events;
  state.period = period;
  state.accumulatedTorque = accumulated;
  state.torqueValid = true;
  return values;
}

}  // namespace

PowerValues decodePowerPage(const Page& page, PowerState& state) {
  if (page[0] == 0x10) return powerOnly(page, state);
  if (page[0] == 0x11 || page[0] == 0x12) return torque(page, state);
  return {};
}

std::optional<double> decodeCadence(std::uint16_t eventTime, std::uint16_t revolutions, CadenceState& state) {
  constexpr double fastest = 250;  // rpm; more is a disturbed page
  std::optional<double> cadence;
  if (state.valid && eventTime == state.lastEventTime) {
    cadence = ++state.staleCount < repeatsBeforeStill ? state.cadence : 0;
  } else if (state.valid) {
    state.staleCount = 0;
    const double found =
        since(revolutions, state.lastRevolutions) * 61440.0 / since(eventTime, state.lastEventTime);
    if (found < fastest) state.cadence = found;
    cadence = state.cadence;
  }
  state.lastEventTime = eventTime;
  state.lastRevolutions = revolutions;
  state.valid = true;
  return cadence;
}

}  // namespace pv::ant
