#include "rider/sign_in.h"

#include <utility>

#include "rider/rider_view.h"
#include "ui/ui_frame.h"
#include "ui/ui_impl.h"
#include "ui/ui_numbers.h"

namespace pvw {
namespace {

// What the rider was about to do when he was asked: impl.state<WaitsForSignIn>().
struct WaitsForSignIn {
  AfterSignIn then = {};  // empty: nothing waits
  bool sheetSeen = false;
};

}  // namespace

void requireSignIn(Ui& ui, const UiFrame& frame, AfterSignIn then) {
  if (frame.account.signedIn) return then(ui);
  if (!frame.account.offered)
    return ui.tell("This build of Pelvantir has no accounts: groups, races and rides with friends need one.");
  ui.impl->state<WaitsForSignIn>() = {std::move(then)};
  ui.post(Action::SignInWanted);
  ui.openSheet(Sheet::SignIn);
}

void goOnAfterSignIn(Ui& ui, const UiFrame& frame) {
  WaitsForSignIn& waiting = ui.impl->state<WaitsForSignIn>();
  if (!waiting.then) return;
  const Sheet top = ui.topSheet();
  if (top == Sheet::SignIn || top == Sheet::CreateAccount || top == Sheet::ResetPassword)
    waiting.sheetSeen = true;
  else if (frame.rider && frame.rider->signedIn)
    std::exchange(waiting, {}).then(ui);
  else if (waiting.sheetSeen || ui.sheets.empty())
    waiting = {};  // the rider thought better of it
}

bool waitsForSignIn(const Ui& ui) {
  return ui.impl->state<WaitsForSignIn>().then != nullptr;
}

std::string_view signInText(const UiFrame& frame, std::string_view invitation, std::string_view otherwise) {
  return frame.account.offered ? invitation : otherwise;
}

}  // namespace pvw
