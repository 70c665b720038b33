/*
 * Picks the ANT sticks out of the USB devices, tries to open them one after another and, if none
 * opens, words a message for the rider. The first stick that opens ends the attempts and becomes
 * the transport. The causes of failure are gathered over all sticks, while the detail text records
 * each attempt for the log.
 */
#include "sensors/ant_stick.h"

#include "platform/process.h"
#include "pv/base/text.h"

namespace pvw::antusb {
namespace {

constexpr std::uint16_t antVendor = 0x0FCF;

// What the attempts have found, all sticks together.
struct Problems {
  bool busy = false, noRights = false, gone = false;

  void add(platform::OpenProblem problem) {
    busy |= problem == platform::OpenProblem::busy;
    noRights |= problem == platform::OpenProblem::noRights;
    gone |= problem == platform::OpenProblem::gone;
  }
};

// Several causes can be set at once, and the order of the checks decides: a stick in use comes
// before missing rights, and those before one that did not answer.
std::string messageFor(const StickInfo& stick, const Problems& problems) {
  std::string text = std::string("The ANT+ stick (") + stickModelName(stick.productId);
  if (problems.busy)
    return text +
           ") is in use by another app (Zwift, Garmin Express, TrainerRoad…). Close it and Pelvantir picks "
           "the stick up.";
  if (problems.noRights)
    return text +
           ") may not be used by this user. Install the rule that comes with Pelvantir "
           "(70-pelvantir-ant.rules), then plug the stick in again.";
  if (problems.gone) return text + ") did not answer. Unplug it and plug it in again.";
  return text + ") could not be opened (driver: " + (stick.service.empty() ? "none" : stick.service) + ").";
}

}  // namespace

const char* stickModelName(std::uint16_t productId) {
  switch (productId) {
    case 0x1004:
      return "ANT USB1";
    case 0x1008:
      return "ANT USB2";
    case 0x1009:
      return "ANT USB-m";
    default:
      return "ANT USB stick";
  }
}

std::vector<StickInfo> listSticks(const std::vector<platform::UsbDevice>& devices) {
  std::vector<StickInfo> sticks;
  for (const platform::UsbDevice& device : devices) {
    if (device.vendorId != antVendor) continue;
    // Sticks that give no product name of their own are called by their model.
    const std::string name = device.product.empty() ? stickModelName(device.productId) : device.product;
    sticks.push_back(
        {name, device.vendorId, device.productId, device.driver, device.place, device.serialPort, 0});
  }
  // A terminal named by this variable joins the list as one more stick. Its port name is set, so
  // openStick opens it as a serial one.
  const std::string port = platform::environment("PELVANTIR_ANT_PORT").value_or("");
  if (!port.empty() && platform::isTerminal(port))
    sticks.push_back({"Simulated stick", antVendor, 0x1009, "simulated", port, port, 0});
  return sticks;
}

OpenResult openStick(const std::vector<StickInfo>& sticks, const Openers& openers) {
  OpenResult result;
  // The message stays empty here, so having no stick is not shown as a problem.
  if (sticks.empty()) {
    result.detail = "no ANT stick found";
    return result;
  }
  Problems problems;
  const auto attempt = [&](const StickInfo& stick, const char* kind, const std::string& describe,
                           platform::OpenedDevice opened) {
    if (!opened.device) {
      problems.add(opened.problem);
      // Failed attempts add to the detail and do not replace it, so it tells of every stick tried,
      // also when a later one opens.
      result.detail += describe + " open error " + std::to_string(opened.error) + "; ";
      return false;
    }
    result.detail += describe + pv::formatString(" %04X:%04X; ", stick.vendorId, stick.productId);
    result.transport = std::make_unique<Transport>(Transport{std::move(opened.device), kind, describe});
    result.productId = stick.productId;
    return true;
  };
  // Sticks with a serial port are all tried before those without one. The port name is checked
  // first, so each stick is opened in one way only: "COM3" as serial, an empty name over USB.
  for (const StickInfo& stick : sticks)
    if (!stick.portName.empty() && attempt(stick, "serial", stick.portName, openers.serial(stick.portName)))
      return result;
  for (const StickInfo& stick : sticks)
    if (stick.portName.empty() &&
        attempt(stick, "USB", "USB " + stick.instanceId, openers.usb(stick.instanceId)))
      return result;
  // The list cannot be empty here, because that case has returned above.
  result.message = messageFor(sticks.front(), problems);
  return result;
}

}  // namespace pvw::antusb
