// The kit studio's lettering: up to four lines of the rider's own words.
#include <algorithm>
#include <cmath>
#include <utility>

#include "kit/screens/kit_studio.h"
#include "pv/apparel/kit_edits.h"
#include "pv/base/text.h"
#include "ui/kit/choices.h"
#include "ui/kit/texts.h"

namespace pvw {
namespace {

using pv::apparel::GarmentSlot;
using pv::apparel::KitDesign;
using pv::apparel::KitMark;

// Limits what can be added, not what is shown: a design that comes with more lines gets a chip for
// each. The hint in drawLetteringPanel names the number in words of its own.
constexpr std::size_t mostLines = 4;

// The places of the text marks among all marks.
std::vector<std::size_t> linesOf(const KitDesign& design) {
  std::vector<std::size_t> lines;
  for (std::size_t i = 0; i < design.marks.size(); ++i)
    if (design.marks[i].kind == "text") lines.push_back(i);
  return lines;
}

// Value is deduced from the member and from the argument, and both must give the same type; that
// is why callers cast sizes and colours first. The edit goes into a copy, which applyKitEdit then
// receives whole.
template <typename Value>
void change(KitPanel& panel, std::size_t mark, Value KitMark::*part, const Value& value) {
  KitDesign changed = panel.kit.design;
  changed.marks[mark].*part = value;
  applyKitEdit(panel, std::move(changed));
}

void lookAt(KitUi& kit, const std::string& slot) {
  // A slot with a dot in its id counts as one at the side, and an ending of "left" turns that view
  // to the other side. A name that starts with "chest" goes first, whatever follows; the rest is
  // seen from behind.
  const bool atSide = slot.find('.') != std::string::npos;
  RiderCamera side = fromSide;
  if (slot.ends_with("left")) side.turn = -side.turn;
  moveCamera(kit, slot.starts_with("chest") ? fromFront : atSide ? side : fromBehind);
}

// True when the design has got a line more.
bool chooseLine(KitPanel& panel, const std::vector<std::size_t>& lines, float& y) {
  std::vector<std::string> labels;
  for (std::size_t i = 1; i <= lines.size(); ++i) labels.push_back("Line " + std::to_string(i));
  if (lines.size() < mostLines) labels.push_back(lines.empty() ? "+ Add lettering" : "+ Add another line");
  // Views into labels, so they are made once that list is complete: a later push_back could move
  // the strings.
  const std::vector<std::string_view> names(labels.begin(), labels.end());
  const int clicked =
      chips(panel.impl, panel.area.x, y, panel.area.w, names, lines.empty() ? -1 : panel.kit.line, &y);
  if (clicked < 0) return false;
  panel.kit.line = clicked;
  if (static_cast<std::size_t>(clicked) < lines.size()) return false;
  KitDesign changed = panel.kit.design;
  addMark(changed, panel.garments);
  // Reads the slot before the design is moved away in the call below.
  lookAt(panel.kit, changed.marks.back().slot);
  panel.kit.typeAtOnce = true;
  applyKitEdit(panel, std::move(changed));
  return true;
}

// False: the line was removed.
bool editWords(KitPanel& panel, std::size_t mark, float y) {
  Ui::Impl& impl = panel.impl;
  KitUi& kit = panel.kit;
  const float s = impl.scale;
  const UiRect& area = panel.area;
  const bool typing = impl.editTarget == &kit.words;
  // A copy, since change() below puts another design in place of the one it comes from.
  const std::string text = kit.design.marks[mark].text;
  // Words are taken from the mark when another mark or text is there, but not during typing. So
  // the field may hold raw text while the design gets the cleaned form, which shows once typing
  // ends.
  if (!typing && (kit.wordsOfMark != static_cast<int>(mark) || kit.words != text)) {
    kit.words = text;
    kit.wordsOfMark = static_cast<int>(mark);
  }
  if (std::exchange(kit.typeAtOnce, false)) impl.focusId = impl.nextId;
  impl.textField("YOUR WORDS", &kit.words, {area.x, y, area.w - 130 * s, 46 * s},
                 {.characters = pv::apparel::longestMarkText});
  if (typing) {
    const std::string cleaned = pv::apparel::cleanMarkText(kit.words);
    if (cleaned != text) change(panel, mark, &KitMark::text, cleaned);
  }
  if (!impl.button("Remove", {area.x + area.w - 118 * s, y, 118 * s, 46 * s}, ButtonStyle::Secondary,
                   {.once = true}))
    return true;
  // Taken anew from the kit, so that words typed in this same frame are in it. Afterwards the
  // mark's index no longer fits, hence the false, on which the caller stops.
  KitDesign changed = kit.design;
  changed.marks.erase(changed.marks.begin() + static_cast<std::ptrdiff_t>(mark));
  applyKitEdit(panel, std::move(changed));
  kit.line = std::max(kit.line - 1, 0);
  return false;
}

// Also the place where the line is already: the rider turns to show it.
void choosePlace(KitPanel& panel, std::size_t mark, const std::vector<const GarmentSlot*>& slots, float& y) {
  std::vector<std::string_view> titles;
  std::vector<bool> chosen;
  for (const GarmentSlot* const slot : slots) {
    chosen.push_back(slot->id == panel.kit.design.marks[mark].slot);
    titles.push_back(slot->title);
  }
  const int clicked = toggleChips(panel.impl, panel.area.x, y, panel.area.w, titles, chosen, &y);
  if (clicked < 0) return;
  // Belongs to the garment's slot and not to the design, so it still holds after change() has
  // replaced the design.
  const std::string& slot = slots[static_cast<std::size_t>(clicked)]->id;
  change(panel, mark, &KitMark::slot, slot);
  lookAt(panel.kit, slot);
}

void chooseSize(KitPanel& panel, std::size_t mark, float y) {
  constexpr int least = 20, most = 130;  // thousandths of the torso's height
  Ui::Impl& impl = panel.impl;
  const float s = impl.scale;
  const UiRect& area = panel.area;
  const std::int32_t size = panel.kit.design.marks[mark].height;
  impl.label("Size", area.x, y, {.size = 15 * s, .weight = 600}, ink);
  // Thousandths of a span in metres, shown in centimetres: size 60 on a torso of 0.6 is 60 * 0.6 /
  // 10 = 3.6 cm.
  impl.label(pv::formatString("%.1f cm", size * panel.garments.torso.span() / 10), area.x + area.w, y,
             {.size = 13 * s}, faded(ink, 0.6f), Align::Right);
  double slid = size;
  impl.slider(controlId("mark.size"), &slid, least, most,
              {area.x + 8 * s, y + 35 * s, area.w - 16 * s, 6 * s});
  // The slider moves in fractions, but only a new whole number makes an edit; otherwise each frame
  // of a drag would.
  const auto wanted = static_cast<std::int32_t>(std::lround(slid));
  if (wanted != size) change(panel, mark, &KitMark::height, wanted);
}

void chooseColour(KitPanel& panel, std::size_t mark, float y) {
  constexpr std::int32_t colours[] = {0xF2F2F2, 0x15171A, 0xFFB694, 0xE5482B, 0xF2B01E, 0x1F5FD0};
  const float s = panel.impl.scale;
  panel.impl.label("Colour", panel.area.x, y, {.size = 15 * s, .weight = 600}, ink);
  // Answers a colour only if it differs from the mark's, so no edit is made for a click on the
  // present one.
  const auto picked = swatches(panel.impl, panel.area.x, y + 26 * s, 44 * s, 8 * s, colours,
                               static_cast<std::int32_t>(panel.kit.design.marks[mark].colour));
  if (picked) change(panel, mark, &KitMark::colour, static_cast<std::uint32_t>(*picked));
}

}  // namespace

void drawLetteringPanel(KitPanel& panel) {
  Ui::Impl& impl = panel.impl;
  const float s = impl.scale;
  const UiRect& area = panel.area;
  const auto note = [&](const std::string& text, float y, float size, float strength) {
    impl.paragraph(text, area.x, y, area.w, size * s, faded(ink, strength));
  };
  const std::vector<const GarmentSlot*> slots = panel.garments.textSlots();
  if (slots.empty())
    return note(
        "This rider has nowhere to print. Lettering stays in your design for a rider that can wear it.",
        area.y + 6 * s, 15, 0.75f);

  // The number of lines may have shrunk since the last frame. The inner max keeps the upper limit
  // at 0 when there are none, as std::clamp needs limits in order.
  panel.kit.line =
      std::clamp(panel.kit.line, 0, std::max(static_cast<int>(linesOf(panel.kit.design).size()) - 1, 0));
  float y = area.y;
  // After an addition the rest waits for the next frame, which starts again from the changed
  // design.
  if (chooseLine(panel, linesOf(panel.kit.design), y)) return;
  const std::vector<std::size_t> lines = linesOf(panel.kit.design);
  if (lines.empty())
    return note("Words only: your name, your club, a number. Up to 4 lines.", y + 12 * s, 14, 0.6f);
  const std::size_t mark = lines[static_cast<std::size_t>(panel.kit.line)];
  // A reference into the design, to be used only before editWords, which may replace the design;
  // the code after it goes through panel.kit.design again.
  const KitMark& shown = panel.kit.design.marks[mark];
  if (!panel.garments.findSlot(shown.slot))
    return note(
        "“" + shown.text + "” is kept in your design. This rider has no place called " + shown.slot + ".",
        y + 12 * s, 14, 0.75f);

  if (!editWords(panel, mark, y + 36 * s)) return;
  impl.label(pv::formatString("%d of %d · printed in capitals · a long line is set smaller to fit",
                              pv::apparel::markTextLength(panel.kit.design.marks[mark].text),
                              pv::apparel::longestMarkText),
             area.x, y + 90 * s, {.size = 12 * s, .maxWidth = area.w}, faded(ink, 0.55f));
  y += 116 * s;
  // Moves y below the last row of chips, so that size and colour follow however many rows the
  // places take.
  choosePlace(panel, mark, slots, y);
  chooseSize(panel, mark, y + 16 * s);
  chooseColour(panel, mark, y + 80 * s);
}

}  // namespace pvw
