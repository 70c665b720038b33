// The panel that sends the land to the builder, and follows its world.
#include <algorithm>

#include "pv/base/format.h"
#include "rider/rider_view.h"
#include "rider/sign_in.h"
#include "studio/screens/land_page.h"
#include "ui/kit/texts.h"

namespace pvw {
namespace {

// Both ends are allowed. The message in drawBuildPanel names 2 and 32 km in words, so it must be
// changed together with these; a road of 32,150 m still passes.
constexpr double shortestRoad = 2000, longestRoad = 32200;  // metres

// Turns the builder's name for a step into words for the rider. A step that is not in the table
// reads "Building", so a new one does no harm before it gets its own line.
const char* stepText(std::string_view step) {
  constexpr std::pair<std::string_view, const char*> steps[] = {
      {"starting", "Getting ready"},
      {"shaping", "Turning your land into terrain and a road bench"},
      {"compile", "Planting and building the world"},
      {"phone", "Building the iPhone version"},
      {"upload", "Publishing it to you"},
  };
  const auto found = std::ranges::find(steps, step, &std::pair<std::string_view, const char*>::first);
  return found == std::end(steps) ? "Building" : found->second;
}

// Meant for a build that is queued or running. While it is queued, the number ahead decides: 2
// gives "Waiting: 2 ahead of yours", and 0 gives the line without a number.
std::string progressText(const TileStudioView& view) {
  if (view.buildStatus != "queued") return stepText(view.buildStep);
  return view.buildAhead >= 1 ? "Waiting: " + std::to_string(view.buildAhead) + " ahead of yours"
                              : "Waiting for the builder";
}

void waitingLine(Ui::Impl& impl, const std::string& text, float x, float y, float width) {
  const float s = impl.scale;
  impl.spinner(x + 14 * s, y + 16 * s, 10 * s, accent);
  impl.drawMiddle(impl.text(text, {.size = 16 * s, .weight = 600, .maxWidth = width - 36 * s}), x + 36 * s,
                  y + 16 * s, ink);
}

void drawSignIn(const LandPage& page, float x, float y, float width) {
  const float s = page.impl.scale;
  const std::string_view why =
      signInText(page.frame, "Building a world needs your account: the builder keeps it private to you.",
                 "Building a world needs an account, and this build of Pelvantir has none.");
  // The paragraph returns its height, so the button follows the text however many lines it takes.
  y += page.impl.paragraph(std::string(why), x, y, width, 14.5f * s, faded(ink, 0.75f));
  const std::string_view invitation = signInText(page.frame, "Sign in to build this world");
  const UiRect button = {x, y + 12 * s, std::min(320 * s, width), 50 * s};
  // With no invitation to show, the explanation stands alone and there is no button.
  if (!invitation.empty() && page.impl.button(invitation, button, ButtonStyle::Primary, {.focusable = false}))
    requireSignIn(page.ui, page.frame, [](Ui&) {});  // the page stays
}

void drawOrder(const LandPage& page, float x, float y, float width) {
  const TileStudioView& view = page.view;
  Ui::Impl& impl = page.impl;
  const float s = impl.scale;
  constexpr std::string_view lights[] = {"morning", "afternoon", "golden", "overcast"};
  constexpr std::string_view labels[] = {"Morning", "Afternoon", "Golden hour", "Overcast"};
  // The two lists go together by position: the first holds what is sent, the second what is shown.
  // A light that is not among them gives 4, which is none of the pills.
  const int chosen = static_cast<int>(std::ranges::find(lights, view.light) - lights);
  const int light = landPills(impl, labels, chosen, {x, y, width, 42 * s}, 14);
  if (light >= 0) page.ask("light", -1, 0, lights[light]);
  y += 52 * s;

  // A failed build moves the rest down by 24 units and leaves the button in place, so the rider
  // can try again.
  if (view.buildStatus == "failed") {
    impl.label(view.buildError.empty() ? "The build did not finish." : view.buildError, x, y,
               {.size = 13.5f * s, .maxWidth = width}, accent);
    y += 24 * s;
  }
  // Only exactly zero stops here. A negative count still gets the button, but returns before the
  // line that tells how many builds are left.
  if (view.credits == 0) {
    impl.label("You have used your complimentary builds.", x, y, {.size = 14 * s, .maxWidth = width},
               faded(ink, 0.75f));
    return;
  }
  const char* label = view.buildSending         ? "Sending the land…"
                      : view.builtWorld.empty() ? "Build this world"
                                                : "Build a new version";
  // The button is called before buildSending is tested, so it stays visible with its other label
  // while a second click is ignored.
  if (impl.button(label, {x, y, width, 52 * s}, ButtonStyle::Primary, {.focusable = false}) &&
      !view.buildSending)
    page.ask("build");
  if (view.credits < 0) return;
  std::string left = "Complimentary during early access: " + plural(view.credits, "build") + " left.";
  if (!view.builtWorld.empty()) left += " A new version replaces the one you ride; the land stays editable.";
  impl.label(left, x, y + 60 * s, {.size = 12.5f * s, .maxWidth = width}, faded(ink, 0.6f));
}

}  // namespace

// Shows one state at a time, in the order in which a rider must settle them: an account, a road,
// its length, the builder's first answer, a build under way, and at last the order itself.
void drawBuildPanel(LandPage& page) {
  const TileStudioView& view = page.view;
  Ui::Impl& impl = page.impl;
  const float s = impl.scale;
  const bool building = view.buildStatus == "queued" || view.buildStatus == "running";
  // The buttons for the finished world are hidden during a new build, whose text needs the room,
  // and from a rider who is signed out.
  const bool built = !view.builtWorld.empty() && !building && view.signedIn;
  // A failure's line and the buttons of an earlier world have room side by side.
  const UiRect panel = page.panel(built && view.buildStatus == "failed" ? 324 : 300);
  const float x = panel.x + 18 * s, width = panel.w - 36 * s;
  float y = panel.y + 16 * s;
  // Holds y by reference, so a note lands below the road's figures when those have moved it down.
  const auto note = [&](const std::string& text, Colour colour) {
    impl.paragraph(text, x, y, width, 14.5f * s, colour);
  };

  if (view.roadReady) {
    roadFigures(page, {"distance", "climbing", "steepest"}, x, y, width);
    y += 62 * s;
  }
  // The order matters: the length means something only once the road is ready, and the builder's
  // status only once there is an account to ask for.
  if (!view.signedIn) {
    drawSignIn(page, x, y, width);
  } else if (!view.roadReady) {
    note("Draw a road first: the world is built along it.", faded(ink, 0.75f));
  } else if (view.roadLength < shortestRoad || view.roadLength > longestRoad) {
    note("Draw a road between 2 and 32 km to build this world (it is " +
             pv::distanceText(view.roadLength, page.frame.imperial, 1) + ").",
         accent);
  } else if (!view.statusSeen) {
    waitingLine(impl, "Asking the builder…", x, y, width);
  } else if (building) {
    waitingLine(impl, progressText(view), x, y, width);
    impl.paragraph(
        "A world takes a few minutes. Keep shaping meanwhile: changes go into the next build. We tell you "
        "when it is ready.",
        x, y + 40 * s, width, 13.5f * s, faded(ink, 0.7f));
  } else {
    drawOrder(page, x, y, width);
  }

  if (built) {
    // Placed from the bottom of the panel, whatever stands above: 50 units high, with 14 left
    // below.
    const float half = (width - 8 * s) / 2, top = panel.y + panel.h - 64 * s;
    if (impl.button("▶  Ride it", {x, top, half, 50 * s}, ButtonStyle::Primary, {.focusable = false}))
      page.ask("rideBuilt");
    if (impl.button("World editor", {x + half + 8 * s, top, half, 50 * s}, ButtonStyle::Secondary,
                    {.focusable = false}))
      page.ask("editBuilt");
  }
  // Stands above the panel, outside the chain of states, so it can appear together with any of
  // them.
  if (!view.buildMessage.empty())
    impl.label(view.buildMessage, x, panel.y - 28 * s, {.size = 14 * s, .weight = 600, .maxWidth = width},
               warning);
}

}  // namespace pvw
