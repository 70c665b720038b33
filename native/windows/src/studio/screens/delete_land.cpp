/*
 * Asks what to delete and passes the choice on; nothing is deleted here. openDeleteLand stores the
 * names and ids in the TileUi state, and drawDeleteLand builds one offer for a world and one for a
 * land, depending on which ids are filled. A press posts a single Studio action and closes the
 * sheet.
 */
#include <algorithm>
#include <utility>
#include <vector>

#include "rider/rider_view.h"
#include "studio/screens/studio_screens.h"
#include "ui/kit/sheets.h"
#include "ui/ui_frame.h"
#include "ui/ui_numbers.h"

// Deletes a land, the world that was built from it, or both; or a world alone.
namespace pvw {

void openDeleteLand(Ui& ui, TileUi::Doomed doomed) {
  // Stored before the sheet opens, because drawing reads it from there.
  ui.impl->state<TileUi>().doomed = std::move(doomed);
  ui.openSheet(Sheet::DeleteLand);
}

void drawDeleteLand(Ui& ui, Ui::Impl& impl, UiFrame& frame) {
  const TileUi::Doomed& doomed = impl.state<TileUi>().doomed;
  const bool land = !doomed.land.empty(), world = !doomed.world.empty();
  const float s = impl.scale;
  const std::string place = frame.rider && frame.rider->signedIn ? "this PC and your account" : "this PC";
  const std::string quoted = "“" + doomed.name + "”?";
  // With both ids the question names neither kind, as the buttons tell them apart: Delete “Hills”?
  // A lone world gives: Delete the world “Hills”?
  const std::string question = (!land   ? "Delete the world "
                                : world ? "Delete "
                                        : "Delete the land ") +
                               quoted;
  struct Offer {
    std::string about;
    const char *label, *action;
  };
  std::vector<Offer> offers;
  if (world)
    offers.push_back({"Delete world: the built world is deleted from " + place +
                          ", with anything you placed in it. The " + (doomed.fromRoad ? "road" : "land") +
                          " it was built from is kept, and you can build it again.",
                      "Delete world", "delete-world"});
  if (land)
    offers.push_back({"Delete land: the land is deleted from " + place + ": its shape, road and trees" +
                          (world ? ", and the world built from it" : "") + ". This cannot be undone.",
                      world ? "Delete land and world" : "Delete land", "delete-tile"});

  // The texts have to be measured before the dialog exists, as its height depends on them. So its
  // inner width is worked out here: at scale 1, a window 1000 wide gives 640 - 72 = 568, and one
  // of 500 gives 476 - 72 = 404.
  const TextStyle small = {
      .size = 15.5f * s, .maxWidth = std::min(640 * s, impl.width - 24 * s) - 72 * s, .wrap = true};
  float height = 174;  // units
  // The 82 are the steps of 12 and 70 in the drawing loop. Two texts of 60 pixels at scale 2 make
  // 174 + 2 * (30 + 82) = 398 units.
  for (const Offer& offer : offers) height += impl.text(offer.about, small).height / s + 82;
  const Dialog dialog = dialogFrame(impl, question, 640, height, {.titleSize = 24});
  const float x = dialog.content.x, width = dialog.content.w;
  float y = dialog.panel.y + 84 * s;
  for (const Offer& offer : offers) {
    const TextEntry& about = impl.text(offer.about, small);
    impl.drawText(about, x, y, faded(ink, 0.75f));
    y += about.height + 12 * s;
    const bool chosen = impl.button(offer.label, {x, y, width, 52 * s}, ButtonStyle::Secondary);
    y += 70 * s;
    if (!chosen) continue;
    // Both ids go along whichever button was pressed; the action's name tells which deletion is
    // meant.
    ui.post({.kind = Action::Studio, .text = offer.action, .text2 = doomed.land, .text3 = doomed.world});
    // Leaves at once, so no second offer and no Cancel can act in the same frame.
    return ui.popSheet();
  }

  const UiRect cancel = {dialog.panel.x + dialog.panel.w - 216 * s, dialog.panel.y + dialog.panel.h - 72 * s,
                         180 * s, 52 * s};
  focusFirst(impl);
  if (impl.button("Cancel", cancel, ButtonStyle::Primary)) ui.popSheet();
}

}  // namespace pvw
