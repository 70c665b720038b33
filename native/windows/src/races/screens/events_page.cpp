// All rides that are scheduled.
#include <map>

#include "races/screens/race_screens.h"
#include "rider/sign_in.h"
#include "social/screens/event_card.h"
#include "social/screens/schedule_ride.h"

namespace pvw {
namespace {

void drawStatus(PageColumn& column, const SocialState& state) {
  const SocialFetch& fetch = state.eventsFetch;
  const Colour quiet = faded(ink, 0.7f);
  if (!state.available)
    wrapped(column, "Events need the network session of the app (not available in this mode).", 18, quiet,
            16);
  else if (!fetch.error.empty())
    wrapped(column, fetch.error, 18, accent, 16);
  else if (fetch.loading && !fetch.loaded)
    wrapped(column, "Loading events…", 18, quiet, 16);
  if (fetch.loaded && state.events.empty() && fetch.error.empty())
    wrapped(column, "No rides scheduled yet. Schedule one, and everyone can join it.", 18, quiet, 16);
}

}  // namespace

void drawEventsPage(PageColumn& column, const SocialState& state) {
  Ui::Impl& impl = column.impl;
  const float s = impl.scale, right = column.x + column.width;
  if (impl.button("‹  Groups", {column.x, column.y, 210 * s, 44 * s}, ButtonStyle::Quiet))
    return column.ui.leavePage();
  column.y += 64 * s;
  impl.label("Events", column.x, column.y, {.size = 46 * s, .weight = 600}, ink);
  if (impl.button("Schedule a ride", {right - 230 * s, column.y + 6 * s, 230 * s, 52 * s},
                  ButtonStyle::Primary))
    requireSignIn(column.ui, column.frame, [](Ui& ui) { openScheduleRide(ui, RideAudience::Chosen); });
  column.y += 84 * s;
  drawStatus(column, state);
  drawRacesSection(column, state);
  std::map<std::string_view, std::size_t> shown;  // how often, by road
  for (const SocialEvent& event : state.events) {
    if (drawEventCard(column, event, shown[event.world]++) == Piece::leftPage) return;
    column.y += 12 * s;
  }
  column.y += 10 * s;
  wrapped(column,
          "A ride's room opens a quarter of an hour before its start: everyone who joins rides together.  ·  "
          "F5 reloads",
          15, faded(ink, 0.45f));
}

}  // namespace pvw
