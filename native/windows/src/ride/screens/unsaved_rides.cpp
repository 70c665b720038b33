/*
 * Asks what to do when rides could not be saved, with a text put into the sheet's state before it
 * opens. Both answers post the same Quit; they differ in whether the sheet is still open by then.
 */
#include "ride/screens/unsaved_rides.h"

#include "ui/kit/sheets.h"
#include "ui/registry.h"
#include "ui/ui_numbers.h"

namespace pvw {
namespace {

struct UnsavedRides {
  std::string text;
};

void unsavedRides(Ui& ui, Ui::Impl& impl, UiFrame&) {
  const Answer answer = confirm(impl, {.title = "Not everything is saved",
                                       .body = impl.state<UnsavedRides>().text,
                                       .action = "Try again",
                                       .cancel = "Quit anyway",
                                       .focused = Answer::Yes,
                                       .cancelLeft = false,
                                       .width = 640});
  // Without an answer the sheet stays and asks again in the next frame.
  if (answer == Answer::None) return;
  if (answer == Answer::Yes) ui.popSheet();  // whoever is asked a second time goes
  ui.post(Action::Quit);
}

}  // namespace

void askAboutUnsavedRides(Ui& ui, const std::string& text) {
  ui.impl->state<UnsavedRides>().text = text;
  ui.openSheet(Sheet::UnsavedRides);
}

ScreenFamily unsavedRidesSheets() {
  return {.sheets = {{.number = Sheet::UnsavedRides, .draw = unsavedRides}}};
}

}  // namespace pvw
