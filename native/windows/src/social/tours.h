#pragma once
#include <string>

#include "social/social_area.h"

namespace pvw {

inline constexpr std::size_t mostTourStages = 30;  // of a new tour

// Asks for the tour with the rider's results. Answers for another one are dropped.
void fetchTour(SocialHub& hub, const std::string& id);
// Shows an answer with the tour that is open.
void applyTour(SocialHub& hub, const pv::Json& answer);
// Another tour comes on show; nothing is known of it yet.
void showTour(SocialHub& hub, const std::string& id);

// Sends the result of a stage. One that doesn't arrive is kept, also for the next run, and sent again whenever the tours
// are asked for.
void reportTourStage(SocialHub& hub, const pv::social::StageReport& report);

// Titles, lengths and climbing of stages, from what this PC knows of their roads.
void completeStages(const SocialHub& hub, std::vector<pv::social::TourStage>& stages);

// What the tours' screens ask for; see tour_actions.cpp.
std::vector<SocialClick> tourClicks();

}  // namespace pvw
