/*
 * Runs the real Sensors against a played Bluetooth daemon and checks that a trainer is found,
 * comes back after a drop-out and is taken up again from the file of known devices. Results come
 * in the background, so the tests poll with within() instead of expecting them at once. A crash is
 * played by a forked child that exits without letting go of its device.
 */
#include <sys/wait.h>
#include <unistd.h>

#include "played_bluetoothd.h"
#include "pv/base/file.h"
#include "sensors/sensors.h"
#include "support.h"
#include "wait.h"

namespace {

using support::within;

// The whole way of a real trainer: message bus, threads and the clock are the true ones.
TEST(sensors_bluez, aTrainerThatDropsOutComesBackByItself) {
  PlayedBluetoothd bluetoothd(pv::Json::parse(
      R"({"devices": [{"id": "C0DE00000001", "name": "Test trainer", "services": ["ftms"], "watts": 200,
                       "events": [{"t": 3, "do": "drop", "for": 1}]}]})"));
  pvw::Sensors sensors;
  sensors.start("");
  sensors.scan();
  ASSERT_TRUE(within([&] { return !sensors.devices().empty(); }));
  EXPECT_EQ(sensors.radioState(), "on");
  EXPECT_EQ(sensors.devices()[0].name, "Test trainer");
  EXPECT_EQ(sensors.devices()[0].kinds, "trainer");

  sensors.connect("C0DE00000001");
  const auto status = [&] { return sensors.devices()[0].status; };
  const auto rides = [&] {
    // Said anew with each poll, so the slope also reaches the trainer after it has come back.
    sensors.setGrade(0.05, 84);
    const pvw::SensorRoles roles = sensors.roles();
    const bool toldTheSlope = sensors.devices()[0].control.find("801101") != std::string::npos;
    return status() == pvw::LinkStatus::connected && roles.powerW && roles.control == "FTMS" && toldTheSlope;
  };
  EXPECT_TRUE(within(rides)) << sensors.devices()[0].control;
  // The loss must be seen in between, or the second wait for a ride could pass on the first
  // connection.
  EXPECT_TRUE(within([&] { return status() == pvw::LinkStatus::lost; }));
  EXPECT_TRUE(within(rides)) << sensors.devices()[0].control;

  bluetoothd.switchOff();
  EXPECT_TRUE(within([&] { return sensors.radioState() == "off"; }));
}

// No phone found it any more, and no later run let it go.
TEST(sensors_bluez, aTrainerThatACrashedRunHeldIsLetGoByTheNext) {
  const support::TemporaryHome home;
  ASSERT_TRUE(pv::writeFile(home.file("sensors.json"), R"({"devices": [{"id": "C0DE00000001"}]})"));
  const PlayedBluetoothd bluetoothd(
      pv::Json::parse(R"({"devices": [{"id": "C0DE00000001", "services": ["ftms"], "watts": 200}]})"));
  const auto rides = [&](pvw::Sensors& sensors) {
    sensors.start(home.file("sensors.json"));
    return within([&] { return sensors.roles().powerW.has_value(); });
  };
  const pid_t crashing = fork();
  if (crashing == 0) {
    pvw::Sensors sensors;
    _exit(rides(sensors) ? 0 : 1);  // without its destructors
  }
  int end = -1;
  ASSERT_EQ(waitpid(crashing, &end, 0), crashing);
  // 0 stands for a normal exit with status 0, so the child did receive power before it ended.
  ASSERT_EQ(end, 0);
  ASSERT_TRUE(bluetoothd.holdsADevice());
  {
    // The block ends this run in the proper way, and its destructors have to free the device for
    // the check below.
    pvw::Sensors sensors;
    EXPECT_TRUE(rides(sensors));
  }
  EXPECT_TRUE(within([&] { return !bluetoothd.holdsADevice(); }));
}

TEST(sensors_bluez, aKnownTrainerRidesAsSoonAsItIsHeard) {
  const support::TemporaryHome home;
  ASSERT_TRUE(pv::writeFile(home.file("sensors.json"), R"({"devices": [{"id": "C0DE00000001"}]})"));
  PlayedBluetoothd bluetoothd(
      pv::Json::parse(R"({"devices": [{"id": "C0DE00000001", "services": ["ftms"], "watts": 200}]})"));
  pvw::Sensors sensors;
  // Neither scan() nor connect() is called: the device in the file is enough.
  sensors.start(home.file("sensors.json"));
  EXPECT_TRUE(within([&] { return sensors.roles().powerW.has_value(); }));
}

}  // namespace
