#pragma once
#include <string>
#include <string_view>
#include <utility>

#include "ui/ui_impl.h"

// Forms: fields in a column, the answer to a request, a button that waits.
namespace pvw {

// Text fields one below the other, each answering like Ui::Impl::textField. Lengths are units of scale.
class FieldColumn {
 public:
  // y is where the first caption's top may be, in pixels.
  FieldColumn(Ui::Impl& impl, float x, float y, float width, float pitch = 96);
  bool field(std::string_view caption, std::string& value, const TextFieldOptions& options = {});
  float bottom() const { return y_; }  // where the next thing may stand

 private:
  Ui::Impl& impl_;
  float x_, y_, width_, pitch_;
};

enum class MessageKind { Answer, Error };
// Wrapped; answers its height, 0 for an empty text.
float messageLine(Ui::Impl& impl, std::string_view text, MessageKind kind, float x, float y, float maxWidth,
                  float size = 16);

// What a form has asked for. It belongs to one visit: opened anew, the form knows nothing of it, and what
// still comes is told as a notice.
class FormRequest {
 public:
  void ask(Ui& ui, UiAction action) {
    number_ = ui.ask(std::move(action));
    ui.impl->forgetPress();  // a double click asks once
  }
  const Outcome& answer(Ui::Impl& impl);
  bool takeDone(Ui::Impl& impl);  // true once, when it is done

 private:
  RequestNumber number_ = 0;
};
// Its text below the form; answers its height.
float outcomeLine(Ui::Impl& impl, const Outcome& outcome, float x, float y, float maxWidth, float size = 16);

enum class Busy { No, Yes };
// While busy it shows the second label with a spinner and cannot be clicked.
bool busyButton(Ui::Impl& impl, std::string_view label, std::string_view busyLabel, Busy busy,
                const UiRect& rect, ButtonStyle style = ButtonStyle::Primary,
                const ButtonOptions& options = {});
void busyLine(Ui::Impl& impl, std::string_view text, float x, float y);

}  // namespace pvw
