#pragma once
#include "social/social_state.h"
#include "social/social_ui.h"
#include "ui/kit/page_column.h"

// The frame of the social pages and of the Studio's start page: one scroll under the top bar.
namespace pvw {

// column.y is where the page begins; it is left at the content's end. Once a click has opened another page the function
// returns at once.
using DrawSocialContent = void (*)(PageColumn& column, const SocialState& state);
void hubPage(Ui& ui, Ui::Impl& impl, UiFrame& frame, DrawSocialContent draw);

// An empty one when the hub doesn't run.
const SocialState& communityOf(const UiFrame& frame);

// --- pieces of these pages; heights in units of scale ---

void sectionTitle(PageColumn& column, std::string_view text, float below = 30);
// A box of texts: wraps, and moves the column on.
void wrapped(PageColumn& column, std::string_view text, float size, Colour colour, float below = 0);

// --- dialogs ---

// "Cancel" at the left, which closes the sheet, and what it is for at the right. True when that was clicked. The
// hub's last answer stands above them.
struct DialogButton {
  std::string_view label, busyLabel;
  ButtonStyle style =
      ButtonStyle::Primary;  // Secondary for what can't be undone: then "Cancel" is the bright one
  ButtonOptions options = {};
};
bool socialFooter(Ui& ui, Ui::Impl& impl, const UiRect& panel, const SocialState& state,
                  const DialogButton& button);

}  // namespace pvw
