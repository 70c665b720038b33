#include "sensors/ant_sensors.h"
#include "sensors/trainer_and_sensors.h"

#include <stdlib.h>

#include <cmath>
#include <cstdio>

#include "pv/base/file.h"
#include "pv/base/json.h"
#include "pv/base/text.h"
#include "pv/ride/ride.h"
#include "pv/route/route_line.h"
#include "ride/hud_model.h"
#include "ride/ride_session.h"
#include "support.h"
#include "wait.h"

namespace {

using support::within;

// The simulated stick as a program of its own. It reads commands and writes what the trainer is told.
class Stick {
 public:
  Stick(const support::TemporaryHome& home, const std::string& devices) : told_(home.file("told.txt")) {
    const std::string link = home.file("stick");
    setenv("PELVANTIR_ANT_PORT", link.c_str(), 1);
    EXPECT_TRUE(pv::writeFile(told_, ""));  // without the words of the stick before
    const std::string script = support::sourceFolder() + "/tests/standin/ant_stick.py";
    input_ =
        popen(("python3 '" + script + "' --devices " + devices + " --link '" + link + "' > '" + told_ + "'")
                  .c_str(),
              "w");
    EXPECT_TRUE(within([&] { return !lines().empty(); }));
  }
  ~Stick() { unplug(); }
  void say(const char* command) {
    std::fprintf(input_, "%s\n", command);
    std::fflush(input_);
  }
  void unplug() {
    if (!input_) return;
    say("unplug");
    pclose(std::exchange(input_, nullptr));
  }
  std::vector<std::string> lines() const {
    pv::Bytes bytes;
    if (!pv::readFile(told_, bytes)) return {};
    return pv::splitText(pv::trimText(std::string(bytes.begin(), bytes.end())), '\n');
  }
  std::string last() const { return lines().empty() ? "" : lines().back(); }

 private:
  std::string told_;
  std::FILE* input_;
};

TEST(ant_sensors, aWholeRide) {
  support::TemporaryHome home;
  const std::string remembered = home.file("ant-sensors.json");
  auto stick = std::make_unique<Stick>(home, "trainer:4321,strap:1234");
  pvw::AntSensors sensors;
  sensors.connect("ant:17:4321");
  sensors.connect("ant:120:1234");
  sensors.start(remembered);
  double grade = 0.05;
  const auto rides = [&] {
    sensors.setGrade(grade, 84);
    const pvw::SensorRoles roles = sensors.reading();
    return roles.powerW == 200 && roles.cadenceRpm == 90 && roles.heartRateBpm == 140 &&
           roles.control == "FE-C";
  };
  EXPECT_TRUE(within([&] { return rides() && stick->last() == "grade 5.00"; })) << stick->last();
  EXPECT_EQ(stick->lines().at(1), "user 75.00 kg");
  EXPECT_EQ(sensors.slopeStatus(), 1);

  stick->say("noise");  // what is damaged costs nothing but itself
  stick->say("refuse 20");
  grade = 0.06;
  EXPECT_TRUE(within([&] { return rides() && stick->last() == "grade 6.00"; })) << stick->last();
  std::string events;
  const auto reported = [&](const char* event) {
    for (const std::string& line : sensors.takeEvents()) events += line + "\n";
    return events.find(event) != std::string::npos;
  };
  EXPECT_TRUE(reported("control-stuck-reopen")) << events;

  stick->unplug();
  EXPECT_TRUE(within([&] { return reported("stick-lost"); })) << events;
  stick = std::make_unique<Stick>(home, "trainer:4321,strap:1234");
  EXPECT_TRUE(within([&] { return rides() && stick->last() == "grade 6.00"; })) << stick->last();

  sensors.stop();
  EXPECT_TRUE(within([&] { return stick->last() == "grade 0.00"; })) << stick->last();
  pv::Bytes file;
  ASSERT_TRUE(pv::readFile(remembered, file));
  EXPECT_EQ(pv::Json::parse(file.data(), file.size())["devices"].size(), 2u);
  unsetenv("PELVANTIR_ANT_PORT");
}

// Beside a Bluetooth trainer a connected ANT+ one could not be chosen.
TEST(ant_sensors, theTrainerThatWasClickedLastIsRiddenWith) {
  const support::TemporaryHome home;
  Stick stick(home, "trainer:4321");
  stick.say("watts 250");
  setenv("PELVANTIR_RADIO", "trainer:200", 1);
  const std::string ant = "ant:17:4321";
  std::string bluetooth;
  auto sensors = std::make_unique<pvw::TrainerAndSensors>();
  const auto watts = [&](double expected) {
    return within([&] {
      sensors->update();
      const pvw::SensorRoles roles = sensors->read();
      sensors->setGrade(0.05, 84);
      return roles.powerW && std::abs(*roles.powerW - expected) < 1;
    });
  };
  const auto use = [&](const std::string& id) {
    for (const pvw::DeviceView& device : sensors->devices())
      if (device.id == id) return device.use;
    return std::string("not listed");
  };
  sensors->averagePower(false);
  sensors->start(home.path());
  sensors->search();
  ASSERT_TRUE(within([&] {
    sensors->update();
    for (const pvw::DeviceView& device : sensors->devices())
      if (!pvw::isAntId(device.id)) bluetooth = device.id;
    return !bluetooth.empty() && use(ant) != "not listed";
  }));
  sensors->use(ant);
  EXPECT_TRUE(watts(250));
  sensors->use(bluetooth);
  EXPECT_TRUE(watts(200)) << "the first Bluetooth trainer goes before ANT+";
  EXPECT_TRUE(within([&] { return sensors->update(), use(ant) == "Not used — another trainer is in use"; }))
      << use(ant);

  sensors->use(ant);
  EXPECT_TRUE(watts(250));
  EXPECT_TRUE(within([&] { return watts(250) && stick.last() == "grade 5.00"; })) << stick.last();
  EXPECT_TRUE(within([&] {
    return sensors->update(), use(bluetooth) == "Not used — another trainer is in use";
  })) << use(bluetooth);

  sensors = std::make_unique<pvw::TrainerAndSensors>();  // the next start
  sensors->averagePower(false);
  sensors->start(home.path());
  EXPECT_TRUE(within([&] {
    return use(bluetooth) == "Not used — another trainer is in use" || (sensors->update(), false);
  }));
  EXPECT_TRUE(watts(250));
  sensors->use(bluetooth);
  EXPECT_TRUE(watts(200));

  sensors->forget(bluetooth);
  stick.unplug();
  sensors = std::make_unique<pvw::TrainerAndSensors>();
  sensors->start(home.path());
  EXPECT_TRUE(within([&] { return sensors->update(), use(ant) != "not listed"; }));
  EXPECT_FALSE(sensors->hasTrainer()) << "nobody can hear it without the stick";
  unsetenv("PELVANTIR_RADIO");
  unsetenv("PELVANTIR_ANT_PORT");
}

struct RideWithSensors {
  RideWithSensors(const support::TemporaryHome& home, const char* radio) {
    setenv("PELVANTIR_RADIO", radio, 1);
    sensors.use("ant:17:4321");
    sensors.start(home.path());
    session.sensors = &sensors;
    ride.paused = true;
  }
  ~RideWithSensors() { unsetenv("PELVANTIR_RADIO"); }

