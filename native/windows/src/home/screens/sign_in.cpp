/*
 * Three sheets that share one AccountForms, which holds the typed text and the request under way.
 * Each draw first reads the request's outcome, then draws fields and buttons to match, and asks
 * again when the first button is pressed. Nothing waits for the answer: it turns up in a later
 * frame, and until then the button is off. Because the text lives outside the sheets it outlasts a
 * change between them, and forgetTyped, run as a step of the family, decides when it goes.
 */
#include "history/history.h"
#include "home/screens/account_forms.h"
#include "links/link_view.h"
#include "platform/secret.h"
#include "rider/rider_view.h"
#include "ui/kit/figures.h"
#include "ui/kit/forms.h"
#include "ui/kit/sheets.h"
#include "ui/ui_frame.h"
#include "ui/ui_numbers.h"

// Signing in, a new account, a forgotten password.
namespace pvw {

namespace {

constexpr float titleSize = 32;
constexpr FooterLook buttons = {.fromBottom = 84, .height = 54};

// One of these sheets in place of the other.
void replaceBy(Ui& ui, Sheet other) {
  // The pop comes first, as it takes whatever lies on top. What lay beneath stays there, so Cancel
  // in the new sheet doesn't lead back through the old one.
  ui.popSheet();
  ui.stackSheet(other);
}

// More comes onto the page for who has signed in, and would push the focus along.
void leaveSignedIn(Ui& ui) {
  ui.at(ui.page).focus = 0;
  ui.closeSheets();
}

// Less than the other two sheets ask for: a rider view is enough to sign in, before the training
// data is loaded. drawSignIn must therefore not count on frame.history, which markSample reads.
bool hasAccount(const UiFrame& frame) {
  return frame.rider != nullptr;
}

void drawSignIn(Ui& ui, Ui::Impl& impl, UiFrame& frame) {
  AccountForms& forms = impl.state<AccountForms>();
  const Outcome& outcome = forms.request.answer(impl);
  // Tested before anything is drawn, since the sheets are closed here and the form has no more
  // use.
  if (outcome.state == Outcome::Done) return leaveSignedIn(ui);
  const bool busy = outcome.state == Outcome::Waiting;
  const float s = impl.scale;
  // The two other forms are shown only with training data loaded, so they aren't offered before.
  // CreateAccount is looked up for both, as this family registers them together.
  const bool others = ui.hasSheet(Sheet::CreateAccount) && trainingLoaded(frame);
  const float below = others ? 58 : 0;
  const Dialog dialog = dialogFrame(impl, "Sign in", 560, 440 + below, {.titleSize = titleSize});
  const UiRect& area = dialog.content;
  FieldColumn fields(impl, area.x, area.y, area.w);
  fields.field("E-MAIL", forms.email);
  const bool entered = fields.field("PASSWORD", forms.password, {.masked = true});
  outcomeLine(impl, outcome, area.x, fields.bottom(), area.w);

  FooterLook look = buttons;
  // The second row of buttons needs 58 units: the panel grows from 440 to 498 and the main buttons
  // move from 84 to 142 above its bottom.
  look.fromBottom += below;
  const int clicked =
      footer(impl, dialog.panel,
             {{busy ? "Signing in…" : "Sign in", ButtonStyle::Primary, !busy, entered}, {"Cancel"}}, look);
  // footer answers the index of the pressed button in the order given: 0 asks, 1 leaves. A
  // negative number means none.
  if (clicked == 1) return ui.popSheet();
  if (clicked == 0)
    forms.request.ask(ui, {.kind = Action::SignIn, .text = forms.email, .text2 = forms.password});

  if (others) {
    const int other =
        footer(impl, dialog.panel,
               {{"Create an account", ButtonStyle::Quiet}, {"Forgot password", ButtonStyle::Quiet}},
               {.fromBottom = 72, .height = 42});
    // The address typed here goes along to the form that was chosen, so it needn't be typed twice.
    // The password doesn't.
    if (other == 0) forms.newEmail = forms.email;
    if (other == 1) forms.resetEmail = forms.email;
    // Returns at once, because this sheet has just been popped and the button below could replace
    // the new one.
    if (other >= 0) return replaceBy(ui, other == 0 ? Sheet::CreateAccount : Sheet::ResetPassword);
  }
  const UiRect code{area.x + area.w - 210 * s, dialog.panel.y + 30 * s, 210 * s, 40 * s};
  if (frame.link && frame.link->codesLookedUp && impl.button("Have a ride code?", code, ButtonStyle::Quiet))
    replaceBy(ui, Sheet::RideCode);
}

// Placed by the window and not by the dialog: 64 units in from the left and 20 above the bottom
// edge.
void markSample(Ui::Impl& impl, const UiFrame& frame) {
  if (frame.history->sampleMode) sampleMark(impl, 64 * impl.scale, impl.height - 20 * impl.scale);
}

void drawCreateAccount(Ui& ui, Ui::Impl& impl, UiFrame& frame) {
  AccountForms& forms = impl.state<AccountForms>();
  const Outcome& outcome = forms.request.answer(impl);
  if (outcome.state == Outcome::Done) return leaveSignedIn(ui);
  const bool busy = outcome.state == Outcome::Waiting;
  const Dialog dialog = dialogFrame(impl, "Create an account", 580, 620, {.titleSize = titleSize});
  const UiRect& area = dialog.content;
  // paragraph answers its height, and the fields start 20 units below it. A text that wraps onto
  // more lines pushes them down.
  const float intro = impl.paragraph(
      "The same account as the web Player and the iPhone app: your rides and profile on every device.",
      area.x, area.y, area.w, 16 * impl.scale, faded(ink, 0.65f));
  FieldColumn fields(impl, area.x, area.y + intro + 20 * impl.scale, area.w);
  fields.field("NAME (OPTIONAL)", forms.newName);
  fields.field("E-MAIL", forms.newEmail);
  const bool entered = fields.field("PASSWORD (8 CHARACTERS OR MORE)", forms.newPassword, {.masked = true});
  outcomeLine(impl, outcome, area.x, fields.bottom(), area.w);
  markSample(impl, frame);
  const int clicked = footer(
      impl, dialog.panel,
      {{busy ? "Creating…" : "Create account", ButtonStyle::Primary, !busy, entered}, {"Cancel"}}, buttons);
  if (clicked == 1) return ui.popSheet();
  if (clicked == 0)
    forms.request.ask(ui, {.kind = Action::CreateAccount,
                           .text = forms.newEmail,
                           .text2 = forms.newPassword,
                           .text3 = forms.newName});
}

void drawResetPassword(Ui& ui, Ui::Impl& impl, UiFrame& frame) {
  AccountForms& forms = impl.state<AccountForms>();
  // There is no early leave on Done here, unlike in the other two: nobody is signed in by this.
  // The sheet stays to show the outcome, and its second button reads "Close".
  const Outcome& outcome = forms.request.answer(impl);
  const bool busy = outcome.state == Outcome::Waiting;
  const Dialog dialog = dialogFrame(impl, "Reset your password", 580, 420, {.titleSize = titleSize});
  const UiRect& area = dialog.content;
  const float intro =
      impl.paragraph("We send a link to your e-mail. It opens the reset page in your browser.", area.x,
                     area.y, area.w, 16 * impl.scale, faded(ink, 0.65f));
  FieldColumn fields(impl, area.x, area.y + intro + 20 * impl.scale, area.w);
  const bool entered = fields.field("E-MAIL", forms.resetEmail);
  outcomeLine(impl, outcome, area.x, fields.bottom(), area.w);
  markSample(impl, frame);
  const int clicked =
      footer(impl, dialog.panel,
             {{busy ? "Sending…" : "Send link", ButtonStyle::Primary, !busy, entered}, {"Close"}}, buttons);
  if (clicked == 1) return ui.popSheet();
  if (clicked == 0) forms.request.ask(ui, {.kind = Action::ResetPassword, .text = forms.resetEmail});
}

// However a sheet was left, its password is gone. Names and addresses are once somebody is signed in: the next one who
// wants to may be another rider.
void forgetTyped(Ui& ui, Ui::Impl& impl, UiFrame& frame) {
  AccountForms& forms = impl.state<AccountForms>();
  const Sheet top = ui.topSheet();
  // The sheet on top keeps its own password and the others lose theirs; with no sheet open all
  // three go. They are wiped, since clear() on a string only sets its length and leaves the
  // characters in memory.
  if (top != Sheet::SignIn) platform::wipe(forms.password);
  if (top != Sheet::CreateAccount) platform::wipe(forms.newPassword);
  if (top != Sheet::DeleteAccount) platform::wipe(forms.deletionPassword);
  // Until then names and addresses stay, so that a cancelled form can be taken up again and the
  // address survives the change between forms.
  if (!frame.account.signedIn || top != Sheet::None) return;
  // Pointers, because a list of the strings themselves would hold copies and clear those.
  for (std::string* typed : {&forms.email, &forms.newName, &forms.newEmail, &forms.resetEmail})
    typed->clear();
}

}  // namespace

ScreenFamily signInSheets() {
  return {.sheets = {{.number = Sheet::SignIn,
                      .draw = drawSignIn,
                      .shownWhen = hasAccount,
                      .otherwise = Otherwise::Leave},
                     {.number = Sheet::CreateAccount,
                      .draw = drawCreateAccount,
                      .shownWhen = trainingLoaded,
                      .otherwise = Otherwise::Leave},
                     {.number = Sheet::ResetPassword,
                      .draw = drawResetPassword,
                      .shownWhen = trainingLoaded,
                      .otherwise = Otherwise::Leave}},
          .steps = {forgetTyped}};
}

}  // namespace pvw
