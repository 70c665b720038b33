/*
 * Feeds a running race to the commentary engine and prints the lines it answers with. The
 * constructor loads the pack of lines, describes the riders and the route, and builds the engine
 * from both; afterSecond then passes on the state of the race. The race is held by reference and
 * must outlive this object.
 */
#include "race_commentary.h"

#include <cstdio>
#include <stdexcept>

#include "pv/base/format.h"
#include "pv/commentary/race_link.h"
#include "pv/route/climbs.h"

namespace {

// Metres between two heights. The profile, its stated step and the climbs all count on the same
// spacing.
constexpr int sampleM = 20;

std::vector<pv::commentary::Climb> climbsOf(const std::vector<double>& elevations) {
  std::vector<double> distances, grades;
  for (std::size_t i = 0; i < elevations.size(); ++i) {
    distances.push_back(static_cast<double>(i) * sampleM);
    // Grades are in percent: 1.2 m up over 20 m gives 6. The first point has none before it and
    // gets 0.
    grades.push_back(i == 0 ? 0 : (elevations[i] - elevations[i - 1]) / sampleM * 100);
  }
  std::vector<pv::commentary::Climb> climbs;
  for (const pv::Climb& climb : pv::detectClimbs(distances, elevations, grades)) {
    climbs.push_back({.name = climb.name,
                      .category = climb.category,
                      .startM = climb.startDistance,
                      .endM = climb.summitDistance});
  }
  return climbs;
}

}  // namespace

RaceCommentary::RaceCommentary(const std::string& folder, const pv::races::RaceBots& race,
                               const pv::RouteLine& route, std::uint32_t seed)
    : race_(race) {
  auto pack = pv::commentary::loadPack(folder);
  if (!pack) throw std::runtime_error(folder + " has no lines");
  pack_ = std::move(*pack);
  pv::commentary::Setup setup;
  setup.seed = seed;
  setRiders(setup, race.personas(), {});
  setup.route.lengthM = route.length();
  setup.route.profileStepM = sampleM;
  // One height more than there are whole steps: 1010 m has 50 steps and so 51 heights.
  for (const float height : route.elevationProfile(static_cast<int>(route.length()) / sampleM + 1)) {
    setup.route.elevations.push_back(height);
  }
  // Needs the heights filled in above, and has to come before the setup is moved into the engine.
  setup.route.climbs = climbsOf(setup.route.elevations);
  engine_.emplace(std::move(setup), pack_);
}

void RaceCommentary::afterSecond(std::optional<double> riderM) {
  const pv::commentary::Moment moment = pv::commentary::momentOf(race_, riderM);
  const double time = race_.sim().raceTime;
  for (const auto& line :
       engine_->update(time, moment.positions, moment.states, moment.watts, moment.finishTimes)) {
    for (const auto& turn : line.turns) {
      const auto voice = pack_.voices.find(turn.voice);
      // A voice that the pack doesn't list is printed under its key instead of a name.
      std::printf("%s  %s: %s\n", pv::clockText(time).c_str(),
                  voice == pack_.voices.end() ? turn.voice.c_str() : voice->second.name.c_str(),
                  turn.text.c_str());
    }
  }
}
