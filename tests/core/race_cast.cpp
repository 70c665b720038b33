#include "race_cast.h"

namespace support {

std::vector<pv::races::Persona> eightRiders() {
  std::vector<pv::races::Persona> cast;
  for (int i = 0; i < 8; ++i) {
    pv::races::Persona rider;
    rider.id = "rider-" + std::to_string(i);
    rider.name = "Rider " + std::to_string(i);
    rider.category = "B";
    rider.kg = 56 + 3 * i;
    rider.heightCm = 163 + 3 * i;
    rider.ftp = rider.kg * (3.4 + 0.05 * (i % 4));
    rider.cda = 0.30 + (rider.kg - 70) * 0.0015;
    rider.attackRate = i % 3;
    rider.pull = 0.2 + 0.1 * i;
    rider.surge = 0.9 - 0.05 * i;
    rider.kick = i == 7 ? 3.2 : 2;
    rider.leadWanted = i == 7 ? 1 : 0;
    rider.leadout = i == 2 ? 0.8 : 0;
    rider.lane = 0.1 * (i % 5 - 2);
    rider.side = i % 2 == 0 ? 1 : -0.9;
    rider.fade = 0.03;
    cast.push_back(rider);
  }
  return cast;
}

pv::RouteLine raceRoad(float km) {
  pv::RouteLine line;
  float height = 100;
  for (int i = 0; i <= static_cast<int>(km * 40); ++i) {
    line.positions.push_back({static_cast<float>(i) * 25, height, 0});
    height += i / 32 % 3 == 1 ? 1.25f : i / 32 % 3 == 2 ? -1 : 0;
  }
  line.measure();
  return line;
}

}  // namespace support
