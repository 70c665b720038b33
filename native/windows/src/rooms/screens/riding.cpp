#include "rooms/screens/riding.h"

#include <algorithm>

#include "pv/world/world_id.h"
#include "ride/ride_choice.h"
#include "rider/sign_in.h"
#include "rooms/room_view.h"
#include "ui/kit/figures.h"
#include "ui/kit/forms.h"
#include "ui/kit/lists.h"
#include "ui/kit/sheets.h"
#include "ui/ui_frame.h"
#include "ui/ui_numbers.h"

namespace pvw {
namespace {

struct JoinDialog {
  std::string world;  // that the Riding sheet is about
  std::string code;
  FormRequest request;
};

void askRoom(Ui& ui, const char* command, const std::string& about = {}) {
  ui.impl->state<JoinDialog>().request.ask(ui, {.kind = Action::Room, .text = command, .text2 = about});
}
void postRoom(Ui& ui, const char* command, const std::string& about) {
  ui.post({.kind = Action::Room, .text = command, .text2 = about});
}

// --- Riding ---

// The choices, one below the other: a row each, and what it means.
class Choices {
 public:
  Choices(Ui::Impl& impl, float x, float y, float width) : impl_(impl), x_(x), y_(y), width_(width) {}

  bool row(std::string_view title, std::string_view text, bool chosen) {
    const float s = impl_.scale;
    const bool clicked = impl_.button(title, {x_, y_, width_, 52 * s}, ButtonStyle::Row,
                                      {.detail = chosen ? "●  Chosen" : "○"});
    y_ += 56 * s;
    y_ += impl_.paragraph(text, x_ + 16 * s, y_, width_ - 32 * s, 14 * s, faded(ink, 0.6f)) + 14 * s;
    return clicked;
  }
  bool button(std::string_view label) {
    const float s = impl_.scale;
    const bool clicked = impl_.button(label, {x_, y_, width_, 52 * s}, ButtonStyle::Secondary);
    y_ += 66 * s;
    return clicked;
  }
  float bottom() const { return y_; }

