/*
 * Describes the loading page, which shows a world's name with its status, or with an error message
 * and a way back. A message that isn't empty is what marks the failure.
 */
#include "ui/ride_hud.h"
#include "ui/ui_frame.h"
#include "ui/ui_impl.h"

// What is said while a world loads.
namespace pvw {
namespace {

void drawLoading(Ui& ui, Ui::Impl& impl, UiFrame& frame) {
  const float s = impl.scale;
  // Not checked for null here: hasLoadingView guards the page, and drawLoading must not be called
  // without it.
  const LoadingView& view = *frame.climb;
  const bool failed = !view.message.empty();
  // Written every frame, so it turns false again when a new load has no message.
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
  return {.pages = {{.number = Page::Loading, .draw = drawLoading, .shownWhen = hasLoadingView}},
          .sheets = {},
          .steps = {}};
}

}  // namespace pvw
