/*
 * Looks for a trainer and sensors for a while, uses the ones named with --pair and prints a report
 * each second. The loop updates every 50 ms, reads the combined roles, passes on the slope and
 * prints events. Once a second it also lists the devices and takes up those that are meant. At the
 * end it asks for a stop and waits for it.
 */
#include "sensors/trainer_and_sensors.h"

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <optional>
#include <thread>

#include "platform/clock.h"
#include "platform/folders.h"
#include "platform/process.h"
#include "pv/base/file.h"
#include "pv/base/number.h"
#include "pv/base/text.h"
#include "shared/command.h"

namespace {

constexpr double massKg = 84;

std::string figure(const std::optional<double>& value, const char* unit) {
  return value ? pv::formatString("%.0f %s", *value, unit) : std::string("— ") + unit;
}

void printState(int second, const std::vector<pvw::DeviceView>& rows, const pvw::SensorRoles& roles) {
  std::printf("%3d s  %s, %s, %s%s%s\n", second, figure(roles.powerW, "W").c_str(),
              figure(roles.cadenceRpm, "rpm").c_str(), figure(roles.heartRateBpm, "bpm").c_str(),
              roles.powerLost ? ", power lost" : "",
              roles.control.empty() ? "" : (", steered by " + roles.control).c_str());
  for (const pvw::DeviceView& row : rows) {
    std::printf("       %-14s %-20s %-10s %s\n", row.id.c_str(), row.name.c_str(),
                pvw::statusName(row.status), row.use.empty() ? row.kinds.c_str() : row.use.c_str());
    if (!row.control.empty()) std::printf("       %-14s %s\n", "", row.control.c_str());
  }
}

void printEvents(const std::vector<std::string>& events) {
  for (const std::string& event : events) std::printf("       %s\n", event.c_str());
}

}  // namespace

int sensorsCommand(tools::Arguments& arguments) {
  platform::flushOutputByLine();
  const std::vector<std::string> pair = pv::splitText(arguments.option("--pair").value_or(""), ',');
  const auto forget = arguments.option("--forget");
  const auto grade = arguments.option("--grade");
  const double percent = pv::parseNumber(grade.value_or("0")).value_or(0);
  const double seconds = arguments.number("--for", 20);
  // "all" counts only as the first entry of the list.
  const auto isMeant = [&](const std::string& id) {
    return pair.front() == "all" || std::find(pair.begin(), pair.end(), id) != pair.end();
  };

  pvw::TrainerAndSensors sensors;
  sensors.start(pv::joinPath(platform::dataRoot(), "PelvantirData"));
  // Forgetting comes before using, so one id may be given to both options in the same run.
  if (forget) sensors.forget(*forget);
  for (const std::string& id : pair)
    if (pvw::isAntId(id)) sensors.use(id);  // also one that was never heard
  sensors.search();
  const double start = platform::nowSeconds();
  for (int printed = 0; printed < seconds;) {
    std::this_thread::sleep_for(std::chrono::milliseconds(50));
    sensors.update();
    const pvw::SensorRoles roles = sensors.read();
    // Percent becomes a fraction: 5 is sent as 0.05. Without --grade no slope is sent.
    if (grade) sensors.setGrade(percent / 100, massKg);
    printEvents(sensors.takeEvents());
    // The work above runs on each pass, the report below only when the next second is full: after
    // three reports it waits for 4 s.
    if (platform::nowSeconds() - start < printed + 1) continue;
    const std::vector<pvw::DeviceView> rows = sensors.devices();
    if (!sensors.status().empty()) std::printf("       %s\n", sensors.status().c_str());
    // Repeated with each report, so that a device found late is still taken up.
    for (const pvw::DeviceView& row : rows)
      if (!row.wanted && isMeant(row.id)) sensors.use(row.id);
    // The rows were fetched before use was called, so a newly chosen device shows its change in
    // the next report at the earliest.
    printState(++printed, rows, roles);
  }
  sensors.askToStop();
  // Waits until a deadline 10 s ahead; events that came up while stopping are printed after it.
  sensors.joinUntil(platform::nowSeconds() + 10);
  printEvents(sensors.takeEvents());
  return 0;
}
