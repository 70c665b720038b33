#include <utility>

#include "pv/base/text.h"
#include "rider/rider_settings.h"
#include "rider/rider_view.h"
#include "ui/kit/forms.h"
#include "ui/kit/sheets.h"
#include "ui/ui_frame.h"
#include "ui/ui_numbers.h"

// The rider tells what went wrong.
namespace pvw {
namespace {

constexpr std::size_t longestNote = 2000;  // bytes

struct ProblemNote {
  std::string text;   // stays until it was sent, also when the sheet is closed
  std::string rider;  // whose it is; "" before somebody has signed in
  RequestNumber sending = 0;
  std::string problem;  // why it was not sent
};

void drawReportProblem(Ui& ui, Ui::Impl& impl, UiFrame&) {
  const float s = impl.scale;
  ProblemNote& note = impl.state<ProblemNote>();
  const Dialog dialog = dialogFrame(impl, "Report a problem", 700, 460, {.titleSize = 32});
  const UiRect& area = dialog.content;
  const float intro = impl.paragraph(
      "What did you see? Your note goes with this session's diagnostics: the screens, the errors, the frame "
      "rate and this PC's graphics. Nothing else.",
      area.x, area.y, area.w, 16 * s, faded(ink, 0.65f));
  FieldColumn fields(impl, area.x, area.y + intro + 20 * s, area.w);
  const bool entered = fields.field("YOUR NOTE", note.text, {.limit = longestNote});
  messageLine(impl, note.problem, MessageKind::Error, area.x, fields.bottom(), area.w);
  const bool sending = note.sending != 0, written = !pv::trimText(note.text).empty();
  const int clicked = footer(
      impl, dialog.panel,
      {{sending ? "Sending…" : "Send", ButtonStyle::Primary, !sending && written, entered}, {"Cancel"}},
      {.fromBottom = 84, .height = 54});
  if (clicked == 1) return ui.popSheet();
  if (clicked != 0) return;
  note.problem.clear();
  note.sending = ui.ask({.kind = Action::ReportProblem, .text = pv::truncateBytes(note.text, longestNote)});
}

// Also while the sheet is closed: what was sent is not offered again.
void followNote(Ui& ui, Ui::Impl& impl, UiFrame& frame) {
  ProblemNote& note = impl.state<ProblemNote>();
  const bool someone = frame.rider && !frame.rider->email.empty();  // the address itself may change
  const std::string who = someone ? frame.rider->settings.ownOf : "";
  if (!who.empty() && who != note.rider && !std::exchange(note.rider, who).empty()) note.text.clear();
  const Outcome& outcome = ui.answerTo(note.sending);
  if (outcome.state == Outcome::None || outcome.state == Outcome::Waiting) return;
  note.sending = 0;
  const bool open = ui.topSheet() == Sheet::ReportProblem, sent = outcome.state == Outcome::Done;
  if (open && !sent) {
    note.problem = outcome.text;
    return;
  }
  ui.tell(outcome.text);
  if (!sent) return;
  note.text.clear();
  if (open) ui.popSheet();
}

}  // namespace

ScreenFamily reportProblemSheet() {
  return {.sheets = {{.number = Sheet::ReportProblem, .draw = drawReportProblem}}, .steps = {followNote}};
}

}  // namespace pvw
