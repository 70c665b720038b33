/*
 * Turns the race simulation into the commentary's own data: setRiders fills names and rider
 * details, momentOf takes a snapshot of the race. Both put the bots first, in their order, and the
 * user last. One index therefore means the same rider in every list, and the user's is the number
 * of bots.
 */
#include "pv/commentary/race_link.h"

#include <cmath>

namespace pv::commentary {

void setRiders(Setup& setup, const std::vector<const races::Persona*>& field,
               std::optional<std::string> myName) {
  setup.riderNames.clear();
  setup.riders.clear();
  for (const races::Persona* persona : field) {
    setup.riderNames.push_back(persona->name);
    setup.riders.push_back(RiderInfo{.archetype = persona->archetype,
                                     .countryName = persona->countryName,
                                     .age = static_cast<int>(persona->age),
                                     .kg = persona->kg,
                                     .ftp = persona->ftp});
  }
  // "You" only fills the list; setup.myName stays empty when no name was given. It is moved from
  // below, so this line must come first.
  setup.riderNames.push_back(myName.value_or("You"));
  setup.riders.emplace_back();
  setup.myName = std::move(myName);
}

Moment momentOf(const races::RaceBots& race, std::optional<double> riderM) {
  Moment moment{.positions = race.positions(), .states = {}, .watts = {}, .finishTimes = {}};
  const std::vector<races::BotState>& bots = race.sim().bots;
  for (std::size_t i = 0; i < bots.size(); ++i) {
    const bool finished = race.hasFinished(i);
    // A finisher loses his position and so no longer counts as on the road.
    if (finished) moment.positions[i].reset();
    moment.finishTimes.push_back(finished ? std::optional(bots[i].finishTime) : std::nullopt);
    moment.states.emplace_back(bots[i].mode);
    moment.watts.push_back(finished ? std::nullopt : std::optional(std::floor(bots[i].power + 0.5)));
  }
  const std::optional<double> finish = race.userFinishS();
  if (finish) riderM.reset();
  // The user's entries go in after all bots, one to every list, the last two empty, so the lists
  // keep equal length.
  moment.positions.push_back(riderM);
  moment.finishTimes.push_back(finish);
  moment.states.emplace_back();
  moment.watts.emplace_back();
  return moment;
}

}  // namespace pv::commentary
