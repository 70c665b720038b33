#pragma once
#include <optional>
#include <string>

#include "pv/commentary/engine.h"
#include "pv/races/bots.h"
#include "pv/route/route_line.h"

// Prints what the commentators say of a race, as it is said.
class RaceCommentary {
 public:
  // Throws when the lines can't be read.
  RaceCommentary(const std::string& folder, const pv::races::RaceBots& race, const pv::RouteLine& route,
                 std::uint32_t seed);
  void afterSecond(std::optional<double> riderM);

 private:
  const pv::races::RaceBots& race_;
  pv::commentary::Pack pack_;
  std::optional<pv::commentary::Engine> engine_;
};
