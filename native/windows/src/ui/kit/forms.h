#pragma once
#include <string>
#include <string_view>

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

// Shows an answer once: from when it changes until the screen forgets it. A message that was there before the
// sheet opened is not news.
class MessageWatch {
 public:
  void forget(std::string_view now) { seen_ = now, shown_.clear(); }
  const std::string& follow(std::string_view now);

 private:
  std::string seen_, shown_;
};

enum class Busy { No, Yes };
// While busy it shows the second label with a spinner and cannot be clicked.
bool busyButton(Ui::Impl& impl, std::string_view label, std::string_view busyLabel, Busy busy, const UiRect& rect,
                ButtonStyle style = ButtonStyle::Primary, const ButtonOptions& options = {});
void busyLine(Ui::Impl& impl, std::string_view text, float x, float y, float size = 16);

}  // namespace pvw
