#include "social/screens/social_page.h"

#include <utility>

#include "rider/sign_in.h"
#include "ui/header.h"
#include "ui/kit/figures.h"
#include "ui/kit/forms.h"
#include "ui/kit/sheets.h"
#include "ui/ui_frame.h"
#include "ui/ui_numbers.h"

namespace pvw {

const SocialState& communityOf(const UiFrame& frame) {
  static const SocialState none;
  return frame.community ? *frame.community : none;
}

namespace {

void startAtTop(Ui& ui, Ui::Impl& impl) {
  if (std::exchange(impl.state<SocialUi>().framedPage, ui.page) == ui.page && !impl.scrollJump) return;
  impl.scroll = impl.scrollTarget = 0;
  impl.scrollJump = false;
}

// Once in a run, before the rider meets others.
void showGuidelines(Ui& ui, Ui::Impl& impl, const SocialState& state) {
  SocialUi& social = impl.state<SocialUi>();
  if (ui.page != Page::Groups || !state.signedIn || state.sampleData || state.guidelinesAcknowledged ||
      !ui.sheets.empty() || waitsForSignIn(ui) || std::exchange(social.guidelinesShown, true))
    return;
  ui.openSheet(Sheet::Guidelines);
}

}  // namespace

void hubPage(Ui& ui, Ui::Impl& impl, UiFrame& frame, DrawSocialContent draw) {
  const float s = impl.scale;
  const SocialState& state = communityOf(frame);
  const Page page = ui.page;
  startAtTop(ui, impl);
  PageScroll scroll(impl);
  PageColumn column{ui, impl, frame, scroll, {}, 64 * s, impl.width - 128 * s, scroll.top()};
  draw(column, state);
  if (ui.page != page) return;
  scroll.finish(column.y + 40 * s);
  impl.fillRoundRect({0, 0, impl.width, pageHeaderHeight * s}, 0, panelColour);
  topBar(ui, impl, frame);
  if (ui.page != page) return;
  accountChip(ui, impl, frame);
  showGuidelines(ui, impl, state);
}

void sectionTitle(PageColumn& column, std::string_view text, float below) {
  column.impl.sectionLabel(text, column.x, column.y + column.units(12), faded(ink, 0.62f));
  column.y += column.units(below);
}

void wrapped(PageColumn& column, std::string_view text, float size, Colour colour, float below) {
  column.y += column.impl.paragraph(text, column.x, column.y, column.width, column.units(size), colour);
  column.y += column.units(below);
}

bool socialFooter(Ui& ui, Ui::Impl& impl, const UiRect& panel, const SocialState& state,
                  const DialogButton& button) {
  const float s = impl.scale, inset = 36 * s, w = (panel.w - 2 * inset - 12 * s) / 2,
              y = panel.y + panel.h - 82 * s;
  if (!state.message.empty()) {
    const float room = panel.w - 2 * inset;
    const TextEntry& message = impl.text(state.message, {.size = 16 * s, .maxWidth = room, .wrap = true});
    impl.drawText(message, panel.x + inset, y - 12 * s - message.height, accent);
  }
  const ButtonStyle cancel =
      button.style == ButtonStyle::Primary ? ButtonStyle::Secondary : ButtonStyle::Primary;
  if (impl.button("Cancel", {panel.x + inset, y, w, 54 * s}, cancel)) {
    ui.leaveSheet();
    return false;
  }
  return busyButton(impl, button.label, button.busyLabel, state.busy ? Busy::Yes : Busy::No,
                    {panel.x + inset + w + 12 * s, y, w, 54 * s}, button.style, button.options);
}

}  // namespace pvw
