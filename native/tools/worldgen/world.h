#pragma once
#include <cstdint>
#include <string>
#include <vector>

namespace worldgen {

struct Options {
  std::uint32_t seed = 0;  // 0: the preset's own road
  bool shortRoad = false;
  bool low = false;
  bool outAndBack = false;
  int laps = 0;
  bool art = false;
  std::vector<std::string> features;  // of those in preset.h
  std::string pictures;               // the folder with what the program drew of them, as ID.jpg
};

// Writes one world folder; its name becomes the world's id. Failures are thrown with a text that says where.
void makeWorld(const std::string& preset, const std::string& folder, const Options& options);

// The worlds that come with the program, their journey, and the catalogue for both places that look for
// it.
void makeShippedWorlds(const std::string& content, const std::string& looks, const std::string& pictures);

}  // namespace worldgen
