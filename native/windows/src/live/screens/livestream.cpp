/*
 * Draws the sheet of the live stream and turns presses into Stream actions. It reads the stream's
 * state from frame.live and doesn't change it: a press is posted as a word such as "quality" or
 * "save", and its result shows through the view. Only the typed key and server are held here, in a
 * StreamForm that is filled when the sheet is first drawn and wiped when it is left.
 * drawLivestream() needs frame.live, which is why hasStream() guards the sheet.
 */
#include "live/live_view.h"
#include "platform/secret.h"
#include "toolbox/servers.h"
#include "ui/kit/forms.h"
#include "ui/kit/lists.h"
#include "ui/kit/sheets.h"
#include "ui/ui_frame.h"
#include "ui/ui_numbers.h"

namespace pvw {
namespace {

// What the rider is typing. The key is forgotten once it is kept.
struct StreamForm {
  std::string key = {}, server = {};
  // Keeps later frames from putting the live server over what is being typed.
  bool filled = false;
  FormRequest saving = {};
};

// The index carries the wished value for "quality" and "auto", 1 for on and 0 for off; the other
// words leave it at -1.
void post(Ui& ui, const char* command, std::int32_t index = -1) {
  ui.post({.kind = Action::Stream, .text = command, .index = index});
}

void leaveForm(Ui& ui, Ui::Impl& impl) {
  StreamForm& form = impl.state<StreamForm>();
  // Wiped before the reset, because an assignment needn't overwrite the old characters.
  platform::wipe(form.key);
  form = {};
  ui.popSheet();
}

// The service that the build names, by the other way than the one typed.
void serverSwitch(Ui::Impl& impl, std::string& server, const UiRect& rect) {
  const bool secure = server.starts_with("rtmps://");
  const char* const other = secure ? servers::stream : servers::streamTls;
  if (*other && impl.button(secure ? "Use RTMP" : "Use RTMPS", rect, ButtonStyle::Quiet)) server = other;
}

void drawLivestream(Ui& ui, Ui::Impl& impl, UiFrame& frame) {
  const float s = impl.scale;
  const LiveView& live = *frame.live;
  StreamForm& form = impl.state<StreamForm>();
  if (!form.filled) form = {.server = live.server, .filled = true};
  if (form.saving.takeDone(impl)) platform::wipe(form.key);

  // The 66 units between the two heights are the row of the saved key, which moves y on by as much
  // below.
  const Dialog dialog =
      dialogFrame(impl, streamingService, 680, live.hasKey ? 740 : 674, {.inset = 32, .titleSize = 32});
  const float x = dialog.content.x, width = dialog.content.w;
  const float side = 160 * s, besideWidth = width - 172 * s;
  float y = dialog.panel.y + 84 * s;
  impl.paragraph(
      "Your ride goes live on your streaming service. Choose there to stream with a key, copy it and paste "
      "it here. The key is kept encrypted for this user and is never shown in full. The stream is what this "
      "window shows; no microphone.",
      x, y, width, 15 * s, faded(ink, 0.65f));
  y += 92 * s;

  // Fixed before y moves on, so that the button drawn later lands beside the saved key: 44 high in
  // a row of 56 leaves 6 above.
  const UiRect remove = {x + width - side, y + 6 * s, side, 44 * s};
  if (live.hasKey) {
    twoLineTexts(impl, {x, y, besideWidth, 56 * s}, "Stream key saved", live.maskedKey);
    y += 66 * s;
  }
  FieldColumn keyField(impl, x, y, width, 82);
  keyField.field(live.hasKey ? "NEW STREAM KEY (OPTIONAL)" : "STREAM KEY", form.key, {.masked = true});
  y = keyField.bottom();
  // The server field gives up 172 units, 160 for the button and 12 between, only if the build
  // names an address to switch to.
  const bool canSwitch = *servers::stream || *servers::streamTls;
  FieldColumn serverField(impl, x, y, canSwitch ? besideWidth : width, 82);
  const bool entered = serverField.field("SERVER", form.server);
  serverSwitch(impl, form.server, {x + width - side, serverField.bottom() - 62 * s, side, 54 * s});
  y = serverField.bottom() + 4 * s;

  RowList rows(impl, x, y, width, 56, 10);
  if (rows.row("Quality", live.fullHd ? "1080p · 4.5 Mbps" : "720p · 3 Mbps"))
    post(ui, "quality", !live.fullHd);
  if (rows.row("Go live when a ride starts", live.autoStart ? "On" : "Off"))
    post(ui, "auto", !live.autoStart);
  // A note answers the rider's last change and hides the stream's own message, so it isn't shown
  // as an error even when the stream has failed.
  const bool failed = live.note.empty() && live.state == LiveView::State::Failed;
  messageLine(impl, live.note.empty() ? live.message : live.note,
              failed ? MessageKind::Error : MessageKind::Answer, x, rows.bottom(), width, 15);

  // Drawn here, so that the focus doesn't begin on it.
  if (live.hasKey && impl.button("Remove", remove, ButtonStyle::Secondary)) post(ui, "clear-key");
  switch (footer(impl, dialog.panel,
                 {{.label = "Save", .style = ButtonStyle::Primary, .entered = entered}, {.label = "Done"}},
                 {.fromBottom = 84, .height = 54, .inset = 32})) {
    case 0:
      form.saving.ask(ui, {.kind = Action::Stream, .text = "save", .text2 = form.key, .text3 = form.server});
      break;
    case 1:
      return leaveForm(ui, impl);
  }
}

bool hasStream(const UiFrame& frame) {
  return frame.live != nullptr;
}

}  // namespace

ScreenFamily livestreamSheet() {
  return {.sheets = {{.number = Sheet::Livestream,
                      .draw = drawLivestream,
                      .shownWhen = hasStream,
                      .otherwise = Otherwise::Leave,
                      .leave = leaveForm}}};
}

}  // namespace pvw
