#include "ble/bluez_objects.h"

#include <algorithm>
#include <charconv>

namespace platform::ble {
namespace {

std::uint64_t addressOf(const std::string& text) {  // "C0:DE:00:00:00:01"
  std::string digits = text;
  std::erase(digits, ':');
  std::uint64_t address = 0;
  std::from_chars(digits.data(), digits.data() + digits.size(), address, 16);
  return address;
}

int propertiesOf(const std::vector<std::string>& flags) {
  constexpr std::pair<const char*, int> bits[] = {{"read", 0x02},
                                                  {"write-without-response", writeWithoutResponse},
                                                  {"write", writeWithResponse},
                                                  {"notify", notify},
                                                  {"indicate", indicate}};
  int properties = 0;
  for (const auto& [flag, bit] : bits)
    if (std::find(flags.begin(), flags.end(), flag) != flags.end()) properties |= bit;
  return properties;
}

constexpr int serviceData = 0x16;

std::vector<std::pair<int, Bytes>> sectionsOf(const Properties& data) {
  std::vector<std::pair<int, Bytes>> sections;
  for (const auto& [uuid, value] : data) {
    const int number = shortNumber(parseUuid(uuid));
    if (number < 0) continue;
    Bytes bytes = valueOr(value, Bytes());
    bytes.insert(bytes.begin(),
                 {static_cast<unsigned char>(number), static_cast<unsigned char>(number >> 8)});
    sections.emplace_back(serviceData, std::move(bytes));
  }
  return sections;
}

}  // namespace

void BluezObject::update(const Properties& changed) {
  for (const auto& [name, value] : changed) {
    if (name == "Powered") powered = valueOr(value, false);
    if (name == "Roles") roles = valueOr(value, roles);
    if (name == "Address") advertisement.address = addressOf(valueOr(value, std::string()));
    if (name == "AddressType") advertisement.addressType = valueOr(value, std::string()) == "random" ? 1 : 0;
    if (name == "Name") advertisement.name = valueOr(value, std::string());
    if (name == "RSSI") advertisement.rssi = valueOr<std::int16_t>(value, 0);
    if (name == "ServiceData") advertisement.sections = sectionsOf(valueOr(value, Properties()));
    if (name == "UUIDs") {
      advertisement.services.clear();
      for (const std::string& one : valueOr(value, std::vector<std::string>()))
        advertisement.services.push_back(parseUuid(one));
    }
    if (name == "Connected") connected = valueOr(value, false);
    if (name == "ServicesResolved") servicesResolved = valueOr(value, false);
    if (name == "UUID") uuid = parseUuid(valueOr(value, std::string()));
    if (name == "Flags") properties = propertiesOf(valueOr(value, std::vector<std::string>()));
  }
}

bool BluezObject::central() const {
  return roles.empty() || std::any_of(roles.begin(), roles.end(), [](const std::string& role) {
           return role == "central" || role == "central-peripheral";
         });
}

void addObject(BluezObjects& objects, const std::string& path, const Interfaces& interfaces) {
  for (const char* known : {adapterInterface, deviceInterface, serviceInterface, characteristicInterface}) {
    const auto found = interfaces.find(known);
    if (found == interfaces.end()) continue;
    BluezObject& object = objects[path];
    object.interface = known;
    object.update(found->second);
  }
}

}  // namespace platform::ble
