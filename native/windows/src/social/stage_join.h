#pragma once
#include <string>
#include <vector>

#include "pv/races/persona.h"
#include "ride/ride_choice.h"

namespace pv::social {
struct SocialTour;
}

namespace pvw {

class KnownRoads;

// What the rider joins with a stage of a tour, from 0. earlier: the results of those before it.
TourStageJoin stageJoin(const pv::social::SocialTour& tour, int stage, const std::string& category,
                        const std::vector<pv::tours::StageResult>& earlier, const KnownRoads& roads,
                        const std::vector<pv::races::Persona>& cast);

}  // namespace pvw
