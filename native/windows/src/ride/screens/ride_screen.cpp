/*
 * Puts the ride page together and describes it, with its keys and its sheet, to the rest of the
 * interface through rideScreens. rideScreen shows either a short hint, while the figures are
 * hidden, or everything through drawFigures. There each block answers where it ended and the next
 * one starts from that, so the order of the calls is also the layout. The RideScreen state is
 * shared with the key handling, which reads there whether power is simulated.
 */
#include "ride/screens/ride_screen.h"

#include <algorithm>
#include <cmath>

#include "pv/base/format.h"
#include "ride/screens/ride_events.h"
#include "ride/screens/ride_figures.h"
#include "ride/screens/ride_screen_settings.h"
#include "ride/screens/ride_training.h"
#include "ui/kit/figures.h"
#include "ui/kit/texts.h"
#include "ui/over_picture.h"
#include "ui/ui_frame.h"
#include "ui/ui_numbers.h"
#include "workouts/workouts.h"

namespace pvw {
namespace {

void roadName(Ui::Impl& impl, const RideHud& hud, float margin, bool imperial) {
  const float s = impl.scale, middle = impl.width / 2;
  // Keeps 424 and the margin free on both sides. At scale 1 a window 1920 wide leaves 992 for the
  // name; a narrow one never gives less than 200.
  const float room = std::max(impl.width - 2 * (424 * s + margin), 200 * s);
  fittedLabel(impl, hud.road.climbName.empty() ? hud.road.title : hud.road.climbName, middle, 26 * s,
              {.size = 31 * s, .weight = 600, .maxWidth = room}, ink, Align::Centre);
  fittedLabel(impl, roadLine(hud, imperial), middle, 72 * s, {.size = 20 * s, .maxWidth = room},
              secondaryText, Align::Centre);
}

// On a plate; answers its bottom.
float readout(Ui::Impl& impl, const std::string& text, float x, float y, float maxWidth) {
  const float s = impl.scale;
  // The text is measured first, because the plate under it takes its size from the wrapped lines.
  const TextEntry& entry = impl.text(text, {.size = 13 * s, .maxWidth = maxWidth, .wrap = true});
  const UiRect plate{x - 8 * s, y - 3 * s, entry.width + 16 * s, entry.height + 6 * s};
  impl.fillRoundRect(plate, 6 * s, faded(panelColour, 0.55f));
  impl.drawText(entry, x, y, faded(ink, 0.78f));
  return plate.y + plate.h;
}

// From right to left.
struct RideButton {
  // Only a view: the text it points to must outlive the list of buttons.
  std::string_view label;
  float width;
  // A plain function pointer, so the lambdas below can capture nothing and get the Ui handed in.
  void (*press)(Ui& ui);
};
constexpr float buttonGap = 10;

std::vector<RideButton> rideButtons(const RideHud& hud) {
  std::vector<RideButton> buttons{
      {"Pause", 112, [](Ui& ui) { ui.openSheet(Sheet::Pause); }},
      {hud.cameraLabel, 92, [](Ui& ui) { ui.post(Action::NextCamera); }},
      {hud.light, 132, [](Ui& ui) { ui.post({.kind = Action::RideCommand, .text = "headlight"}); }},
      {"Hide HUD", 132, [](Ui& ui) { hideFigures(ui, true); }}};
  // A button without a label is left out, and those to its left move up.
  std::erase_if(buttons, [](const RideButton& button) { return button.label.empty(); });
  return buttons;
}

// Has to count widths and gaps as drawButtons does. All four buttons take 468 and three gaps of
// 10, so the edge is 498 left of right at scale 1; the last line gives back the gap counted after
// the last button.
float leftEdge(const std::vector<RideButton>& buttons, float right, float scale) {
  for (const RideButton& button : buttons) right -= (button.width + buttonGap) * scale;
  return right + buttonGap * scale;
}

void drawButtons(Ui& ui, Ui::Impl& impl, const std::vector<RideButton>& buttons, float right, float top) {
  const float s = impl.scale;
  impl.baselineLabel("H hide  ·  C camera  ·  Space pause  ·  F1 keys", right, impl.height - 40 * s,
                     {.size = 15 * s}, faded(ink, 0.62f), Align::Right);
  for (const RideButton& button : buttons) {
    const UiRect rect{right - button.width * s, top, button.width * s, 46 * s};
    // Ends the loop at the first press, since the action may change what the screen shows.
    if (impl.button(button.label, rect, ButtonStyle::Quiet, {.focusable = false, .cycles = true}))
      return button.press(ui);
    right = rect.x - buttonGap * s;
  }
}

// What stands in place of the ride's figures for a moment after they were hidden.
void drawHudHint(Ui::Impl& impl) {
  const double since = impl.time - impl.state<RideScreen>().hiddenAt;
  if (since >= 3) return;
  const float s = impl.scale;
  // Full until 2.5 seconds have passed, then down to nothing at 3; at 2.75 it is half.
  const float fade = std::min(static_cast<float>(3 - since) * 2, 1.0f);
  const TextEntry& entry = impl.text("H shows the HUD", {.size = 17 * s});
  const UiRect pill{impl.width / 2 - entry.width / 2 - 16 * s, impl.height - 80 * s, entry.width + 32 * s,
                    38 * s};
  impl.fillRoundRect(pill, 19 * s, faded(panelColour, 0.6f * fade));
  impl.drawMiddle(entry, impl.width / 2, pill.y + pill.h / 2, faded(ink, 0.85f * fade), Align::Centre);
}

void drawFigures(Ui& ui, Ui::Impl& impl, UiFrame& frame) {
  const RideHud& hud = *frame.ride;
  const float s = impl.scale, width = impl.width;
  // Without settings for the screen the defaults of RideScreenView decide which blocks are shown.
  const std::uint32_t blocks = frame.rideScreen ? frame.rideScreen->hud : RideScreenView{}.hud;
  const RideGrid grid(impl);
  const float m = grid.margin, right = width - m;

  // The shades come first, so that they darken only the road and not the figures drawn after them.
  impl.shade({0, 0, width, 210 * s}, 0.78f, 0);
  impl.shade({0, impl.height - 330 * s, width, 330 * s}, 0, 0.92f);
  if (blocks & HudRoadName) roadName(impl, hud, m, frame.imperial);

  // Despite its name this is a height: the next free place at the left side, moved down by each
  // block.
  float left = powerPanel(impl, frame, m);
  for (const std::string& line : {ui.showReadout ? hud.readout : "", hud.sensorLine}) {
    if (line.empty()) continue;
    // A line this high stands beside the road's name and may be only 400 wide; further down it can
    // run on almost to the map's column.
    const bool besideName = blocks & HudRoadName && left < 104 * s;
    const float room = besideName ? 400 * s : right - m - grid.columnWidth - 20 * s;
    left = readout(impl, line, m, left, room) + 8 * s;
  }
  const UiRect race = raceBlock(impl, hud, left + 4 * s);

  const UiRect map{grid.rightColumn, m, grid.columnWidth, grid.columnWidth};
  if (blocks & HudMap) {
    RideScreen& screen = impl.state<RideScreen>();
    impl.miniMap(screen.map, hud.road.mapPoints, hud.road.progress, map,
                 screen.mapWhole ? Ui::Impl::MapShows::Whole : Ui::Impl::MapShows::Nearby);
    // Read after the map is drawn, so a click changes the next picture.
    if (impl.clicked(map)) screen.mapWhole = !screen.mapWhole;
  }
  // Starts below the map's place even when the map is off, so the right side does not jump when it
  // is switched.
  float under = roomPanel(impl, hud, right, map.y + map.h + 10 * s, frame.imperial);
  // The pace coach gives way while a workout is ridden.
  if (blocks & HudPaceCoach && !(frame.workouts && frame.workouts->ridden.rideWorkoutActive))
    under = paceCoachPanel(impl, frame, grid.rightColumn, under + 4 * s, grid.columnWidth);
  workoutPanel(impl, frame, grid.rightColumn, under + 4 * s, grid.columnWidth);

  // How high this reaches depends on the rows of pills and the trainer's note; the commentary
  // stands on top of it.
  const float powerTop = powerBlock(impl, hud, grid, blocks);
  commentaryLine(impl, hud, powerTop - 7 * s);
  speedAndDistance(impl, hud, grid, blocks, frame.imperial);
  const float lineEnd = bottomLine(impl, hud, grid, blocks, frame.imperial);

  // Listed here although they are drawn last, because the chart has to end 40 before the leftmost
  // one.
  const std::vector<RideButton> buttons = rideButtons(hud);
  if (blocks & HudProfile) {
    // In steps: a figure that gets longer must not push the chart about.
    const float pushed =
        std::ceil(std::max(lineEnd + 16 * s - grid.distance - 250 * s, 0.0f) / (40 * s)) * 40 * s;
    // At scale 1 the chart begins at 545 + 250 = 795. A bottom line ending at 800 reaches 21 too
    // far with its gap of 16, which is rounded up to one step of 40, so the chart begins at 835.
    gradeAndProfile(impl, hud, grid.distance + 250 * s + pushed, leftEdge(buttons, right, s) - 40 * s,
                    frame.imperial);
  }

  // The calls below share this and are made from the top down, since each may move down because of
  // what was drawn before it. It starts with the race block's place, so that one has to be drawn
  // first.
  MiddleColumn middle{.width = width, .side = race.x + race.w, .sideBottom = race.y + race.h};
  lapBanner(impl, hud, middle);
  livePill(impl, frame.live, middle);
  startPen(impl, hud, middle);
  checkpointNotice(impl, hud, middle);
  summitBanner(impl, hud, middle);
  stageEndPanel(impl, hud, middle);

  // Last: what they open or hide must not leave a picture half drawn.
  drawButtons(ui, impl, buttons, right, grid.buttonsTop);
}

void rideScreen(Ui& ui, Ui::Impl& impl, UiFrame& frame) {
  const RideHud& hud = *frame.ride;
  // Set before the way out below, so that the power keys also work while the figures are hidden.
  impl.state<RideScreen>().simulatedPower = hud.power.from == pv::PowerFrom::simulated;
  // An open sheet brings the figures back behind it for as long as it is there.
  if (ui.hudHidden && ui.sheets.empty()) return drawHudHint(impl);
  OverPicture& overPicture = impl.state<OverPicture>();
  overPicture.on = true;
  drawFigures(ui, impl, frame);
  // Has to be switched off again here, or what is drawn after the figures would count as lying
  // over the picture too.
  overPicture.on = false;
}

// The first sheet lies over the pause menu.
void pauseFor(Ui& ui, Sheet first) {
  // The sheet about missing power posts no pause of its own.
  if (first == Sheet::PowerLost) return;
  ui.post(Action::Pause);
  const bool alone = first == Sheet::Pause || first == Sheet::RideComplete || first == Sheet::EndRide;
  if (!alone && ui.hasSheet(Sheet::Pause)) ui.sheets.push_back(Sheet::Pause);
}

void showFiguresAgain(Ui& ui, Ui::Impl&, UiFrame&) {
  if (ui.page != Page::Ride) ui.hudHidden = false;  // the next ride begins with them
}

// The page's condition in rideScreens; rideScreen reads frame.ride without asking again.
bool isRiding(const UiFrame& frame) {
  return frame.ride != nullptr;
}

}  // namespace

// On a climb the distance is that to the summit, otherwise what is left of the road.
std::string roadLine(const RideHud& hud, bool imperial) {
  const bool climbing = !hud.road.climbName.empty();
  std::string line = pv::distanceText(shownNumber(hud.road.toGo), imperial, 1) +
                     (climbing ? " to the summit" : " to go") + "  ·  " +
                     pv::heightText(shownNumber(hud.road.toClimb), imperial) + " to climb";
  // A negative time means that there is none to show; 0 is shown.
  if (hud.road.climbTime >= 0)
    line += "  ·  " + pv::clockText(shownNumber(hud.road.climbTime)) +
            (hud.road.climbFull ? "" : " since you joined");
  return line;
}

// covered and uncovered belong together: a sheet over the page pauses the ride, and its going
// posts Resume.
ScreenFamily rideScreens() {
  return {.pages = {{.number = Page::Ride,
                     .draw = rideScreen,
                     .shownWhen = isRiding,
                     .keys = rideKeys,
                     .ownKeys = true,
                     .noticesAbove = true,
                     .hidesCursor = true,
                     .covered = pauseFor,
                     .uncovered = [](Ui& ui) { ui.post(Action::Resume); }}},
          .sheets = {{.number = Sheet::PowerLost, .draw = missingPowerSheet}},
          .steps = {showFiguresAgain}};
}

}  // namespace pvw