  bool comesTo(pv::PowerFrom from, const std::string& awaited) {
    return within([&] {
      sensors.update();
      session.readSensors(ride, {}, {});
      model.fill(session, ride, {});
      return model.hud.power.from == from && model.hud.power.awaited == awaited;
    });
  }

  pvw::TrainerAndSensors sensors;
  pvw::RideSession session;
  pv::Ride ride;
  pvw::HudModel model;
};

// "Connect a trainer", the rider read, as if he had none.
TEST(ant_sensors, aRideWaitsForAStickThatWasUnplugged) {
  const support::TemporaryHome home;
  Stick stick(home, "trainer:4321");
  RideWithSensors riding(home, "strap");
  EXPECT_TRUE(riding.comesTo(pv::PowerFrom::trainer, ""));
  stick.unplug();
  EXPECT_TRUE(within([&] { return riding.sensors.update(), !riding.sensors.awaitedPower(); }));
  EXPECT_TRUE(riding.comesTo(pv::PowerFrom::lost, "Smart trainer (FE-C) 4321"))
      << riding.model.hud.power.awaited;
  unsetenv("PELVANTIR_ANT_PORT");
}

// "Pelvantir is trying to reconnect it", read who had just forgotten his trainer, and had another one years ago.
TEST(ant_sensors, aRideDoesNotWaitForWhatItNeverHeard) {
  const support::TemporaryHome home;
  RideWithSensors riding(home, "trainer:200");
  riding.sensors.search();
  EXPECT_TRUE(within([&] { return riding.sensors.update(), riding.sensors.devices().size() == 2; }));
  const std::string trainer = riding.sensors.devices().front().id;
  riding.sensors.use(trainer);
  EXPECT_TRUE(riding.comesTo(pv::PowerFrom::trainer, ""));
  riding.sensors.forget(trainer);
  EXPECT_TRUE(riding.comesTo(pv::PowerFrom::lost, "")) << riding.model.hud.power.awaited;
}

}  // namespace
