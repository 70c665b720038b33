/*
 * Asks the user to confirm the removal of the selected ride and posts the deletion they choose.
 * questionFor picks the wording and one or two kinds of deletion from where the ride is kept and
 * whether the user is signed in. drawRemoveRide lays that out as a dialog on each frame and turns
 * a click into a DeleteRide action. The sheet closes on any click, and a ride sheet beneath it
 * closes too once its ride has been deleted.
 */
#include "history/history.h"
#include "history/screens/training_log.h"
#include "rider/rider_view.h"
#include "ui/kit/sheets.h"
#include "ui/ui_frame.h"
#include "ui/ui_numbers.h"

namespace pvw {
namespace {

struct Choice {
  const char* label;
  RideDeletion how;
};
struct RemoveQuestion {
  std::string title;
  std::string body;
  Choice first;
  // Null when there is one way to delete; the dialog then has two buttons instead of three.
  const Choice* second = nullptr;
};

// The order of the cases matters, as the first match wins. A training log ride is settled before
// its places are looked at, and an imported ride while signed out goes on to the cases by place.
RemoveQuestion questionFor(const RideRow& ride, bool signedIn) {
  // Static, because the returned question keeps a pointer to it after this call has ended.
  static constexpr Choice deleteEverywhere = {"Delete everywhere", RideDeletion::everywhere};
  const bool inAccount = ride.places.inAccount(), onThisPc = ride.places.onThisPc;
  const std::string title = "Delete this ride?";
  if (ride.fromTrainingLog)
    return {"Remove this ride from your log?",
            "It leaves your training log on every device of your account, and your fitness and totals are "
            "worked out again without it. It stays on " +
                std::string(trainingLogName) + ", and it stays removed when your rides are fetched again.",
            {"Remove", RideDeletion::trainingLog}};
  if (ride.imported && signedIn)
    return {"Remove “" + ride.name + "”?",
            "It came from a history file. It leaves your training log on this PC and on every device of your "
            "account.",
            {"Remove ride", RideDeletion::imported}};
  if (onThisPc && inAccount && signedIn)
    return {title,
            "“Delete from this PC” keeps it in your account. “Delete everywhere” removes it from your "
            "account on every device too. This cannot be undone.",
            {"Delete from this PC", RideDeletion::thisPc},
            &deleteEverywhere};
  if (!onThisPc)
    return {title,
            "It is removed from your account on every device. This cannot be undone.",
            {"Delete from account", RideDeletion::account}};
  // Reached with both copies only while signed out, so just the copy on this PC can be offered.
  if (inAccount)
    return {title, "It is removed from this PC and stays in your account.", {"Delete", RideDeletion::thisPc}};
  return {title,
          "It is removed from this PC. It is not in your account, so it is gone for good.",
          {"Delete", RideDeletion::forGood}};
}

}  // namespace

void drawRemoveRide(Ui& ui, Ui::Impl& impl, UiFrame& frame) {
  const RideRow* ride = selectedRide(impl, frame);
  if (!ride) return ui.popSheet();
  const RemoveQuestion question = questionFor(*ride, frame.rider->signedIn);
  const float s = impl.scale, width = question.second ? 800 : 640;
  // The body is measured before the dialog exists, because its height decides the height of the
  // dialog. At width 640 on a wide window the text gets 640 - 72 = 568 units.
  const float room = std::min(width * s, impl.width - 24 * s) - 72 * s;
  const TextEntry& body = impl.text(question.body, {.size = 18 * s, .maxWidth = room, .wrap = true});
  const Dialog dialog = dialogFrame(impl, question.title, width, 200 + body.height / s, {.titleSize = 30});
  impl.drawText(body, dialog.content.x, dialog.content.y, faded(ink, 0.8f));

  const FooterButton first{question.first.label}, cancel{"Cancel", ButtonStyle::Primary};
  // Cancel comes last and has the first focus: place 2 of three buttons, place 1 of two.
  const int clicked = question.second ? footer(impl, dialog.panel, {first, {question.second->label}, cancel},
                                               {.firstFocus = 2})
                                      : footer(impl, dialog.panel, {first, cancel}, {.firstFocus = 1});
  if (clicked < 0) return;
  const int cancelPlace = question.second ? 2 : 1;
  if (clicked != cancelPlace) {
    // Cancel is ruled out here, so a click other than 0 means that the second choice exists.
    const RideDeletion how = clicked == 0 ? question.first.how : question.second->how;
    ui.post({.kind = Action::DeleteRide, .text = ride->id, .value = static_cast<double>(how)});
  }
  ui.popSheet();
  // Tested after this sheet is popped, so the top is now the sheet that lay beneath it.
  if (clicked != cancelPlace && ui.topSheet() == Sheet::RideDetail) ui.popSheet();
}

}  // namespace pvw
