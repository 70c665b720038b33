// How a new world begins: with a road from a file, or with land that the rider shapes.
#include <algorithm>

#include "pv/tiles/land_preset.h"
#include "studio/screens/studio_screens.h"
#include "studio/tile_studio_view.h"
#include "ui/kit/choices.h"
#include "ui/kit/lists.h"
#include "ui/kit/sheets.h"
#include "ui/ui_frame.h"
#include "ui/ui_numbers.h"

namespace pvw {

// Clears the name alone; the land and the start chosen last time stay in the form.
void openNewLand(Ui& ui) {
  ui.impl->state<TileUi>().newName.clear();
  ui.post({.kind = Action::Studio, .text = "list"});  // what was said about another land has been read
  ui.openSheet(Sheet::NewLand);
}

void drawNewWorld(Ui& ui, Ui::Impl& impl, UiFrame& frame) {
  const float s = impl.scale;
  const Dialog dialog = dialogFrame(impl, "New world", 720, 430, {.titleSize = 32});
  const UiRect& area = dialog.content;
  impl.paragraph(
      "A world is the 3D place built on a road: terrain, trees and light. Start from a road you have, or "
      "from blank land.",
      area.x, area.y, area.w, 16 * s, faded(ink, 0.65f));
  UiRect row = {area.x, dialog.panel.y + 158 * s, area.w, 64 * s};
  if (twoLineRow(impl, row, "From a GPX", "A road from a file: its page has Build a world", "›")) {
    // The sheet goes before the action is posted, so it does not stay open over what follows.
    // Returning at once skips the rest of a sheet that is already gone.
    ui.popSheet();
    return ui.post(Action::OpenGpx);
  }
  row.y += 74 * s;
  // The row for blank land is left out while there is no studio or it is not ready.
  const bool land = frame.tiles && frame.tiles->ready;
  if (land && twoLineRow(impl, row, "From blank land", "10 × 10 km: shape, road, trees, build", "›")) {
    // Taken off first, so that NewLand replaces this sheet instead of lying on top of it.
    ui.popSheet();
    return openNewLand(ui);
  }
  closeButton(impl, dialog.panel, "Cancel", 180, 52, 78);
}

void drawNewLand(Ui& ui, Ui::Impl& impl, UiFrame& frame) {
  // Stands in when there is no studio, so the code below reads one view without asking again. It
  // is static because the reference has to outlive this line.
  static const TileStudioView none;
  const TileStudioView& studio = frame.tiles ? *frame.tiles : none;
  TileUi& form = impl.state<TileUi>();
  const float s = impl.scale;
  // The place in this list is the number that goes out as index with "preview" and "create", so a
  // new start must not shift the others.
  constexpr std::string_view starts[] = {"Flat", "Rolling hills", "A valley"};
  // The picture follows the choices; the studio draws it only when they change.
  ui.post({.kind = Action::Studio, .text = "preview", .text3 = form.newLand, .index = form.newStart});

  const Dialog dialog = dialogFrame(impl, "From blank land", 680, 760, {.titleSize = 32});
  const UiRect& area = dialog.content;
  const float x = area.x, width = area.w;
  const auto heading = [&](std::string_view text, float y) {
    impl.sectionLabel(text, x, y, faded(ink, 0.62f));
  };
  constexpr int longestName = 60;  // characters
  float y = dialog.panel.y + 110 * s;
  // The second limit counts bytes: a UTF-8 character takes up to four, so 60 characters need room
  // for 240.
  impl.textField("NAME", &form.newName, {x, y, width, 54 * s},
                 {.limit = 4 * longestName, .characters = longestName});

  y += 80 * s;
  heading("LAND", y);
  constexpr ChoiceOptions pills = {.gap = 6, .height = 44, .look = ChoiceLook::Primary};
  std::vector<std::string_view> lands;
  // Stays -1, with no pill chosen, when no preset has the form's id.
  int chosen = -1;
  for (const pv::tile::LandPreset& preset : pv::tile::landPresets()) {
    if (preset.id == form.newLand) chosen = static_cast<int>(lands.size());
    lands.push_back(preset.label);
  }
  const int land = choices(impl, {x, y + 14 * s, width, 0}, lands, chosen, pills);
  // The pills were filled in the order of the presets, so the clicked place finds its preset
  // again.
  if (land >= 0) form.newLand = pv::tile::landPresets()[static_cast<std::size_t>(land)].id;
  impl.label("Sets the trees and ground that grow on it, the light and the sky.", x, y + 66 * s,
             {.size = 13.5f * s, .maxWidth = width}, faded(ink, 0.7f));

  y += 110 * s;
  heading("START FROM", y);
  const int start = choices(impl, {x, y + 14 * s, width, 0}, starts, form.newStart, pills);
  if (start >= 0) form.newStart = start;

  y += 70 * s;
  // Keeps 400 by 225 until that gets too tall: 600 units of width would give 337, and the cap
  // makes it 230.
  const UiRect picture = {x, y, width, std::min(width * 225 / 400, 230 * s)};
  impl.fillRoundRect(picture, 12 * s, fieldColour);
  impl.image(studio.previewPicture, picture, 12 * s);
  const std::string_view about =
      "10 × 10 km, the same size as the USGS LiDAR tiles Six Gap is built from. Room for a 40 km loop. "
      "Joining land into bigger worlds comes later.";
  // A message takes the place of the description, in the warning colour, so the layout needs no
  // extra room.
  const bool trouble = !studio.message.empty();
  impl.paragraph(trouble ? std::string_view(studio.message) : about, x, picture.y + picture.h + 10 * s, width,
                 13 * s, trouble ? warning : faded(ink, 0.7f));

  const int clicked = footer(
      impl, dialog.panel,
      {{"Cancel"}, {studio.creating ? "Making the land…" : "Create", ButtonStyle::Primary}}, {.height = 54});
  if (clicked == 0) return ui.leaveSheet();
  // While a land is being made the button only tells so. Its clicks are dropped, or a second one
  // would ask for another land.
  if (clicked == 1 && !studio.creating)
    ui.post({.kind = Action::Studio,
             .text = "create",
             .text2 = form.newName,
             .text3 = form.newLand,
             .index = form.newStart});
}

}  // namespace pvw
