#include "ui/ride_hud.h"
#include "ui/ui_frame.h"
#include "ui/ui_impl.h"

// The least that the program needs to be used: where it starts, and what is said while a world loads.
namespace pvw {
namespace {

void drawHome(Ui& ui, Ui::Impl& impl, UiFrame&) {
  const float s = impl.scale, middle = impl.width / 2, y = impl.height * 0.4f + 130 * s;
  impl.label("Pelvantir", middle, impl.height * 0.4f, {.size = 64 * s}, ink, Align::Centre);
  if (impl.button("Ride your GPX", {middle - 270 * s, y, 260 * s, 60 * s}, ButtonStyle::Primary)) ui.post(Action::OpenGpx);
  if (impl.button("Your roads", {middle + 10 * s, y, 260 * s, 60 * s}, ButtonStyle::Secondary)) {
    ui.post(Action::YourRoads);
    ui.showPage(Page::YourRoads);
  }
}

void drawLoading(Ui& ui, Ui::Impl& impl, UiFrame& frame) {
  const float s = impl.scale;
  const LoadingView& view = *frame.climb;
  const bool failed = !view.message.empty();
  impl.climbBackReady = failed;  // for the keys
  const float width = std::min(900 * s, impl.width * 0.8f);
  const float left = (impl.width - width) / 2;
  impl.label(view.name, left, impl.height * 0.35f, {.size = 40 * s}, ink);
  impl.paragraph(failed ? view.message : view.status, left, impl.height * 0.35f + 70 * s, width, 20 * s,
                 failed ? accent : ink);
  if (failed &&
      impl.button("Back", {left, impl.height * 0.35f + 190 * s, 180 * s, 54 * s}, ButtonStyle::Primary))
    ui.post(Action::Back);
}

bool hasLoadingView(const UiFrame& frame) {
  return frame.climb != nullptr;
}

}  // namespace

ScreenFamily plainPages() {
  return {.pages = {{.number = Page::Home, .draw = drawHome},
                    {.number = Page::Loading, .draw = drawLoading, .shownWhen = hasLoadingView}},
          .sheets = {},
          .steps = {}};
}

}  // namespace pvw
