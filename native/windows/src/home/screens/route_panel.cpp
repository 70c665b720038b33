#include "home/screens/route_panel.h"
#include "ui/kit/lists.h"

#include <algorithm>

#include "pv/base/format.h"
#include "pv/base/text.h"
#include "pv/world/world_id.h"
#include "ride/ride_choice.h"
#include "ride/ride_hud.h"
#include "roads/known_roads.h"
#include "rooms/screens/riding.h"
#include "sensors/sensor_view.h"
#include "social/social_state.h"
#include "studio/screens/studio_screens.h"
#include "ui/ui_frame.h"
#include "ui/ui_numbers.h"
#include "workouts/pace_plan_state.h"
#include "worlds/world_page.h"

namespace pvw {
namespace {

struct StartButton {
  std::string label;
  enum { ride, clear } does = ride;
  double startM = 0;
  std::string_view company =
      {};  // "race": what was joined; "group": simulated riders of the rider's own level
};

// What was joined on this road is ridden from its start line, wherever the rider left the road before.
std::string_view joinedHere(const UiFrame& frame, const pv::WorldEntry& world) {
  if (!isRacedNext(frame, world.id)) return {};
  return frame.choice->on(world.id)->raceJoin() ? "Ride the race" : "Ride the stage";
}

std::vector<StartButton> startButtons(const UiFrame& frame, const pv::WorldEntry& world, double start) {
  if (const std::string_view joined = joinedHere(frame, world); !joined.empty())
    return {{std::string(joined), StartButton::ride, 0, "race"}};
  if (start >= 0) {
    const std::string place = pv::distanceText(start, frame.imperial, 1);
    return {{start > 0 ? "Start at " + place : "Start from the beginning", StartButton::ride, start},
            {"Clear the start point", StartButton::clear}};
  }
  std::vector<StartButton> buttons;
  if (world.resumeM > 0) {
    buttons.push_back({"Resume at " + pv::distanceText(world.resumeM, frame.imperial, 1), StartButton::ride,
                       world.resumeM});
    buttons.push_back({"Start over"});
  } else {
    buttons.push_back({frame.pace && frame.pace->coachOn(world.id) ? "Ride with the coach" : "Ride"});
  }
  buttons.push_back({"Group ride", StartButton::ride, 0, "group"});
  return buttons;
}

float heightOf(const std::vector<StartButton>& buttons) {
  return 80 + 66 * static_cast<float>(buttons.size() - 1);
}

std::string_view availability(const pv::WorldEntry& world) {
  if (world.cached) return "On this PC";
  return world.sizeLine.empty() ? std::string_view("Downloads when you press Ride") : world.sizeLine;
}

// Who built the world, or the way into its editor.
pv::social::WorldBuildLabel worldLabel(const pv::WorldEntry& world, bool editable) {
  if (editable) return pv::social::worldBuildLabel(true, world.terrainSource);
  if (world.virtualWorld)
    return {world.owner.empty() || world.owner == "you" ? "Built by you" : "Built by " + world.owner};
  return pv::social::worldBuildLabel(false, world.terrainSource);
}

struct StartDrag {
  bool active = false;
};

}  // namespace

bool mayEdit(Ui& ui, const UiFrame& frame, const std::string& world) {
  if (!frame.community) return false;
  const WhoEdits::Answer known = frame.community->whoEdits.of(world);
  if (known == WhoEdits::Answer::notAsked)
    ui.post({.kind = Action::Share, .text = "who-edits", .text2 = world});
  return known == WhoEdits::Answer::yes;
}

bool isRacedNext(const UiFrame& frame, const std::string& world) {
  const Joined* joined = frame.choice ? frame.choice->on(world) : nullptr;
  return joined && joined->raced();
}

std::string_view powerLine(const UiFrame& frame) {
  if (frame.sensors && frame.sensors->hasTrainer) return frame.sensors->connected;
  return "No trainer needed: ride with simulated power (Up / Down)";
}

float drawRidePanel(Ui& ui, Ui::Impl& impl, const UiFrame& frame, const pv::WorldEntry& world, float x,
                    float y, float width) {
  const float s = impl.scale, left = x + 24 * s, room = width - 48 * s;
  double& startM = impl.state<StartPoint>().distanceM;
  const std::vector<StartButton> buttons = startButtons(frame, world, startM);
  const bool sensors = frame.sensors && ui.hasSheet(Sheet::Sensors);
  const TextEntry& here = impl.text(availability(world), {.size = 19 * s, .maxWidth = room, .wrap = true});
  const TextEntry& power = impl.text(powerLine(frame), {.size = 16 * s, .maxWidth = room, .wrap = true});
  const bool sky = frame.sky && !frame.sky->savedLight.empty();
  const bool own = world.virtualWorld && pv::isBuiltWorldId(world.id) &&
                   (world.owner.empty() || world.owner == "you") && ui.hasSheet(Sheet::DeleteLand);
  const float startsAt = 86 * s + here.height + power.height;
  const bool built = frame.community && frame.community->available;
  const int rows = (sky ? 2 : 0) + (sensors ? 1 : 0) + (own ? 1 : 0) + (built ? 1 : 0);
  const float height =
      startsAt + (heightOf(buttons) + ridingRowHeight(frame) + 66 * static_cast<float>(rows) + 44) * s;
  impl.fillRoundRect({x, y, width, height}, 18 * s, listRowColour);
  impl.strokeInside({x, y, width, height}, 18 * s, faded(ink, 0.08f), std::max(s, 1.0f));

  impl.sectionLabel("THIS RIDE", left, y + 40 * s, faded(ink, 0.62f));
  impl.drawText(here, left, y + 56 * s, ink);
  impl.drawText(power, left, y + 64 * s + here.height, faded(ink, 0.6f));

  float top = y + startsAt;
  for (const StartButton& button : buttons) {
    const bool first = &button == &buttons.front();
    const UiRect rect{left, top, room, (first ? 66 : 52) * s};
    top += (first ? 80 : 66) * s;
    if (!impl.button(button.label, rect, first ? ButtonStyle::Primary : ButtonStyle::Secondary)) continue;
    if (button.does == StartButton::clear)
      startM = -1;
    else
      ui.post({.kind = Action::Ride,
               .id = world.id,
               .text = std::string(button.company),
               .value = button.startM});
  }
  top += ridingRow(ui, impl, frame, world.id, left, top, room);
  if (sky) {
    // One below the other: "Light · The world's own light" needs the whole width.
    const auto choice = [&](const std::string& label, const char* name) {
      if (impl.button(label, {left, top, room, 52 * s}, ButtonStyle::Secondary, {.cycles = true}))
        ui.post({.kind = Action::RideCommand, .text = name});
      top += 66 * s;
    };
    choice(frame.sky->savedLight, "light");
    choice(frame.sky->savedClock, "clock");
  }
  if (sensors) {
    if (impl.button("Trainer and sensors", {left, top, room, 52 * s}, ButtonStyle::Secondary)) {
      ui.post(Action::FindSensors);
      ui.openSheet(Sheet::Sensors);
    }
    top += 66 * s;
  }
  if (own) {
    const bool fromRoad = pv::toLower(world.location).find("your road") != std::string::npos;
    if (impl.button("Delete this world", {left, top, room, 52 * s}, ButtonStyle::Secondary))
      openDeleteLand(ui, {.world = world.id, .name = world.title, .fromRoad = fromRoad});
    top += 66 * s;
  }
  if (built) {
    const std::string part = frame.knownRoads->road(world.id).partAt(startM).world;
    const pv::social::WorldBuildLabel label = worldLabel(world, mayEdit(ui, frame, part));
    const UiRect row{left, top, room, 58 * s};
    if (!label.opensEditor)
      twoLineTexts(impl, row, "World", label.text);
    else if (twoLineButton(impl, row, "World", label.text))
      ui.post({.kind = Action::Editor, .text = "open", .text2 = part});
    top += 66 * s;
  }
  impl.label("Enter rides  ·  Esc goes back", x + width / 2, top + 4 * s, {.size = 15 * s}, faded(ink, 0.5f),
             Align::Centre);
  return y + height;
}

double startPicker(Ui::Impl& impl, const UiRect& chart, double routeLength, double start, bool imperial) {
  constexpr double beginningM = 150, endM = 300;
  bool& dragging = impl.state<StartDrag>().active;
  if (impl.pointerPressed) dragging = impl.hovers(chart);
  if (!impl.interactive || !(impl.pointerDown || impl.pointerPressed)) dragging = false;
  if (dragging && routeLength > 0) {
    const double share = std::clamp((impl.pointerX - chart.x) / chart.w, 0.0f, 1.0f);
    const double along = share * routeLength;
    start = along < beginningM ? 0 : std::min(std::max(routeLength - endM, 0.0), along);
  }
  const float s = impl.scale, y = chart.y + chart.h + 3 * s;
  if (start < 0) {
    impl.label("Drag on the profile to start anywhere", chart.x, y, {.size = 14 * s}, faded(ink, 0.5f));
    return start;
  }
  const std::string place =
      start > 0 ? "Start at " + pv::distanceText(start, imperial, 1) : "Start from the beginning";
  impl.label(place, chart.x, y, {.size = 14 * s, .weight = 600}, accent);
  return start;
}

}  // namespace pvw
