/*
 * Lays out sheets and their buttons and reports what was clicked. dialogFrame draws the panel and
 * answers the room left for content, footer places equal buttons at its foot, and confirm joins
 * the two into a complete question. Sizes come in as units and are scaled here, while the
 * rectangles handed back are pixels. Focus and a pending question live in Ui::Impl between frames.
 */
#include "ui/kit/sheets.h"

#include <algorithm>

namespace pvw {

Dialog dialogFrame(Ui::Impl& impl, std::string_view title, float width, float height,
                   const DialogLook& look) {
  const float s = impl.scale, inset = look.inset * s;
  const UiRect panel = impl.sheet(width * s, height * s);
  const float room = panel.w - 2 * inset;
  impl.label(title, look.centred ? panel.x + panel.w / 2 : panel.x + inset, panel.y + 28 * s,
             {.size = look.titleSize * s, .weight = 600, .maxWidth = room}, ink,
             look.centred ? Align::Centre : Align::Left);
  // Space above the title, its line height and the gap below it: a title of size 28 puts the
  // content 83.24 units down.
  const float top = (28 + 1.33f * look.titleSize + 18) * s;
  return {panel, {panel.x + inset, panel.y + top, room, panel.h - top - inset}};
}

// Counts on from the id the next widget will get, so it has to run before the buttons are drawn; 1
// means the second button from here.
void focusFirst(Ui::Impl& impl, int buttonsOn) {
  // lastIdCount is 0 in the first frame of a sheet only.
  if (impl.interactive && impl.lastIdCount == 0) impl.focusId = impl.nextId + buttonsOn;
}

int footer(Ui::Impl& impl, const UiRect& panel, std::initializer_list<FooterButton> buttons,
           const FooterLook& look) {
  const float s = impl.scale, gap = 12 * s, inset = look.inset * s;
  const auto count = static_cast<float>(buttons.size());
  // At scale 1, a panel 560 wide with two buttons leaves (560 - 72 - 12) / 2 = 238 for each.
  const float w = (panel.w - 2 * inset - gap * (count - 1)) / count;
  UiRect rect{panel.x + inset, panel.y + panel.h - look.fromBottom * s, w, look.height * s};
  if (look.firstFocus > 0) focusFirst(impl, look.firstFocus);
  int clicked = -1, number = 0;
  for (const FooterButton& button : buttons) {
    // The loop goes on after a click, so the remaining buttons are still drawn in this frame.
    if (impl.button(button.label, rect, button.style, {.enabled = button.enabled, .entered = button.entered}))
      clicked = number;
    rect.x += w + gap;
    ++number;
  }
  return clicked;
}

float sheetRowPitch(const Ui::Impl& impl, const UiRect& panel, float wanted, float others, float rows) {
  // A panel 600 units high with 200 taken and 8 rows gives 50, even if 62 was wanted. The least of
  // one row avoids dividing by zero.
  return std::min(wanted, (panel.h / impl.scale - others) / std::max(rows, 1.0f));
}

bool closeButton(Ui::Impl& impl, const UiRect& panel, std::string_view label, float width, float height,
                 float fromBottom) {
  const float s = impl.scale;
  const UiRect rect{panel.x + panel.w - (36 + width) * s, panel.y + panel.h - fromBottom * s, width * s,
                    height * s};
  if (!impl.button(label, rect, ButtonStyle::Secondary)) return false;
  impl.ui.leaveSheet();
  return true;
}

bool askTwice(Ui::Impl& impl, std::string_view label, std::string_view question, const UiRect& rect,
              const ButtonOptions& options) {
  // The label itself marks the pending question, so buttons that share a dialog need different
  // labels. Clicking another such button moves the question there.
  const bool asked = impl.asked == label;
  if (!impl.button(asked ? question : label, rect, asked ? ButtonStyle::Secondary : ButtonStyle::Quiet,
                   options))
    return false;
  impl.asked = asked ? "" : label;
  return asked;
}

Answer confirm(Ui::Impl& impl, const Question& question) {
  const float s = impl.scale;
  // The body is measured before the frame because the sheet's height depends on it. The 72 is the
  // default inset of 36 on both sides and must follow it.
  const float bodySize = 18 * s, room = std::min(question.width * s, impl.width - 24 * s) - 72 * s;
  const TextEntry& body = impl.text(question.body, {.size = bodySize, .maxWidth = room, .wrap = true});
  const Dialog dialog = dialogFrame(impl, question.title, question.width, 190 + body.height / s);
  impl.drawText(body, dialog.content.x, dialog.content.y, faded(ink, 0.8f));
  const FooterButton no{question.cancel, ButtonStyle::Secondary, true},
      yes{question.action, ButtonStyle::Primary, true};
  // Places count from the left, as footer does; with two buttons, 1 - noPlace is the other one.
  const int noPlace = question.cancelLeft ? 0 : 1;
  const int first = question.focused == Answer::Yes ? 1 - noPlace : noPlace;
  const int clicked = question.cancelLeft ? footer(impl, dialog.panel, {no, yes}, {.firstFocus = first})
                                          : footer(impl, dialog.panel, {yes, no}, {.firstFocus = first});
  return clicked < 0 ? Answer::None : clicked == noPlace ? Answer::No : Answer::Yes;
}

}  // namespace pvw
