#pragma once
#include <vector>

#include "pv/races/persona.h"
#include "pv/route/route_line.h"

// Riders and a road for tests of races. They don't change with the cast that ships.
namespace support {

std::vector<pv::races::Persona> eightRiders();  // of category "B"
pv::RouteLine raceRoad(float km);               // up and down

}  // namespace support
