#include "sensors/ble_device.h"

#include <algorithm>
#include <charconv>

#include "pv/base/text.h"

namespace pvw {

namespace ble = platform::ble;

namespace {
constexpr std::pair<unsigned, const char*> kindNames[] = {
    {kind::trainer, "trainer"}, {kind::power, "power"}, {kind::heartRate, "hr"}, {kind::cadence, "cadence"}};
}

unsigned serviceKind(const ble::Uuid& service) {
  switch (ble::shortNumber(service)) {
    case 0x1826:
      return kind::trainer;
    case 0x1818:
      return kind::power;
    case 0x180D:
      return kind::heartRate;
    case 0x1816:
      return kind::cadence;
    default:
      return 0;
  }
}

std::string kindsText(unsigned kinds) {
  std::string text;
  for (const auto& [bit, name] : kindNames)
    if (kinds & bit) text += (text.empty() ? "" : " ") + std::string(name);
  return text;
}

unsigned kindsOf(const std::string& text) {
  const std::vector<std::string> words = pv::splitText(text, ' ');
  unsigned kinds = 0;
  for (const auto& [bit, name] : kindNames)
    if (std::ranges::find(words, name) != words.end()) kinds |= bit;
  return kinds;
}

const char* controlName(ControlProtocol protocol) {
  constexpr const char* names[] = {"none", "FE-C", "Wahoo", "FTMS"};
  return names[static_cast<int>(protocol)];
}

pv::PrimaryCandidate BleDevice::candidate() const {
  const bool steerable = session.protocol != ControlProtocol::none;
  pv::PrimaryCandidate one;
  one.id = id;
  one.connected = isConnected();
  one.powerMeter = kinds & kind::power && !(kinds & kind::trainer) && !session.hasFtms && !session.hasWahoo &&
                   !session.hasFec && !steerable;
  one.trainer = steerable;
  one.powerSource = steerable || kinds & (kind::trainer | kind::power);
  one.heartRate = kinds & kind::heartRate;
  one.connectOrder = connectOrder;
  one.valueTime = one.powerSource ? lastPositivePowerTime : lastHeartRateTime;
  return one;
}

std::string BleDevice::statusLine() const {
  std::string line = session.protocol == ControlProtocol::none
                         ? "No resistance control"
                         : std::string("Control: ") + controlName(session.protocol);
  for (const auto& [key, count] : session.count) {
    const auto last = session.last.find(key);
    line +=
        " · " + key + " ×" + std::to_string(count) + " " + (last == session.last.end() ? "" : last->second);
  }
  if (session.writes > 0) line += " · sent " + std::to_string(session.writes);
  if (session.writes > 0 && session.writeErrors > 0)
    line += ", " + std::to_string(session.writeErrors) + " refused";
  return line;
}

std::string normalizeId(std::string_view text) {
  std::string id;
  for (const char letter : text)
    if (letter != ' ' && letter != '-' && letter != ':')
      id += letter >= 'a' && letter <= 'f' ? static_cast<char>(letter - 'a' + 'A') : letter;
  return id;
}

std::uint64_t addressOf(const std::string& id) {
  std::uint64_t address = 0;
  const auto read = std::from_chars(id.data(), id.data() + id.size(), address, 16);
  return read.ec == std::errc() ? address : 0;
}

std::string hexBytes(const ble::Bytes& bytes, std::size_t limit) {
  return pv::toHex(bytes.data(), std::min(bytes.size(), limit));
}

std::string hresultText(const ble::Error& error) {
  return pv::formatString("0x%08X ", error.code) + error.what();
}

const char* statusText(ble::Status status) {
  constexpr const char* names[] = {"success", "unreachable", "protocol error", "access denied"};
  return names[static_cast<int>(status)];
}

}  // namespace pvw
