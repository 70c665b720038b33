#include <algorithm>

#include "platform/ble.h"
#include "pv/base/text.h"

namespace platform::ble {
namespace {

constexpr Uuid base = {0, 0, 0, 0, 0, 0, 0x10, 0, 0x80, 0, 0, 0x80, 0x5F, 0x9B, 0x34, 0xFB};

int digitOf(char letter) {
  if (letter >= '0' && letter <= '9') return letter - '0';
  const char lower = static_cast<char>(letter | 0x20);
  return lower >= 'a' && lower <= 'f' ? lower - 'a' + 10 : -1;
}

}  // namespace

Uuid shortUuid(std::uint16_t number) {
  Uuid uuid = base;
  uuid[2] = static_cast<std::uint8_t>(number >> 8);
  uuid[3] = static_cast<std::uint8_t>(number);
  return uuid;
}

Uuid parseUuid(std::string_view text) {
  Uuid uuid{};
  std::size_t digits = 0;
  for (const char letter : text) {
    if (letter == '-') continue;
    const int digit = digitOf(letter);
    if (digit < 0 || digits == 32) return {};
    uuid[digits / 2] = static_cast<std::uint8_t>(uuid[digits / 2] << 4 | digit);
    ++digits;
  }
  return digits == 32 ? uuid : Uuid{};
}

int shortNumber(const Uuid& uuid) {
  const bool inBase =
      uuid[0] == 0 && uuid[1] == 0 && std::equal(uuid.begin() + 4, uuid.end(), base.begin() + 4);
  return inBase ? uuid[2] << 8 | uuid[3] : -1;
}

std::string uuidText(const Uuid& uuid) {
  if (const int number = shortNumber(uuid); number >= 0) return pv::formatString("%04X", number);
  std::string text = pv::toUpper(pv::toHex(uuid.data(), uuid.size()));
  for (const std::size_t at : {8, 13, 18, 23}) text.insert(at, "-");
  return text;
}

}  // namespace platform::ble
