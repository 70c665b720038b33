/*
 * A sheet with one text field whose content is posted as a problem report. The note lives in the
 * interface's state, so it outlasts the sheet until it is sent.
 */
#include <utility>

#include "pv/base/text.h"
#include "ui/kit/forms.h"
#include "ui/kit/sheets.h"

// The rider tells what went wrong.
namespace pvw {
namespace {

struct ProblemNote {
  std::string text;  // stays when the sheet is closed without sending
};

void drawReportProblem(Ui& ui, Ui::Impl& impl, UiFrame&) {
  constexpr std::size_t longestNote = 2000;  // bytes
  const float s = impl.scale;
  ProblemNote& note = impl.state<ProblemNote>();
  const Dialog dialog = dialogFrame(impl, "Report a problem", 700, 440, {.titleSize = 32});
  const UiRect& area = dialog.content;
  const float intro = impl.paragraph(
      "What did you see? Your note goes with this session's diagnostics: the screens, the errors, the frame rate and "
      "this PC's graphics. Nothing else.",
      area.x, area.y, area.w, 16 * s, faded(ink, 0.65f));
  // Starts below the measured height of the paragraph, which grows when its words wrap into more
  // lines.
  FieldColumn fields(impl, area.x, area.y + intro + 20 * s, area.w);
  const bool entered = fields.field("YOUR NOTE", note.text, {.limit = longestNote});
  // A note of nothing but blanks doesn't count as written.
  const bool written = !pv::trimText(note.text).empty();
  const int clicked = footer(impl, dialog.panel, {{"Send", ButtonStyle::Primary, written, entered}, {"Cancel"}},
                             {.fromBottom = 84, .height = 54});
  // The numbers follow the footer's list: 0 is Send, 1 is Cancel. Cancel leaves the note in place.
  if (clicked == 1) return ui.popSheet();
  if (clicked != 0) return;
  // The exchange empties the note while handing it over, so the next report starts blank.
  ui.post({.kind = Action::ReportProblem, .text = pv::truncateBytes(std::exchange(note.text, {}), longestNote)});
  ui.popSheet();
}

}  // namespace

ScreenFamily reportProblemSheet() {
  return {.sheets = {{.number = Sheet::ReportProblem, .draw = drawReportProblem}}};
}

}  // namespace pvw
