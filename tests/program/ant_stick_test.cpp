#include "sensors/ant_stick.h"

#include <unistd.h>

#include "pv/base/file.h"
#include "support.h"

namespace {

using platform::OpenedDevice;
using platform::OpenProblem;
using pvw::antusb::StickInfo;

struct Port : platform::ByteDevice {
  bool write(std::span<const std::uint8_t>) override { return true; }
  int read(std::span<std::uint8_t>, int) override { return 0; }
};

StickInfo stick(std::uint16_t product, const char* driver, const char* port) {
  return {"A stick", 0x0FCF, product, driver, "1-2", port, 0};
}

TEST(ant_stick, whichWayAndWhatTheRiderReads) {
  struct Row {
    const char* name;
    std::vector<StickInfo> sticks;
    OpenProblem serial, usb;  // none: it opens
    const char* way;          // what was opened, or the message's end
  };
  const StickInfo withPort = stick(0x1008, "usb_serial_simple", "/dev/ttyUSB0"),
                  without = stick(0x1009, "", "");
  const Row rows[] = {
      {"none there", {}, OpenProblem::other, OpenProblem::other, ""},
      {"the driver's port", {withPort}, OpenProblem::none, OpenProblem::other, "/dev/ttyUSB0"},
      {"no driver", {without}, OpenProblem::other, OpenProblem::none, "USB 1-2"},
      {"the second one is free", {withPort, without}, OpenProblem::busy, OpenProblem::none, "USB 1-2"},
      {"in use", {withPort}, OpenProblem::busy, OpenProblem::other, "picks the stick up."},
      {"in use before forbidden",
       {withPort, without},
       OpenProblem::noRights,
       OpenProblem::busy,
       "the stick up."},
      {"forbidden", {withPort}, OpenProblem::noRights, OpenProblem::other, "then plug the stick in again."},
      {"silent", {without}, OpenProblem::other, OpenProblem::gone, "Unplug it and plug it in again."},
      {"anything else",
       {withPort},
       OpenProblem::other,
       OpenProblem::other,
       "opened (driver: usb_serial_simple)."},
      {"without a driver", {without}, OpenProblem::other, OpenProblem::other, "opened (driver: none)."},
  };
  support::forEachRow(rows, [](const Row& row) {
    const auto answer = [](OpenProblem problem) {
      return problem == OpenProblem::none ? OpenedDevice{std::make_unique<Port>()}
                                          : OpenedDevice{nullptr, problem, 5};
    };
    const auto result =
        pvw::antusb::openStick(row.sticks, {[&](const std::string&) { return answer(row.serial); },
                                            [&](const std::string&) { return answer(row.usb); }});
    const std::string text = result.transport ? result.transport->describe : result.message;
    EXPECT_TRUE(text.ends_with(row.way)) << text;
    EXPECT_EQ(text.empty(), row.sticks.empty());
  });
}

// As the kernel lays it out: the device, its first interface, the driver's link and the port below.
TEST(ant_stick, devicesAsTheKernelListsThem) {
  support::TemporaryHome home;
  const auto write = [&](const std::string& name, const char* text) {
    ASSERT_TRUE(pv::writeFileAtomically(home.file(name), text));
  };
  write("1-2.3/idVendor", "0fcf\n");
  write("1-2.3/idProduct", "1008\n");
  write("1-2.3/product", "ANT USBStick2\n");
  write("1-2.3/1-2.3:1.0/ttyUSB4/dev", "188:4\n");
  ASSERT_EQ(symlink("../../drivers/usb_serial_simple", home.file("1-2.3/1-2.3:1.0/driver").c_str()), 0);
  write("1-1/idVendor", "046d\n");
  write("1-1/idProduct", "c077\n");
  write("usb1/1-0:1.0/bInterfaceClass", "09\n");
  const auto sticks = pvw::antusb::listSticks(platform::listUsbDevices(home.path()));
  ASSERT_EQ(sticks.size(), 1u);
  EXPECT_EQ(sticks[0].name, "ANT USBStick2");
  EXPECT_EQ(sticks[0].productId, 0x1008);
  EXPECT_EQ(sticks[0].instanceId, "1-2.3");
  EXPECT_EQ(sticks[0].service, "usb_serial_simple");
  EXPECT_EQ(sticks[0].portName, "/dev/ttyUSB4");
}

}  // namespace
