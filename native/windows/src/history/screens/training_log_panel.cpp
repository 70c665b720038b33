/*
 * Draws the part of the account page that links the outside training log, and answers the y at
 * which the page goes on. A connected rider sees the status line and a button to disconnect,
 * others a field for the key. The buttons only post an action; progress and outcome are read from
 * the view that is passed in.
 */
#include "history/screens/training_log_panel.h"

#include "history/history.h"
#include "history/ride_rows.h"
#include "platform/secret.h"
#include "pv/base/text.h"
#include "ui/kit/forms.h"
#include "ui/ui.h"
#include "ui/ui_numbers.h"

namespace pvw {
namespace {

// What the rider types. It is given away with the press of the button and forgotten.
struct TrainingLogForm {
  // Lives in the state of the Ui, since the panel is drawn anew each frame and the typed text must
  // outlast it.
  std::string key;
};

}  // namespace

float drawTrainingLogPanel(Ui& ui, Ui::Impl& impl, const TrainingLogView& log, float x, float y,
                           float width) {
  // With y unchanged, the page closes up as if there were no panel.
  if (!log.shown) return y;
  const float s = impl.scale;
  const Busy busy = log.busy ? Busy::Yes : Busy::No;
  impl.sectionLabel(pv::toUpper(trainingLogName), x, y, faded(ink, 0.62f));
  y += 14 * s;
  if (log.connected) {
    // The kind hangs on the word “failed” in the text, the one TrainingLogLink::statusLine uses;
    // rewording it there would show a failure as a plain answer.
    const MessageKind kind =
        log.line.find("failed") == std::string::npos ? MessageKind::Answer : MessageKind::Error;
    y += messageLine(impl, log.line, kind, x, y, width, 17) + 12 * s;
    if (busyButton(impl, "Disconnect", "Disconnecting…", busy, {x, y, width, 52 * s},
                   ButtonStyle::Secondary)) {
      ui.post(Action::DisconnectTrainingLog);
    }
  } else {
    y += impl.paragraph(
        "Rides with a power meter or trainer go to " + std::string(trainingLogName) + " when you save them.",
        x, y, width, 15 * s, faded(ink, 0.6f));
    std::string& key = impl.state<TrainingLogForm>().key;
    FieldColumn field(impl, x, y + 6 * s, width, 92);
    const bool entered = field.field("API KEY (FROM ITS DEVELOPER SETTINGS)", key, {.masked = true});
    y = field.bottom();
    if (busyButton(impl, "Connect", "Connecting…", busy, {x, y, width, 52 * s}, ButtonStyle::Primary,
                   {.enabled = !key.empty(), .entered = entered})) {
      // Post first, wipe second: the other way round the action would carry a wiped key.
      ui.post({.kind = Action::ConnectTrainingLog, .text = key});
      platform::wipe(key);
    }
  }
  // Both branches end with a button 52 high; 12 more are the gap below it.
  y += 64 * s;
  if (log.message.empty())
    return y + impl.paragraph("Your key is kept encrypted with your Pelvantir account, never on this PC.", x,
                              y, width, 14 * s, faded(ink, 0.5f));
  const MessageKind kind = log.messageIsError ? MessageKind::Error : MessageKind::Answer;
  return y + messageLine(impl, log.message, kind, x, y, width, 15);
}

}  // namespace pvw
