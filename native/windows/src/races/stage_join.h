#pragma once
#include <string>
#include <vector>

#include "pv/races/persona.h"
#include "ride/ride_choice.h"

namespace pv::social {
struct SocialTour;
}

namespace pvw {

struct Worlds;

// What the rider joins with a stage of a tour, from 0. earlier: the results of those before it. Without a world
// when the stage's road isn't on this PC's list.
TourStageJoin stageJoin(const pv::social::SocialTour& tour, int stage, const std::string& category,
                        const std::vector<pv::tours::StageResult>& earlier, const Worlds& worlds,
                        const std::vector<pv::races::Persona>& cast);

}  // namespace pvw
