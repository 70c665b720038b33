#include <algorithm>
#include <cmath>
#include <utility>

#include "platform/keys.h"
#include "pv/base/text.h"
#include "ui/text_edit.h"
#include "ui/ui_impl.h"

namespace pvw {
namespace {

std::string dots(std::string_view text) {
  std::string masked;
  for (int i = unitsBefore(text, text.size(), true); i > 0; --i) masked += "•";
  return masked;
}

std::size_t caretFromPoint(std::string_view value, const TextEntry& shown, float x, bool masked) {
  if (value.empty()) return 0;
  const platform::TextHit hit = shown.hit(x, shown.height / 2);
  return positionOfUnit(value, hit.unit + (hit.trailing ? hit.length : 0), masked);
}

float caretX(std::string_view value, const TextEntry& shown, std::size_t position, bool masked) {
  const int before = unitsBefore(value, position, masked), all = unitsBefore(value, value.size(), masked);
  if (before == 0 || all == 0) return 0;
  return before < all ? shown.edge(before, platform::TextEdge::leading)
                      : shown.edge(all - 1, platform::TextEdge::trailing);
}

// In the field that is typed into: the pointer puts the caret and selects, and the text scrolls after it. Answers the
// caret's place in the text, in pixels.
float followCaret(Ui::Impl& impl, std::string* value, const TextEntry& shown, float left, float room,
                  bool pressed) {
  const bool masked = impl.editOptions.masked;
  if (value != impl.editTarget) {
    impl.caret = impl.anchor = value->size();
    impl.selecting = false;
  }
  impl.caret = std::min(impl.caret, value->size());
  impl.anchor = std::min(impl.anchor, value->size());
  if (std::exchange(impl.editScrollOwner, value) != value) impl.editScroll = 0;
  if (pressed) {
    impl.anchor = caretFromPoint(*value, shown, impl.pressX - left + impl.editScroll, masked);
    impl.selecting = true;
  }
  if (impl.selecting)
    impl.caret = caretFromPoint(*value, shown, impl.pointerX - left + impl.editScroll, masked);
  impl.selecting = impl.selecting && impl.pointerDown;
  const float at = caretX(*value, shown, impl.caret, masked);
  impl.editScroll = shown.width <= room ? 0 : std::clamp(impl.editScroll, at - room + 4 * impl.scale, at);
  return at;
}

// Keys whose character follows, so that they must not move the focus or click something.
bool typesCharacter(int key) {
  return key == platform::keySpace || (key >= '0' && key <= '9') || (key >= 'A' && key <= 'Z') ||
         (key >= platform::keyPad0 && key <= platform::keyPadDivide) ||
         (key >= platform::keySemicolon && key <= platform::keyQuote + 1) || key == platform::keyBesideShift;
}

}  // namespace

bool Ui::Impl::textField(std::string_view caption, std::string* value, const UiRect& box,
                         const TextFieldOptions& options) {
  const float s = scale;
  const std::int32_t id = interactive ? nextId++ : -1;
  // By the place of the press: in a slow frame the pointer is somewhere else already.
  const bool pressedHere = interactive && pointerPressed && contains(box, pressX, pressY) &&
                           (!hitArea || contains(*hitArea, pressX, pressY));
  if (pressedHere) {
    focusId = id;
    focusVisible = true;
  }
  const bool focused = interactive && id == focusId;
  const bool justOpened = lastIdCount == 0;
  if (focused ? typingEnded != value || pressedHere || justOpened : typingEnded == value)
    typingEnded = nullptr;
  const bool typing = focused && typingEnded != value;
  const bool entered = typing && std::exchange(enter, false);
  if (entered) typingEnded = value;
  if (interactive) fieldIdsDrawn.push_back(id);
  if (focused) focusedArea = box;

  const TextStyle captionStyle{.size = 13.5f * s, .weight = 600, .spacing = 13.5f * s * 0.09f};
  baselineLabel(caption, box.x, box.y - 8 * s, captionStyle, faded(ink, 0.62f));
  fillRoundRect(box, 10 * s, fieldColour);
  strokeInside(box, 10 * s, focused ? accent : faded(ink, 0.18f), focused ? 2 * s : std::max(s, 1.0f));

  const TextEntry& shown = text(options.masked ? dots(*value) : *value, {.size = 20 * s});
  const float left = box.x + 16 * s, room = std::max(box.w - 32 * s, 8 * s);
  float scrolled = 0, caretAt = 0;

  if (typing) {
    editDrawn = value;
    editArea = box;
    editOptions = options;
    caretAt = followCaret(*this, value, shown, left, room, pressedHere);
    scrolled = editScroll;
  }

  canvas->pushClip({box.x + 8 * s, box.y + 2 * s, box.w - 16 * s, box.h - 4 * s});
  if (typing && caret != anchor) {
    const float other = caretX(*value, shown, anchor, options.masked);
    const UiRect selection{left - scrolled + std::min(caretAt, other), box.y + 0.2f * box.h,
                           std::abs(caretAt - other), 0.6f * box.h};
    fillRoundRect(selection, 0, faded(secondaryText, 0.38f));
  }
  drawMiddle(shown, left - scrolled, box.y + box.h / 2, ink);
  if (typing && std::fmod(time, 1.0) < 0.55)
    fillRoundRect({left - scrolled + caretAt, box.y + 0.24f * box.h, std::max(2 * s, 1.0f), 0.52f * box.h}, 0,
                  accent);
  canvas->popClip();
  return entered;
}

void Ui::Impl::insertText(std::string_view utf8) {
  if (!editTarget) return;
  TextEdit edit{*editTarget, std::min(caret, editTarget->size()), std::min(anchor, editTarget->size())};
  edit.insert(utf8, static_cast<std::size_t>(editOptions.limit),
              static_cast<std::size_t>(editOptions.characters));
  caret = edit.caret;
  anchor = edit.anchor;
  time = 0;
  sincePress = 1;  // the Enter behind a text is no second one
}

bool Ui::Impl::editKey(const KeyPress& press) {
  using namespace platform;
  if (!editTarget) return false;
  TextEdit edit{*editTarget, std::min(caret, editTarget->size()), std::min(anchor, editTarget->size())};
  const std::string& value = edit.text;
  const bool selection = edit.caret != edit.anchor;
  // A password's words would show where its blanks are.
  const bool byWord = press.control && !editOptions.masked;
  const std::size_t before = byWord ? prevWordStart(value, edit.caret) : pv::prevCharStart(value, edit.caret);
  const std::size_t after = byWord ? nextWordEnd(value, edit.caret) : pv::nextCharEnd(value, edit.caret);
  const std::size_t first = std::min(edit.caret, edit.anchor), last = std::max(edit.caret, edit.anchor);

  switch (press.key) {
    case keyBackspace:
      selection ? edit.eraseSelection() : edit.erase(before);
      break;
    case keyDelete:
      selection ? edit.eraseSelection() : edit.erase(after);
      break;
    case keyHome:
      edit.move(0, press.shift);
      break;
    case keyEnd:
      edit.move(value.size(), press.shift);
      break;
    case keyLeft:
      edit.move(selection && !press.shift ? first : before, press.shift);
      break;
    case keyRight:
      edit.move(selection && !press.shift ? last : after, press.shift);
      break;
    default:
      if (!press.control) return typesCharacter(press.key);
      if (press.key == keyTab || press.key == keyEnter || press.key == keyEscape) return false;
      if (press.key == 'A') {
        edit.anchor = 0;
        edit.caret = value.size();
      } else if ((press.key == 'C' || press.key == 'X') && selection && !editOptions.masked) {
        writeClipboard(edit.selected());
        if (press.key == 'X') edit.eraseSelection();
      } else if (press.key == 'V') {
        // A name is one line; of an announcement that was written elsewhere all lines count.
        constexpr int leastForProse = 500;  // bytes
        insertText(editOptions.limit < leastForProse ? readClipboardLine() : readClipboardFlat());
        return true;
      }
  }
  caret = edit.caret;
  anchor = edit.anchor;
  time = 0;
  return true;
}

std::string Ui::Impl::readClipboardLine() const {
  std::string text = pv::replaceAll(readClipboard(), "\r", "");
  text.erase(0, std::min(text.find_first_not_of("\t\n"), text.size()));
  return text.substr(0, text.find_first_of("\t\n"));
}

std::string Ui::Impl::readClipboardFlat() const {
  std::string text = pv::toUtf8(pv::toWide(readClipboard()).substr(0, 2000));
  for (char& c : text) {
    if (c == '\t' || c == '\r' || c == '\n') c = ' ';
  }
  return text;
}

}  // namespace pvw
