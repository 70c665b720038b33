#include "sensors/sensors.h"

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <thread>

#include "platform/clock.h"
#include "platform/folders.h"
#include "platform/process.h"
#include "pv/base/file.h"
#include "pv/base/number.h"
#include "pv/base/text.h"
#include "sensors/ant_sensors.h"
#include "shared/command.h"

namespace {

constexpr double massKg = 84;

std::string figure(bool present, double value, const char* unit) {
  return present ? pv::formatString("%.0f %s", value, unit) : std::string("— ") + unit;
}

void printState(int second, const std::vector<pvw::DeviceView>& rows, const pvw::SensorRoles& roles) {
  std::printf("%3d s  %s, %s, %s%s%s\n", second, figure(roles.hasPower, roles.power, "W").c_str(),
              figure(roles.hasCadence, roles.cadence, "rpm").c_str(),
              figure(roles.hasHeartRate, roles.heartRate, "bpm").c_str(),
              roles.powerLost ? ", power lost" : "",
              roles.control.empty() ? "" : (", steered by " + roles.control).c_str());
  for (const pvw::DeviceView& row : rows) {
    std::printf("       %-14s %-20s %-10s %s\n", row.id.c_str(), row.name.c_str(), row.status.c_str(),
                row.use.empty() ? row.kinds.c_str() : row.use.c_str());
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
  const auto isMeant = [&](const std::string& id) {
    return pair.front() == "all" || std::find(pair.begin(), pair.end(), id) != pair.end();
  };

  pvw::Sensors sensors;
  pvw::AntSensors ant;
  const std::string folder = pv::joinPath(platform::dataRoot(), "PelvantirData");
  sensors.start(pv::joinPath(folder, "sensors.json"));
  ant.start(pv::joinPath(folder, "ant-sensors.json"));
  const auto pairWith = [&](const std::string& id) {
    pvw::isAntId(id) ? ant.connect(id) : sensors.connect(id);
  };
  if (forget) pvw::isAntId(*forget) ? ant.disconnect(*forget) : sensors.disconnect(*forget);
  for (const std::string& id : pair)
    if (pvw::isAntId(id)) ant.connect(id);  // also one that was never heard
  sensors.scan(true);
  const double start = platform::nowSeconds();
  for (int printed = 0; printed < seconds;) {
    std::this_thread::sleep_for(std::chrono::milliseconds(50));
    pvw::SensorRoles roles = sensors.roles();
    if (grade) sensors.setGrade(percent / 100, massKg);
    if (grade && roles.control.empty()) ant.setGrade(percent / 100, massKg);
    roles.mergeFrom(ant.reading());
    printEvents(sensors.takeEvents());
    printEvents(ant.takeEvents());
    if (platform::nowSeconds() - start < printed + 1) continue;
    auto rows = sensors.devices();
    if (rows.empty()) std::printf("       Bluetooth: %s\n", sensors.radioState().c_str());
    if (const std::string problem = ant.problemMessage(); !problem.empty())
      std::printf("       %s\n", problem.c_str());
    const auto antRows = ant.devices();
    rows.insert(rows.end(), antRows.begin(), antRows.end());
    for (const pvw::DeviceView& row : rows)
      if (!row.wanted && isMeant(row.id)) pairWith(row.id);
    printState(++printed, rows, roles);
  }
  sensors.flatten();
  sensors.stop();
  ant.stop();
  printEvents(sensors.takeEvents());
  printEvents(ant.takeEvents());
  return 0;
}
