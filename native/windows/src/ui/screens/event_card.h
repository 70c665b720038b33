#pragma once
#include "social/social_state.h"
#include "ui/screens/home_pieces.h"

namespace pvw {

// A ride that somebody has scheduled, with the way to it. Moves the column on.
Piece drawEventCard(PageColumn& column, const SocialEvent& event);

// A race in one line; a click opens it.
void drawRaceRow(PageColumn& column, const pv::social::Race& race, std::string_view detail);

}  // namespace pvw