 private:
  Ui::Impl& impl_;
  float x_, y_, width_;
};

// Answers its height.
float codeBox(Ui& ui, Ui::Impl& impl, const std::string& code, const std::string& world, float x, float y,
              float width) {
  const float s = impl.scale;
  impl.fillRoundRect({x, y, width, 170 * s}, 14 * s, listRowColour);
  impl.sectionLabel("YOUR CODE", x + 20 * s, y + 30 * s, faded(ink, 0.62f));
  impl.label(code, x + 20 * s, y + 42 * s, {.size = 34 * s, .weight = 600}, ink);
  impl.paragraph("Friends choose Join with a code on their Groups tab. The code works for a day.", x + 20 * s,
                 y + 92 * s, width - 260 * s, 14 * s, faded(ink, 0.7f));
  if (impl.button("Copy the code", {x + width - 220 * s, y + 100 * s, 200 * s, 50 * s}, ButtonStyle::Primary))
    askRoom(ui, "copy", world);
  return 182 * s;
}

void drawRiding(Ui& ui, Ui::Impl& impl, UiFrame& frame) {
  const RoomView& room = *frame.room;
  JoinDialog& state = impl.state<JoinDialog>();
  const std::string& world = state.world;
  const Outcome& outcome = state.request.answer(impl);
  const bool busy = outcome.state == Outcome::Waiting;
  const Joined* joined = frame.choice->on(world);
  const bool withFriends = joined && !joined->room.code.empty();
  const bool ownRoad = pv::isGpxWorldId(world);
  const float s = impl.scale;
  const Dialog dialog = dialogFrame(impl, "Riding", 640, withFriends ? 670 : 600, {.titleSize = 32});
  if (room.sampleData) sampleMark(impl, dialog.panel.x + dialog.panel.w - 250 * s, dialog.panel.y + 42 * s);

  const float x = dialog.content.x, width = dialog.content.w;
  Choices choices(impl, x, dialog.panel.y + 110 * s, width);
  if (joined && !withFriends)
    choices.row(joined->room.title,
                joined->stageJoin()  ? "The stage of this tour, with its own field of simulated riders."
                : joined->raceJoin() ? "The race's own room: only riders of your category are in it."
                                     : "This ride's own room: only those who join it are in it.",
                true);
  const bool open = !ownRoad && frame.choice->openToOthers();
  const char* seen = room.signedIn ? "Anyone riding this world can see you."
                                   : "Anyone riding this world can see you, once you are signed in.";
  if (!ownRoad && choices.row("Open ride", seen, !joined && open)) postRoom(ui, "open", world);
  if (choices.row("On my own", "Nobody else.", !joined && !open)) postRoom(ui, "alone", world);
  if (room.signedIn) {
    const char* text =
        ownRoad ? "A private ride with a code to share. This uploads the road so the people you give "
                  "the code to can ride it; nobody else can fetch it."
        : pv::isBuiltWorldId(world)
            ? "A private ride with a code to share, for riders who have this world too: a road's world "
              "comes with the road that you share with their group."
            : "A private ride with a code to share.";
    if (choices.row("With friends", text, withFriends) && !withFriends && !busy)
      askRoom(ui, "friends", world);
  } else if (choices.button(signInText(frame, "Sign in to ride with friends", "Ride with friends"))) {
    ui.popSheet();
    return requireSignIn(ui, frame, [world](Ui& back) { openJoinDialog(back, Sheet::Riding, world); });
  }
  float y = choices.bottom();
  if (busy) {
    busyLine(impl, "Starting the ride…", x, y);
    y += 30 * s;
  }
  if (withFriends) y += codeBox(ui, impl, joined->room.code, world, x, y, width);
  outcomeLine(impl, outcome, x, y, width - 190 * s, 15);
  closeButton(impl, dialog.panel, "Done", 150, 52, 76);
}

// --- JoinRide ---

// The code in a message such as "… Join with a code → AB12-CD34"; "" when there is none.
std::string codeIn(std::string_view text) {
  const auto isDigit = [](char c) { return c >= '0' && c <= '9'; };
  const auto isPart = [&](char c) {
    return isDigit(c) || c == '-' || (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z');
  };
  std::string code;  // the last one: names of roads stand before it
  for (auto begin = text.begin(); begin != text.end();) {
    begin = std::find_if(begin, text.end(), isPart);
    const auto end = std::find_if_not(begin, text.end(), isPart);
    const std::string_view word(begin, end);
    begin = end;
    const std::size_t dash = word.find('-');
    const bool halves = word.size() == 9 && dash == 4 && word.rfind('-') == dash;
    const bool whole = word.size() == 8 && dash == word.npos && std::ranges::any_of(word, isDigit);
    if (halves || whole) code = word;
  }
  return code;
}

void leaveJoinRide(Ui& ui, Ui::Impl&) {
  postRoom(ui, "cancel", "");
  ui.popSheet();
}

void drawJoinRide(Ui& ui, Ui::Impl& impl, UiFrame& frame) {
  const RoomView& room = *frame.room;
  JoinDialog& state = impl.state<JoinDialog>();
  const Outcome& outcome = state.request.answer(impl);
  if (outcome.state == Outcome::Done) return ui.popSheet();  // the ride's page is below
  const bool busy = outcome.state == Outcome::Waiting;
  const float s = impl.scale;
  const Dialog dialog = dialogFrame(impl, "Join a ride", 600, 440, {.titleSize = 32});
  if (room.sampleData) sampleMark(impl, dialog.panel.x + dialog.panel.w - 250 * s, dialog.panel.y + 42 * s);
  const UiRect field{dialog.content.x, dialog.panel.y + 126 * s, dialog.content.w, 56 * s};
  const bool entered = impl.textField("THE CODE", &state.code, field, {.limit = 1000});
  // Whoever pastes the whole message means the code in it.
  if (!pv::social::isFullRideCode(state.code))
    if (const std::string code = codeIn(state.code); !code.empty()) state.code = code;
  impl.paragraph("The eight letters and digits from the rider who started it. Ctrl + V pastes.", field.x,
                 field.y + 68 * s, field.w, 15 * s, faded(ink, 0.6f));
  outcomeLine(impl, outcome, field.x, dialog.panel.y + dialog.panel.h - 140 * s, field.w);
  const bool ready = pv::social::isFullRideCode(state.code) && !busy;
  const int clicked = footer(
      impl, dialog.panel, {{"Cancel"}, {busy ? "Joining…" : "Join", ButtonStyle::Primary, ready, entered}});
  if (clicked == 0) return leaveJoinRide(ui, impl);
  if (clicked == 1) askRoom(ui, "join", state.code);
}

bool hasRoom(const UiFrame& frame) {
  return frame.room && frame.choice;
}

}  // namespace

float ridingRowHeight(const UiFrame& frame) {
  return hasRoom(frame) ? 76.0f : 0.0f;
}

float ridingRow(Ui& ui, Ui::Impl& impl, const UiFrame& frame, const std::string& world, float x, float y,
                float width) {
  if (!hasRoom(frame)) return 0;
  const Joined* joined = frame.choice->on(world);
  // Nobody meets a rider without an account.
  const bool open = frame.choice->openToOthers() && frame.room->signedIn;
  const std::string mode =
      pv::social::rideModeLabel(joined ? std::optional(joined->room) : std::nullopt, world, open);
  // Two lines: "With friends" and a code need the whole width.
  const UiRect row{x, y, width, 62 * impl.scale};
  if (twoLineButton(impl, row, "Riding", mode)) openJoinDialog(ui, Sheet::Riding, world);
  return ridingRowHeight(frame) * impl.scale;
}

void openJoinDialog(Ui& ui, Sheet sheet, const std::string& world) {
  JoinDialog& state = ui.impl->state<JoinDialog>();
  state.world = world;
  state.code.clear();
  ui.openSheet(sheet);
}

ScreenFamily ridingSheets() {
  return {
      .sheets = {
          {.number = Sheet::Riding, .draw = drawRiding, .shownWhen = hasRoom, .otherwise = Otherwise::Leave},
          {.number = Sheet::JoinRide,
           .draw = drawJoinRide,
           .shownWhen = hasRoom,
           .otherwise = Otherwise::Leave,
           .leave = leaveJoinRide}}};
}

}  // namespace pvw
