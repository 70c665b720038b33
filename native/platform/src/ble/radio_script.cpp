#include "platform/scripted_radio.h"
#include "pv/base/number.h"
#include "pv/base/text.h"

namespace platform::ble {
namespace {

struct Preset {
  const char* word;
  const char* id;
  const char* name;
  const char* service;
  const char* figure;  // what the number behind the colon changes
  double value;
  double rpm;
};
constexpr Preset presets[] = {
    {"trainer", "C0DE00000001", "Test trainer", "ftms", "watts", 200, 88},
    {"meter", "C0DE00000002", "Test power meter", "power", "watts", 190, 90},
    {"strap", "C0DE00000003", "Test strap", "heart", "bpm", 135, 0},
    {"cadence", "C0DE00000004", "Test cadence sensor", "cadence", "rpm", 85, 85},
    {"fec", "C0DE00000005", "Test FE-C trainer", "fec", "watts", 200, 88},
};

pv::Json point(double seconds, double value) {
  pv::Json pair = pv::Json::array();
  return pair.push(seconds).push(value);
}

pv::Json deviceOf(const Preset& preset, double value) {
  pv::Json device = pv::Json::object();
  device.set("id", preset.id).set("name", preset.name).set("rpm", preset.rpm);
  device.set("services", pv::Json::array().push(preset.service));
  // The trainer is the one that rides are started with: its rider sets off.
  const bool setsOff = std::string_view(preset.word) == "trainer";
  device.set(preset.figure,
             setsOff ? pv::Json::array().push(point(0, 0)).push(point(5, value)) : pv::Json(value));
  return device;
}

}  // namespace

pv::Json radioScript(const std::string& text, std::string& error) {
  if (text.ends_with(".json")) {
    pv::Bytes bytes;
    if (!pv::readFile(text, bytes)) {
      error = "can't read " + text;
      return {};
    }
    pv::Json script = pv::Json::parse(bytes.data(), bytes.size(), &error);
    if (!script) error = text + ": " + error;
    return script;
  }
  pv::Json devices = pv::Json::array();
  for (const std::string& part : pv::splitText(text, ',')) {
    const std::size_t colon = part.find(':');
    const std::string word = pv::trimText(part.substr(0, colon));
    const Preset* preset = nullptr;
    for (const Preset& one : presets)
      if (word == one.word) preset = &one;
    const auto value = colon == std::string::npos ? std::optional<double>(preset ? preset->value : 0)
                                                  : pv::parseNumber(part.substr(colon + 1));
    if (!preset || !value) {
      error = "there is no scripted sensor \"" + part + "\"";
      return {};
    }
    devices.push(deviceOf(*preset, *value));
  }
  return pv::Json::object().set("devices", devices);
}

}  // namespace platform::ble
