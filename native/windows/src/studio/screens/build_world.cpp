/*
 * Draws the sheet on which a rider has a world built for a road. openBuildWorld resets the sheet's
 * state and posts the first question; after that drawBuildWorld runs for each frame and shows what
 * the CreationsView says by then. Nothing is awaited here: commands leave as Share actions, and
 * their effects show up in a later frame's view. A press on the build button only brings up the
 * notice, and the request is sent from there.
 */
#include "rider/sign_in.h"
#include "social/creations_view.h"
#include "studio/screens/studio_screens.h"
#include "ui/kit/figures.h"
#include "ui/kit/sheets.h"
#include "ui/ui_frame.h"
#include "ui/ui_numbers.h"

// Orders the 3D world of one of the rider's roads, and follows its building.
namespace pvw {
namespace {

struct BuildWorldUi {
  std::string roadId;
  bool confirmUpload = false;  // nothing leaves this PC before the rider was told
  double askedAt = 0;          // on the interface's clock
};

// Texts one below the other; empty ones take no room.
struct Texts {
  Ui::Impl& impl;
  float x, y, width;

  void add(std::string_view text, float size, Colour colour, float above = 0) {
    if (text.empty()) return;
    const float s = impl.scale;
    // The gap is in units and gets scaled, while paragraph() answers in pixels: at scale 2, a gap
    // of 12 and a text 40 high move y by 64.
    y += above * s + impl.paragraph(text, x, y + above * s, width, size * s, colour);
  }
  // Beside a spinner.
  void waiting(std::string_view text) {
    const float s = impl.scale;
    impl.spinner(x + 14 * s, y + 14 * s, 12 * s, accent);
    impl.drawMiddle(impl.text(text, {.size = 20 * s, .weight = 600, .maxWidth = width - 40 * s}), x + 40 * s,
                    y + 14 * s, ink);
    y += 48 * s;
  }
};

const CreationsView& viewOf(const UiFrame& frame) {
  // Static, because the function returns a reference that has to outlive the call.
  static const CreationsView none;
  return frame.worldEditing ? *frame.worldEditing : none;
}

void ask(Ui& ui, const char* command, const std::string& road) {
  ui.post({.kind = Action::Share, .text = command, .text2 = road});
}

void drawNotice(Ui& ui, Ui::Impl& impl, BuildWorldUi& state, Texts& texts, float buttons) {
  const float s = impl.scale;
  texts.add(
      "Building a world uploads this route to Pelvantir's builder. It stays private to you unless you share "
      "it.",
      19, ink);
  // Both buttons are called before either result is used, as the call draws the button too.
  const bool agreed =
      impl.button("Upload and build", {texts.x, buttons, 260 * s, 54 * s}, ButtonStyle::Primary);
  const bool cancelled =
      impl.button("Cancel", {texts.x + 272 * s, buttons, 160 * s, 54 * s}, ButtonStyle::Secondary);
  if (agreed) ask(ui, "build-request", state.roadId);
  if (agreed || cancelled) state.confirmUpload = false;
}

using State = pv::social::WorldBuildState;

// LeftSheet tells the caller that the sheet was closed, so nothing more of it may be drawn in this
// frame.
enum class Next { Stay, LeftSheet };

Next drawState(Ui& ui, Ui::Impl& impl, const UiFrame& frame, BuildWorldUi& state, const CreationsView& view,
               Texts& texts, float buttons) {
  const float s = impl.scale;
  const pv::social::WorldBuild& build = view.generation;
  const auto button = [&](std::string_view label, float width) {
    return impl.button(label, {texts.x, buttons, width * s, 54 * s}, ButtonStyle::Primary);
  };
  switch (build.state) {
    case State::signedOut:
      texts.add(build.text, 18, faded(ink, 0.8f));
      texts.add(signInText(frame, "Sign in to build a world.",
                           "Building one needs an account, and this build of Pelvantir has none."),
                17, faded(ink, 0.7f), 12);
      // The order matters: where no account is offered, the button isn't even drawn.
      if (!frame.account.offered || !button("Sign in", 200)) return Next::Stay;
      ui.popSheet();
      // Road and name are captured by value, as this runs after the sign-in, when the sheet's
      // state and the view may have changed.
      requireSignIn(ui, frame, [road = state.roadId, name = view.buildRoadName](Ui& back) {
        openBuildWorld(back, road, name);  // the builder is asked anew
      });
      return Next::LeftSheet;
    case State::waiting:
      texts.waiting("Asking the builder…");
      return Next::Stay;
    case State::ready:
      texts.add(build.text, 18, faded(ink, 0.85f));
      texts.add(build.download, 15, faded(ink, 0.6f), 16);
      if (!button("▶  Ride with its world", 300)) return Next::Stay;
      ask(ui, "build-ride", state.roadId);
      ui.closeSheets();
      return Next::LeftSheet;
    case State::building:
      texts.waiting(build.progress);
      texts.add(build.partsLine, 16, ink);
      texts.add(build.text, 16, faded(ink, 0.7f), build.partsLine.empty() ? 0 : 8);
      return Next::Stay;
    case State::ownersOnly:
      texts.add(build.text, 18, faded(ink, 0.75f));
      return Next::Stay;
    case State::canBeBuilt:
      // The one state that goes on below the switch; the others return from it.
      break;
  }
  if (!build.error.empty()) texts.add("⚠  " + build.error, 17, accent);
  texts.add(build.text, 17, faded(ink, 0.78f), build.error.empty() ? 0 : 10);
  texts.add(build.creditsNote, 15, faded(ink, 0.6f), 14);
  // The button is called before buildBusy is tested a second time, so it stays visible as
  // "Uploading…" while presses do nothing.
  if (!build.action.empty() && button(view.buildBusy ? "Uploading…" : build.action, 260) && !view.buildBusy)
    state.confirmUpload = true;
  return Next::Stay;
}

}  // namespace

void openBuildWorld(Ui& ui, std::string_view roadId, std::string_view roadName) {
  // Drops an agreement left from another road. askedAt starts at now, since the question posted
  // below counts as the first one.
  ui.impl->state<BuildWorldUi>() = {std::string(roadId), false, ui.impl->time};
  ui.post({.kind = Action::Share,
           .text = "build-open",
           .text2 = std::string(roadId),
           .text3 = std::string(roadName)});
  ui.openSheet(Sheet::BuildWorld);
}

void drawBuildWorld(Ui& ui, Ui::Impl& impl, UiFrame& frame) {
  const CreationsView& view = viewOf(frame);
  BuildWorldUi& state = impl.state<BuildWorldUi>();
  const float s = impl.scale;
  const Dialog dialog = dialogFrame(impl, "Build a world for this road", 760, 470);
  const UiRect& panel = dialog.panel;
  if (view.sample) sampleMark(impl, panel.x + panel.w - 250 * s, panel.y + 14 * s);
  // The view can still hold the answer for the road opened before. Until its id matches, only the
  // spinner is shown, so no button acts on the wrong road's state.
  const bool answered = view.sample || view.buildCreation == state.roadId;
  Texts texts{impl, dialog.content.x, panel.y + 72 * s, dialog.content.w};
  impl.label(answered ? view.buildRoadName : "", texts.x, texts.y, {.size = 18 * s, .maxWidth = texts.width},
             secondaryText);
  texts.y = panel.y + 116 * s;
  const float buttons = panel.y + panel.h - 86 * s;

  constexpr double askEvery = 20;  // seconds, while the builder works or doesn't answer
  // The first half catches a clock that has started again. Asked at 100, the next question is due
  // after 120, but also at 5, where it would otherwise wait for the old time to come round.
  const bool due = impl.time < state.askedAt || impl.time > state.askedAt + askEvery;
  const bool unfinished = view.generation.building || view.generation.state == State::waiting;
  if (unfinished && due && !view.sample) {
    // Set before the answer comes, or each frame until then would post another question.
    state.askedAt = impl.time;
    ask(ui, "build-refresh", state.roadId);
  }

  // The notice takes the place of the whole lower part, so its buttons don't share their spot with
  // those of drawState.
  if (state.confirmUpload) return drawNotice(ui, impl, state, texts, buttons);
  if (!answered) {
    texts.waiting("Asking the builder…");
  } else {
    if (drawState(ui, impl, frame, state, view, texts, buttons) == Next::LeftSheet) return;
    impl.label(view.buildMessage, texts.x, buttons - 36 * s, {.size = 15 * s, .maxWidth = texts.width},
               accent);
  }
  if (closeButton(impl, {panel.x, buttons, panel.w, 0}, "Done", 150, 54, 0)) state.confirmUpload = false;
}

}  // namespace pvw
