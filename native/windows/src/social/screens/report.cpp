/*
 * Lets a rider report something or block the rider behind it, in one sheet that passes through
 * several stages. openReport fills a fresh form and opens the sheet, and drawReport then draws
 * whichever stage the form is in. The menu leads to the report or to the block confirmation; both
 * send a request, keep its number in the form and move on to the result, which looks up the answer
 * by that number. A rider who is not signed in is sent from the menu to the sign-in, while the
 * form keeps its target.
 */
#include "social/screens/report.h"

#include <iterator>

#include "pv/base/text.h"
#include "rider/sign_in.h"
#include "social/screens/social_screens.h"
#include "ui/kit/forms.h"
#include "ui/kit/lists.h"
#include "ui/kit/sheets.h"
#include "ui/ui_numbers.h"

namespace pvw {
namespace {

// The position in this list is what a report sends as its index, so reordering or inserting
// changes the meaning of the numbers.
constexpr std::string_view reasons[] = {
    "Spam or scam",        "Harassment or bullying",   "Hate",          "Sexual content",
    "Violence or threats", "Pretending to be someone", "Something else"};

// There is one form for the whole interface, kept between frames. A reason of -1 means that none
// is chosen yet.
struct ReportForm {
  ReportTarget target;
  ReportStage stage = ReportStage::Menu;
  int reason = -1;
  std::string note;
  RequestNumber request = 0;
};

// The view points into the form, so it must not outlive a change of the target; the callers copy
// it into a string at once.
std::string_view nameOf(const ReportForm& form) {
  return form.target.name.empty() ? std::string_view("this rider") : form.target.name;
}

// The sheet stays open while its controls change, so the focus must not remain on one of the
// previous stage.
void goOn(Ui& ui, ReportForm& form, ReportStage stage) {
  form.stage = stage;
  ui.impl->resetFocus();
}

void drawMenu(Ui& ui, Ui::Impl& impl, const UiFrame& frame, ReportForm& form, const SocialState& state) {
  const float s = impl.scale;
  const bool blocks = form.target.blocking == ReportTarget::Blocking::Offered;
  const std::string_view invitation = state.signedIn ? "" : signInText(frame, "Sign in to report or block.");
  // The two base heights differ by 66, one row of 56 and its gap of 10. The 40 for the invitation
  // match the step that y takes below.
  const float height = (blocks ? 332.0f : 266.0f) + (invitation.empty() ? 0 : 40);
  const Dialog dialog = dialogFrame(impl, form.target.title, 560, height, {.inset = 32, .titleSize = 22});
  float y = dialog.panel.y + 84 * s;
  if (!invitation.empty()) {
    impl.label(invitation, dialog.content.x, y, {.size = 16 * s}, faded(ink, 0.7f));
    y += 40 * s;
  }
  RowList rows(impl, dialog.content.x, y, dialog.content.w, 56, 10);
  const bool report = rows.row("Report…", "Tell the moderators");
  // When blocking is not offered, && keeps the row from being drawn at all.
  const bool block =
      blocks && rows.row("Block " + std::string(nameOf(form)), "Neither of you sees the other");

  const UiRect& panel = dialog.panel;
  const float buttons = panel.y + panel.h - 76 * s;
  if (!state.guidelinesUrl.empty() &&
      impl.button("Community guidelines", {panel.x + 32 * s, buttons + 2 * s, 260 * s, 48 * s},
                  ButtonStyle::Quiet))
    ui.post({.kind = Action::Moderation, .text = "guidelines"});
  if (impl.button("Cancel", {panel.x + panel.w - 192 * s, buttons, 160 * s, 52 * s}, ButtonStyle::Secondary))
    return ui.leaveSheet();
  if (!report && !block) return;
  if (state.signedIn) return goOn(ui, form, report ? ReportStage::ReportForm : ReportStage::BlockConfirm);
  // The callback opens the sheet directly and not through openReport, which would need the target
  // again. The form is still at the menu with the same target.
  ui.popSheet();
  requireSignIn(ui, frame, [](Ui& back) { back.openSheet(Sheet::Report); });
}

void drawForm(Ui& ui, Ui::Impl& impl, ReportForm& form, const SocialState& state) {
  constexpr int longestNote = 500;  // bytes
  const float s = impl.scale;
  const Dialog dialog = dialogFrame(impl, "Report", 640, 764, {.titleSize = 30});
  const float x = dialog.content.x, w = dialog.content.w;
  float y = dialog.panel.y + 74 * s;
  impl.label(form.target.title, x, y, {.size = 16 * s, .maxWidth = w}, faded(secondaryText, 0.95f));
  impl.sectionLabel("WHAT IS WRONG?", x, y + 46 * s, faded(ink, 0.62f));
  RowList rows(impl, x, y + 58 * s, w, 46, 6);
  // The mark is chosen before the click is known, so a newly picked reason shows its dot from the
  // next frame on.
  for (int i = 0; i < std::ssize(reasons); ++i)
    if (rows.row(reasons[i], form.reason == i ? "●" : "")) form.reason = i;
  y = rows.bottom() + 32 * s;
  const bool entered = impl.textField("A NOTE FOR THE MODERATORS (OPTIONAL)", &form.note, {x, y, w, 52 * s},
                                      {.limit = longestNote});
  impl.paragraph("Reports are private: nobody is told who reported. We review every report within 24 hours.",
                 x, y + 60 * s, w, 14 * s, faded(ink, 0.55f));
  // A reason is required, the note is not.
  const ButtonOptions ready{.enabled = form.reason >= 0, .entered = entered};
  if (!socialFooter(ui, impl, dialog.panel, state, {"Send report", "Sending…", ButtonStyle::Primary, ready}))
    return;
  // Trims only the copy that is sent. The number returned is what drawResult needs to find the
  // answer.
  form.request = ui.ask({.kind = Action::Report,
                         .text = form.target.kind,
                         .text2 = form.target.id,
                         .text3 = pv::trimText(form.note),
                         .index = form.reason});
  goOn(ui, form, ReportStage::Result);
}

void drawBlock(Ui& ui, Ui::Impl& impl, ReportForm& form, const SocialState& state) {
  const float s = impl.scale;
  const Dialog dialog = dialogFrame(impl, "Block " + std::string(nameOf(form)) + "?", 620, 340);
  impl.paragraph(
      "You will not see each other's posts, rides, races or shared creations, and they cannot invite you or "
      "join your rides. They are not told. You can unblock them in Settings → Blocked riders.",
      dialog.content.x, dialog.panel.y + 84 * s, dialog.content.w, 17 * s, faded(ink, 0.8f));
  if (!socialFooter(ui, impl, dialog.panel, state, {"Block", "Blocking…", ButtonStyle::Secondary})) return;
  // The verb takes the first text here, so kind and id each sit one field later than in a report.
  form.request = ui.ask(
      {.kind = Action::Moderation, .text = "block", .text2 = form.target.kind, .text3 = form.target.id});
  goOn(ui, form, ReportStage::Result);
}

void drawResult(Ui& ui, Ui::Impl& impl, const ReportForm& form, const SocialState& state) {
  const float s = impl.scale;
  const Outcome::State answer = ui.answerTo(form.request).state;
  // Anything other than waiting or done is treated as a failure. state.message supplies the text
  // in both cases, and only the colour differs.
  const bool sending = answer == Outcome::Waiting, good = answer == Outcome::Done;
  const Dialog dialog = dialogFrame(impl,
                                    sending ? "Sending…"
                                    : good  ? "Done"
                                            : "That did not work",
                                    600, 280);
  if (!sending)
    impl.paragraph(state.message, dialog.content.x, dialog.panel.y + 84 * s, dialog.content.w, 17 * s,
                   good ? faded(ink, 0.85f) : accent);
  // Closing is possible while the request is still under way; it does not withdraw it.
  if (footer(impl, dialog.panel, {{"Close", sending ? ButtonStyle::Secondary : ButtonStyle::Primary}}) == 0)
    ui.leaveSheet();
}

}  // namespace

void openReport(Ui& ui, ReportTarget target) {
  // Assigns the whole form, so stage, reason and request fall back to their defaults and nothing
  // of an earlier report carries over.
  ui.impl->state<ReportForm>() = {.target = std::move(target), .note = {}};
  ui.openSheet(Sheet::Report);
}

void openSampleReport(Ui& ui, ReportTarget target, ReportStage stage, int reason) {
  openReport(ui, std::move(target));
  // Has to follow openReport, which resets both fields. No request is sent, so request stays 0.
  ui.impl->state<ReportForm>().stage = stage;
  ui.impl->state<ReportForm>().reason = reason;
}

void drawReport(Ui& ui, Ui::Impl& impl, UiFrame& frame) {
  ReportForm& form = impl.state<ReportForm>();
  const SocialState& state = communityOf(frame);
  // Without a default, compilers can warn when a new stage is not handled here.
  switch (form.stage) {
    case ReportStage::Menu:
      return drawMenu(ui, impl, frame, form, state);
    case ReportStage::ReportForm:
      return drawForm(ui, impl, form, state);
    case ReportStage::BlockConfirm:
      return drawBlock(ui, impl, form, state);
    case ReportStage::Result:
      return drawResult(ui, impl, form, state);
  }
}

}  // namespace pvw
