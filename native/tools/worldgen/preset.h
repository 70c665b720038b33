#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "worldgen/road.h"

namespace worldgen {

// What a world is before any land is made: its road, its texts and what is special about it.
struct Preset {
  std::string id;
  std::string title, location, blurb;
  std::vector<std::string> climbs;  // their names, along the road

  Road road;
  std::vector<Road> roadsNearby;  // of neighbours that share the land
  std::uint32_t seed = 1;
  bool lake = false;
  std::size_t streamAt = 0;   // the point where a bridge leads the road over one; 0: none
  std::size_t cobblesAt = 0;  // the point where a cobbled sector begins; 0: none
  bool animals = false;
  bool venue = false;               // a built finish
  bool painted = false;             // by rules instead of photographs: features/environment.h
  float mountainsWithin = 3600;     // metres from the road until mountains have their full height
  float treeline = 1e6f;            // no tree grows above this height
  std::vector<std::size_t> alpsAt;  // the points where walls and huts stand beside the road
  double lift = 0;                  // raises the finished world
  double shift = 0;                 // moves the finished world along x and z
  double latitude = 47, longitude = 12;
  double farLand = 6000;  // metres of land around the road

  std::string collection, stage;  // the journey that it belongs to
};

// What leads on from the road's ends, in travel order: 120 m of road that nobody rides. Nothing where it is closed.
struct RoadsBeyond {
  std::optional<Road> start, finish;
};
RoadsBeyond roadsBeyond(const Preset& preset);

std::vector<std::string> shippedWorlds();  // in the order of the catalogue
// None for a name that is no preset. Another seed than 0 gives the world another road by the same rules.
std::optional<Preset> findPreset(std::string_view id, std::uint32_t seed = 0);
// What any world can have beside its own: "stream" (with a bridge and rapids), "cobbles", "animals", "venue",
// "painted". False for another name.
bool addFeature(Preset& preset, std::string_view name);
inline constexpr std::string_view features[] = {"stream", "cobbles", "animals", "venue", "painted"};
// A world for tests, with 1 km of land: the first 1.2 km of the road, or a loop as long in its place.
void makeShort(Preset& preset, bool loop);

}  // namespace worldgen
