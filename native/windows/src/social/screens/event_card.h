#pragma once
#include "social/social_state.h"
#include "ui/kit/page_column.h"

namespace pvw {

// Rides and races that can still be entered, the earliest first. One of the two is set.
struct UpcomingItem {
  const SocialEvent* event = nullptr;
  const pv::social::Race* race = nullptr;
};
std::vector<UpcomingItem> upcoming(const SocialState& state);

// A ride that somebody has scheduled, with the way to it. Moves the column on. shownBefore: see roadPicture.
Piece drawEventCard(PageColumn& column, const SocialEvent& event, std::size_t shownBefore);

// What the rider can do about it: join, open its road, see its group. A note in its place stands at the side.
Piece drawWayIn(PageColumn& column, const SocialEvent& event, const UiRect& area, Align side);

inline constexpr Colour openRoomColour{0.16f, 0.13f, 0.12f, 1};  // of a card that can be joined now

// The picture of a road that this PC lists, or hills. Where the page has shown the road before, so many times, it is
// seen another way: its profile, its line on the map.
void roadPicture(const PageColumn& column, std::string_view world, const UiRect& rect, float radius,
                 std::size_t shownBefore = 0);

// One of all roads, for what has none of its own; others for other places of a list.
std::string someRoad(const PageColumn& column, std::size_t place);

// A race in one line; a click opens it.
void drawRaceRow(PageColumn& column, const pv::social::Race& race, std::string_view detail);

}  // namespace pvw
