#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "worlds/collections_service.h"
#include "worlds/ridden_stage.h"

namespace pvw {

class ClientLog;
struct Worlds;

// The journeys in the program: what is published, and how far the rider comes in it. Main thread.
class Journeys {
 public:
  Journeys(Worlds& worlds, ClientLog& log) : worlds_(worlds), log_(log) {}

  CollectionsService service;

  void fetch();  // once a frame: they are asked for once in a run
  // Before the pages are drawn. savedRides: those that count too, which grow with their revision; null: none.
  void refresh(const std::vector<pv::Json>* savedRides, std::uint32_t revision);

  // Which stage of a journey the world is; none when it is in none.
  JourneyStage placeOf(const std::string& world) const;

  // --- the ride ---
  void follow(const StageMoment& now) { keep(ridden_.follow(now)); }  // after every step
  // The rider came to the end of the road: ridden back, a road counts only as far as it was ridden before.
  void reachEnd(double ridingS) { keep(ridden_.reachEnd(ridingS)); }
  void leave() { keep(ridden_.stop()); }  // the ride is over

 private:
  void keep(const std::optional<RiddenStretch>& ridden);
  void followCourses();

  Worlds& worlds_;
  ClientLog& log_;
  RiddenStage ridden_;
};

}  // namespace pvw
