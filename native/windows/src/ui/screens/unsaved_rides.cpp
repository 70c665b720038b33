/*
 * Asks whether to quit although something isn't saved. The caller's text is kept in the
 * interface's state, where the sheet reads it each time it is drawn.
 */
#include "ui/screens/unsaved_rides.h"

#include "ui/kit/sheets.h"
#include "ui/registry.h"

namespace pvw {
namespace {

struct UnsavedRides {
  std::string text;
};

void unsavedRides(Ui& ui, Ui::Impl& impl, UiFrame&) {
  const Answer answer = confirm(impl, {.title = "Not everything is saved",
                                       .body = impl.state<UnsavedRides>().text,
                                       .action = "Quit anyway",
                                       .cancel = "Try again",
                                       .width = 640});
  if (answer == Answer::None) return;
  // Both answers post Quit. "Try again" takes the sheet away first, while "Quit anyway" leaves it
  // open.
  if (answer == Answer::No) ui.popSheet();  // whoever is asked a second time goes
  ui.post(Action::Quit);
}

}  // namespace

void askAboutUnsavedRides(Ui& ui, const std::string& text) {
  // Set before the sheet opens, so its first frame already has the text.
  ui.impl->state<UnsavedRides>().text = text;
  ui.openSheet(unsavedRidesSheet);
}

ScreenFamily unsavedRidesSheets() {
  return {.sheets = {{.number = unsavedRidesSheet, .draw = unsavedRides}}};
}

}  // namespace pvw
