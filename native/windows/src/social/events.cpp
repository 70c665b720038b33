// Rides that riders schedule, for everyone or for a group.
#include <algorithm>
#include <cmath>
#include <utility>

#include "platform/clock.h"
#include "ride/ride_choice.h"
#include "rider/rider.h"
#include "roads/known_roads.h"
#include "social/open_group.h"
#include "social/social_area.h"
#include "ui/ui_numbers.h"
#include "worlds/world_page.h"
#include "worlds/worlds.h"

namespace pvw {
namespace {

// Who has blocked its rider, or left its group, would ride in their room all the same; and who didn't ride yesterday
// would be alone in it.
void leaveClosedRide(SocialHub& hub, const std::vector<SocialEvent>& before, double now) {
  for (const SocialEvent& ride : before) {
    const bool started = ride.startsAt < now;
    if (started && pv::social::mayStillJoin(ride.startsAt, now)) continue;  // it may only have left the list
    if (std::ranges::find(hub.state.events, ride.instance, &SocialEvent::instance) != hub.state.events.end())
      continue;
    if (hub.choice.end(ride.instance) && !started)
      hub.ui.tell(ride.title + " is not open to you any more.", Ui::Told::OverSheetsToo);
  }
}

void fetchEvents(SocialHub& hub) {
  const auto apply = [&hub](const SocialResult& result) {
    const double now = platform::wallMs() + result.clockBehindMs;
    const auto before = std::exchange(hub.state.events, pv::social::readEvents(result.body));
    std::erase_if(hub.state.events, [now](const SocialEvent& ride) {
      return !pv::social::mayStillJoin(ride.startsAt, now);  // the service lists those of yesterday, too
    });
    // Who has to sign in again is told of no rooms.
    if (hub.rider.signedIn() && result.body["events"].type() == pv::Json::Array)
      leaveClosedRide(hub, before, now);
    hub.state.scheduleGroups = pv::social::readChoices(result.body["schedule"], "");
  };
  hub.fetch(hub.state.eventsFetch, "/events", apply, SocialHub::Place::behind);
}

// Rides of closed groups are among them.
void forget(SocialHub& hub) {
  hub.state.events.clear();
  hub.state.scheduleGroups.clear();
}

// A room opens while its card is on the screen, and the catalogue may learn of a world later.
void step(SocialHub& hub) {
  const double now = serviceClock(hub.state);
  for (SocialEvent& event : hub.state.events) {
    event.roomOpen = pv::social::roomIsOpen(event, now);
    if (event.inCatalogue || !hub.worlds.list.find(event.world)) continue;
    event.inCatalogue = true;
    event.worldName = hub.knownRoads.titleOf(event.world, "");
  }
}

// index: -2 everyone, else the group of text3, or the open one.
void schedule(SocialHub& hub, const UiAction& action) {
  const std::string group = action.text3.empty() ? currentGroupId(hub.state) : action.text3;
  const pv::Json body = pv::Json::object()
                            .set("title", action.text)
                            .set("world", action.text2)
                            .set("startsAt", std::floor(action.value));
  hub.send("Schedule ride", "POST", action.index == -2 ? "/events" : idPath("/groups/", group, "/rides"),
           body, [&hub, group](Ui&, const SocialResult& result) {
             if (!result.ok()) return;
             hub.state.message = "Scheduled.";
             if (group == currentGroupId(hub.state)) hub.refresh({SocialList::Group});
             hub.refresh({SocialList::Groups, SocialList::Events});
           });
}

// value: when the room opens, by the clock of the service; from then on a ride on this road is the event's.
void join(SocialHub& hub, const UiAction& action) {
  const std::string &world = action.text, &instance = action.text2;
  if (!hub.worlds.list.find(world)) return;
  const double fromMs = action.value - hub.state.races.clockBehindMs;
  const bool open = !instance.empty() && action.value <= serviceClock(hub.state);
  hub.tapped(open ? "Event: join" : "Event: open the road");
  hub.log("event-open", pv::Json::object().set("world", world).set("room", open));
  const std::string title = action.text3.empty() ? "Event ride" : action.text3;
  hub.choice.join({.world = world, .room = {world, instance, title, ""}, .fromMs = fromMs});
  openWorldPage(hub.worlds, hub.ui, world);
}

}  // namespace

SocialArea eventArea() {
  return {.list = SocialList::Events,
          .fetch = fetchEvents,
          .forget = forget,
          .step = step,
          .clicks = {{Action::ScheduleRide, "", schedule}, {Action::JoinEvent, "", join}}};
}

}  // namespace pvw
