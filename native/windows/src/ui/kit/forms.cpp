/*
 * Stacks text fields, follows one request from question to answer, and shows waiting and outcome.
 * A form calls ask, reads answer while it is drawn to pick its Busy state and its outcomeLine, and
 * uses takeDone to go on when the request is done.
 */
#include "ui/kit/forms.h"

namespace pvw {

FieldColumn::FieldColumn(Ui::Impl& impl, float x, float y, float width, float pitch)
    : impl_(impl), x_(x), y_(y), width_(width), pitch_(pitch) {}

bool FieldColumn::field(std::string_view caption, std::string& value, const TextFieldOptions& options) {
  const float s = impl_.scale;
  // The caption has the 26 units above the box. Box and caption take 78, so the default pitch of
  // 96 leaves 18 before the next field.
  const bool entered = impl_.textField(caption, &value, {x_, y_ + 26 * s, width_, 52 * s}, options);
  y_ += pitch_ * s;
  return entered;
}

float messageLine(Ui::Impl& impl, std::string_view text, MessageKind kind, float x, float y, float maxWidth,
                  float size) {
  return impl.paragraph(text, x, y, maxWidth, size * impl.scale,
                        kind == MessageKind::Error ? accent : secondaryText);
}

const Outcome& FormRequest::answer(Ui::Impl& impl) {
  // Both together are taken as the first drawing of a new visit. answer or takeDone has to be
  // called then, or the number of the last visit lives on.
  const bool justOpened = impl.interactive && impl.lastIdCount == 0;
  if (justOpened) number_ = 0;
  return impl.ui.answerTo(number_);
}

bool FormRequest::takeDone(Ui::Impl& impl) {
  if (answer(impl).state != Outcome::Done) return false;
  // Dropping the number is what makes this true only once; a refused request keeps its number, so
  // its text can still be shown.
  number_ = 0;
  return true;
}

float outcomeLine(Ui::Impl& impl, const Outcome& outcome, float x, float y, float maxWidth, float size) {
  const MessageKind kind = outcome.state == Outcome::Refused ? MessageKind::Error : MessageKind::Answer;
  return messageLine(impl, outcome.text, kind, x, y, maxWidth, size);
}

bool busyButton(Ui::Impl& impl, std::string_view label, std::string_view busyLabel, Busy busy,
                const UiRect& rect, ButtonStyle style, const ButtonOptions& options) {
  ButtonOptions asks = options;
  // An unset entered becomes false here, while a caller's own value is kept.
  asks.entered = options.entered.value_or(false);  // what takes a while may be refused
  if (busy == Busy::No) return impl.button(label, rect, style, asks);
  const float s = impl.scale;
  // Of the options only entered is passed on, and the button's answer is dropped: a busy button
  // never reports a click.
  impl.button(busyLabel, rect, style, {.enabled = false, .entered = options.entered});
  impl.spinner(rect.x + 28 * s, rect.y + rect.h / 2, 9 * s, accent);
  return false;
}

void busyLine(Ui::Impl& impl, std::string_view text, float x, float y) {
  const float s = impl.scale;
  const TextEntry& entry = impl.text(text, {.size = 16 * s});
  impl.spinner(x + 9 * s, y + entry.height / 2, 7 * s, secondaryText);
  impl.drawMiddle(entry, x + 26 * s, y + entry.height / 2, faded(ink, 0.7f));
}

}  // namespace pvw
