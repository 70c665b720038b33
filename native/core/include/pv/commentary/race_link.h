#pragma once
#include <optional>
#include <string>

#include "pv/commentary/engine.h"
#include "pv/races/bots.h"

// A race of simulated riders, as the commentary wants to see it.
namespace pv::commentary {

// Names and riders of the setup. The rider's own name may be missing.
void setRiders(Setup& setup, const std::vector<const races::Persona*>& field,
               std::optional<std::string> myName);

struct Moment {
  races::Positions positions;  // none for who has finished
  Engine::States states;
  Engine::Watts watts;
  Engine::FinishTimes finishTimes;
};
// riderM: how far the rider is along the route; none when not on the road. It doesn't count once the race knows
// of the rider's finish.
Moment momentOf(const races::RaceBots& race, std::optional<double> riderM);

}  // namespace pv::commentary
