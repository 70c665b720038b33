/*
 * Runs the studio's sheet from the first frame of a visit to the last and holds the calls with
 * which the panels change a design, a look or the camera. What they share lies in one KitUi, which
 * outlives the frame. In each frame drawKitStudio takes over the worn design, moves the camera,
 * draws the chosen panel and then the picture. An edit goes through applyKitEdit, which asks for a
 * preview and marks the design dirty; keepWhatIsDone asks to keep it after a short pause. When the
 * sheet is no longer on top, stepKitStudio sends what is still waiting.
 */
#include "kit/screens/kit_studio.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <utility>

#include "kit/kit_shelf.h"
#include "platform/clock.h"
#include "platform/folders.h"
#include "platform/keys.h"
#include "platform/system.h"
#include "pv/apparel/kit_edits.h"
#include "pv/base/file.h"
#include "rider/rider_settings.h"
#include "rider/rider_view.h"
#include "ui/kit/choices.h"
#include "ui/kit/sheets.h"
#include "ui/ui_frame.h"
#include "ui/ui_numbers.h"

namespace pvw {
namespace {

using pv::apparel::KitDesign;
using pv::apparel::KitDesigns;

// Lies between fromSide (turn 1.5708) and fromFront (3.14159), at the distance and height of
// fromFront.
constexpr RiderCamera usualView{2.25f, 0.1f, 3.5f, 1.08f};

// The command travels as the action's index, the design's text and id as its two texts. The number
// that comes back is what followWornDesign waits on when it is stored in kit.asked.
RequestNumber askKit(Ui& ui, KitCommand command, std::string text, std::string id = {}) {
  return ui.ask({.kind = Action::Kit,
                 .text = std::move(text),
                 .text2 = std::move(id),
                 .index = static_cast<std::int32_t>(command)});
}

// An empty id counts as a preset too, so a change to a design without an id also gets a new one.
bool isPreset(const std::string& id) {
  return id.empty() || id.starts_with("preset:");
}

std::string newDesignId() {
  constexpr std::string_view letters = "abcdefghijklmnopqrstuvwxyz0123456789";
  std::array<std::uint8_t, 8> random{};
  platform::randomBytes(random.data(), random.size());
  std::string id;
  // The remainder picks one of 36 letters: a byte of 40 gives 4, which is "e".
  for (const std::uint8_t byte : random) id += letters[byte % letters.size()];
  return id;
}

// --- the visit ---

void beginVisit(KitUi& kit) {
  // The tab and the sections stay as the last visit left them. With from and to equal the camera
  // stands still, whatever the clock says.
  kit.open = true;
  kit.camera = kit.cameraFrom = kit.cameraTo = usualView;
  kit.cameraStart = 0;
  // With read cleared, followWornDesign takes the worn design over even if it seems unchanged.
  kit.read = kit.dirty = false;
  kit.asked = 0;
  kit.picker = {};
}

// The studio shows what is worn, unless it has changed that itself.
void followWornDesign(Ui& ui, KitUi& kit, const KitDesigns& store) {
  // The store lags behind the studio until a request is answered. Copying from it earlier would
  // put the old design back on the screen and lose changes that are not sent yet.
  if (kit.dirty || ui.answerTo(kit.asked).state == Outcome::Waiting) return;
  const KitDesign& worn = wornDesign(store);
  if (kit.read && kit.designId == store.worn && kit.design == worn) return;
  kit.design = worn;
  // If the worn id is not found, the design goes by the first preset's id, so that a change makes
  // a copy.
  kit.designId =
      findDesign(store, store.worn) ? store.worn : "preset:" + pv::apparel::kitPresets().front().id;
  kit.read = true;
}

void animateCamera(KitUi& kit) {
  constexpr double seconds = 0.35;
  // After 0.35 seconds the share stays at 1, so the camera is set to cameraTo again in each later
  // frame. Whatever moves the camera must therefore move cameraTo as well.
  const auto t =
      static_cast<float>(std::clamp((platform::nowSeconds() - kit.cameraStart) / seconds, 0.0, 1.0));
  // Eases in and out: a quarter of the time covers about 0.16 of the way, half the time covers
  // half.
  const float share = t * t * (3 - 2 * t);
  for (const auto part :
       {&RiderCamera::turn, &RiderCamera::tilt, &RiderCamera::distance, &RiderCamera::height})
    kit.camera.*part = std::lerp(kit.cameraFrom.*part, kit.cameraTo.*part, share);
}

// In each frame, so that nothing is lost however the studio is left.
void stepKitStudio(Ui& ui, Ui::Impl& impl, UiFrame&) {
  impl.state<RiderPicture>().request.shown = false;
  KitUi& kit = impl.state<KitUi>();
  // Gets past this line once per visit, because open is cleared next. Another sheet on top of the
  // studio ends the visit as well.
  if (ui.topSheet() == Sheet::KitStudio || !kit.open) return;
  kit.open = kit.skinDrag = false;
  kit.renameId.clear();
  kit.removeId.clear();
  impl.state<RiderPicture>().dragging = false;
  // Entry -2 is no index into the looks. It follows the single changes and stands for writing
  // them, once for however many there were.
  if (std::exchange(kit.looksPending, false)) ui.post(Action::RiderLook, -2);
  keepKitDesign(ui, kit);
  (void)askKit(ui, KitCommand::preview, "");
}

void keepWhatIsDone(Ui& ui, Ui::Impl& impl, KitUi& kit) {
  constexpr double pause = 0.25;
  const bool typing =
      impl.editTarget && (impl.editTarget == &kit.words || impl.editTarget == &kit.picker.hex);
  // While a slider is held or a word is being typed nothing is sent, so a long drag ends in one
  // request to keep and not in one per frame.
  if (impl.pointerDown || typing) return;
  if (std::exchange(kit.looksPending, false)) ui.post(Action::RiderLook, -2);
  // Each edit renews editedAt, so the pause counts from the last one.
  if (platform::nowSeconds() - kit.editedAt > pause) keepKitDesign(ui, kit);
}

// --- the sheet ---

void drawTabs(Ui::Impl& impl, KitUi& kit, const UiRect& strip) {
  constexpr std::string_view names[] = {"Designs", "Colours", "Pattern", "Lettering", "Rider"};
  const int clicked = choices(impl, strip, names, static_cast<int>(kit.tab), {.gap = 8, .height = 44});
  if (clicked < 0) return;
  // The index is cast straight to KitTab, so the names above must stand in the order of that enum.
  kit.tab = static_cast<KitTab>(clicked);
  kit.renameId.clear();
  if (kit.tab == KitTab::Rider) {
    lookAtRiderSection(kit);
  } else if (kit.tab != KitTab::Lettering) {
    // The Lettering tab leaves the camera where it is.
    moveCamera(kit, usualView);
  }
}

void drawPicture(Ui::Impl& impl, KitUi& kit, const UiRect& picture) {
  const float s = impl.scale;
  if (drawRiderPreview(impl, picture, 16 * s, kit.camera, RiderViewInput::All)) {
    // Without this animateCamera would pull a turned picture back to its old target in the next
    // frame.
    kit.cameraFrom = kit.cameraTo = kit.camera;
    kit.cameraStart = 0;
  }
  const struct {
    std::string_view name;
    RiderCamera camera;
  } views[] = {{"Front", fromFront}, {"Side", fromSide}, {"Rear", fromBehind}};
  UiRect button{picture.x + 10 * s, picture.y + 10 * s, 76 * s, 40 * s};
  for (const auto& view : views) {
    if (impl.button(view.name, button, ButtonStyle::Quiet)) moveCamera(kit, view.camera);
    button.x += 84 * s;
  }
}

std::string captionOf(const KitUi& kit) {
  if (kit.tab == KitTab::Rider) return "You ride like this from your next ride.";
  const std::string name = kit.design.name.empty() ? "this" : "“" + kit.design.name + "”";
  return "You ride in " + name + " from your next ride. Other riders see you in a club's kit for now.";
}

void drawPanel(KitPanel& panel, const KitShelf& kits, const LookChoices& look) {
  switch (panel.kit.tab) {
    case KitTab::Designs:
      return drawDesignsPanel(panel, kits.designs);
    case KitTab::Colours:
      return drawColoursPanel(panel);
    case KitTab::Pattern:
      return drawPatternPanel(panel);
    case KitTab::Lettering:
      return drawLetteringPanel(panel);
    case KitTab::Rider:
      return drawLooksPanel(panel, look);
  }
}

void drawResetLooks(KitPanel& panel, const LookChoices& look, const UiRect& button) {
  // Has to agree with hairColour in kit_looks.cpp.
  constexpr int firstEntry = 5;  // those before are the kit's
  if (panel.kit.tab != KitTab::Rider ||
      std::equal(look.begin() + firstEntry, look.end(), ownLook.begin() + firstEntry))
    return;
  if (!panel.impl.button("The rider as photographed", button, ButtonStyle::Secondary)) return;
  for (int entry = firstEntry; entry < static_cast<int>(look.size()); ++entry) {
    const auto at = static_cast<std::size_t>(entry);
    // Looks that are already as photographed are not posted again.
    if (look[at] != ownLook[at]) postLook(panel, entry, ownLook[at]);
  }
}

void drawKitStudio(Ui& ui, Ui::Impl& impl, UiFrame& frame) {
  const float s = impl.scale;
  const KitShelf& kits = *frame.kits;
  const LookChoices& look = frame.rider->settings.look;
  KitUi& kit = impl.state<KitUi>();
  if (!kit.open) beginVisit(kit);
  // Comes after beginVisit, whose reset makes it load the design, and before the panels, which
  // edit kit.design.
  followWornDesign(ui, kit, kits.designs);
  animateCamera(kit);
  // The question takes the studio's place, so changes that are not kept wait until it is answered
  // or the sheet is left.
  if (!kit.removeId.empty()) return drawRemoveDesign(ui, impl, kits.designs);
  // Done once, since the garments stay in KitUi between visits. It must come before the panel is
  // built, which dereferences them.
  if (!kit.garments) measureGarments(ui, pv::joinPath(platform::exeDir(), "assets"));

  const UiRect dialog = dialogFrame(impl, "Kit studio", 1180, 800, {.inset = 32, .titleSize = 30}).panel;
  const float top = dialog.y + 84 * s, bottom = dialog.y + dialog.h - 92 * s;
  // At scale 1 a dialog 1180 wide would give 519, so the limit of 500 applies.
  const UiRect picture{dialog.x + 32 * s, top, std::min(0.44f * dialog.w, 500 * s), bottom - top};
  const float left = picture.x + picture.w + 32 * s, right = dialog.x + dialog.w - 32 * s;
  drawTabs(impl, kit, {left, top, right - left, 0});

  const UiRect back{left, top + 58 * s, right - left, bottom - top - 58 * s};
  impl.fillRoundRect(back, 14 * s, listRowColour);
  KitPanel panel{ui, impl, kit, *kit.garments, grown(back, -16 * s)};
  drawPanel(panel, kits, look);

  drawPicture(impl, kit, picture);
  impl.paragraph(captionOf(kit), picture.x, bottom + 14 * s, picture.w, 14 * s, faded(ink, 0.55f));
  // Runs after the panel and the picture, so that it sees this frame's edits.
  keepWhatIsDone(ui, impl, kit);

  const UiRect done{right - 180 * s, dialog.y + dialog.h - 74 * s, 180 * s, 52 * s};
  drawResetLooks(panel, look, {done.x - 312 * s, done.y, 300 * s, done.h});
  if (impl.button("Done", done, ButtonStyle::Primary)) ui.leaveSheet();
}

// Ctrl and the arrows turn and tilt, + and − come nearer; the arrows alone move between the controls.
bool kitStudioKeys(Ui&, Ui::Impl& impl, const KeyPress& press) {
  using namespace platform;
  KitUi& kit = impl.state<KitUi>();
  // A text field needs these keys itself, and during the question about removing there is no
  // picture to turn.
  if (impl.editTarget || !kit.removeId.empty()) return false;
  // Starts from the target and not from the present view, so quick presses add up: two to the left
  // aim 0.7 further even if the first is still under way.
  RiderCamera to = kit.cameraTo;
  constexpr float turn = 0.35f, tilt = 0.12f, nearer = 0.85f;
  switch (press.key) {
    case keyLeft:
      turnCamera(to, turn, 0, 1);
      break;
    case keyRight:
      turnCamera(to, -turn, 0, 1);
      break;
    case keyUp:
      turnCamera(to, 0, tilt, 1);
      break;
    case keyDown:
      turnCamera(to, 0, -tilt, 1);
      break;
    case keyPlus:
    case keyPadPlus:
      turnCamera(to, 0, 0, nearer);
      break;
    case keyMinus:
    case keyPadMinus:
      // The reciprocal of the step nearer, so one press of each cancels out: 0.85 * (1 / 0.85) =
      // 1.
      turnCamera(to, 0, 0, 1 / nearer);
      break;
    default:
      return false;
  }
  const bool zooms =
      press.key != keyLeft && press.key != keyRight && press.key != keyUp && press.key != keyDown;
  // Returns before the camera is touched, so the plain arrows remain free for moving between the
  // controls.
  if (!zooms && !press.control) return false;
  moveCamera(kit, to);
  return true;
}

// While the question about removing is open, leaving closes just that; the next time it closes the
// studio.
void leaveKitStudio(Ui& ui, Ui::Impl& impl) {
  std::string& asked = impl.state<KitUi>().removeId;
  if (asked.empty()) return ui.popSheet();
  asked.clear();
}

}  // namespace

void measureGarments(Ui& ui, const std::string& modelFolder) {
  pv::Bytes text;
  std::optional<pv::apparel::GarmentManifest> read;
  if (pv::readFile(pv::joinPath(modelFolder, "apparel/garment-map.json"), text))
    read = pv::apparel::parseGarmentManifest({reinterpret_cast<const char*>(text.data()), text.size()});
  // A file that cannot be read and one that cannot be parsed end alike, in the legacy manifest.
  // Either way garments is set afterwards, which drawKitStudio relies on.
  ui.impl->state<KitUi>().garments = read ? std::move(*read) : pv::apparel::legacyGarmentManifest();
}

void applyKitEdit(KitPanel& panel, KitDesign changed) {
  KitUi& kit = panel.kit;
  // Lets a panel hand over its copy without checking whether anything changed; an equal one starts
  // no preview and makes no copy of a preset.
  if (changed == kit.design) return;
  if (isPreset(kit.designId)) {
    // Must come before the design is replaced, because the copy's name is made from the preset's.
    // The "new:" id is no preset, so later changes stay in the same copy.
    changed.name = nameOfCopy(kit.design, true);
    kit.designId = "new:" + newDesignId();
  }
  kit.design = std::move(changed);
  kit.dirty = true;
  kit.editedAt = platform::nowSeconds();
  (void)askKit(panel.ui, KitCommand::preview, kitDesignText(kit.design));
}

void keepKitDesign(Ui& ui, KitUi& kit) {
  // Clearing the flag while testing it makes further calls do nothing until the next edit.
  if (!std::exchange(kit.dirty, false)) return;
  // The mark is dropped before the id is sent, so "new:k3x9" is kept as "k3x9".
  if (kit.designId.starts_with("new:")) kit.designId.erase(0, 4);
  kit.asked = askKit(ui, KitCommand::keep, kitDesignText(kit.design), kit.designId);
}

// Asks to keep at once, without the pause, so the id needs no "new:" mark.
void keepAsNewDesign(KitPanel& panel, KitDesign design) {
  KitUi& kit = panel.kit;
  kit.design = std::move(design);
  kit.designId = newDesignId();
  kit.asked = askKit(panel.ui, KitCommand::keep, kitDesignText(kit.design), kit.designId);
}

void wearKitDesign(KitPanel& panel, const KitDesigns& store, const std::string& id) {
  KitUi& kit = panel.kit;
  // Has to come first: the lines below overwrite the design, and changes not yet sent would be
  // lost.
  keepKitDesign(panel.ui, kit);
  const KitDesign* const design = findDesign(store, id);
  if (!design) return;
  kit.designId = id;
  kit.design = *design;
  kit.asked = askKit(panel.ui, KitCommand::wear, "", id);
}

// The look goes out at once, so the change can show; the pending flag has it written later, when
// the pointer is up.
void postLook(KitPanel& panel, int entry, std::int32_t value) {
  panel.ui.post(Action::RiderLook, entry, value);
  panel.kit.looksPending = true;
}

void moveCamera(KitUi& kit, const RiderCamera& to) {
  // Starting from where the camera is now lets a new move take over from an unfinished one without
  // a jump.
  kit.cameraFrom = kit.camera;
  kit.cameraTo = to;
  kit.cameraStart = platform::nowSeconds();
}

void lookAtRiderSection(KitUi& kit) {
  constexpr RiderCamera views[] = {
      {0.9f, 0.1f, 1.5f, 1.7f}, {3.45f, 0.05f, 1.4f, 1.68f}, {3.9f, 0.1f, 2.6f, 1.35f}};
  // The section indexes the views directly, so it must be 0, 1 or 2, and a further section needs a
  // view here.
  moveCamera(kit, views[kit.riderSection]);
}

std::span<const std::int32_t> kitPalette() {
  // Static, because the span that is returned only points to the colours.
  static constexpr std::int32_t colours[] = {0xE5482B, 0xD21F3C, 0xF2B01E, 0x2FA84F, 0x18A0A8, 0x1F5FD0,
                                             0x6A3FC8, 0xE84F9A, 0xF2F2F2, 0x8A8F98, 0x15171A};
  return colours;
}

ScreenFamily kitStudioSheet() {
  return {.sheets = {{.number = Sheet::KitStudio,
                      .draw = drawKitStudio,
                      .shownWhen = trainingLoaded,
                      .otherwise = Otherwise::Leave,
                      .keys = kitStudioKeys,
                      .leave = leaveKitStudio}},
          .steps = {stepKitStudio}};
}

}  // namespace pvw
