#pragma once
#include <initializer_list>
#include <string_view>

#include "ui/ui_impl.h"

// The frame of a sheet: title, buttons at its foot. Lengths are units of scale.
namespace pvw {

struct DialogLook {
  float inset = 36;
  float titleSize = 28;
  bool centred = false;  // the title
};
struct Dialog {
  UiRect panel;
  UiRect content;  // below the title, inside the inset; pixels
};
// Scrim, panel and title.
Dialog dialogFrame(Ui::Impl& impl, std::string_view title, float width, float height,
                   const DialogLook& look = {});

// From one row of a sheet to the next, in units: in a small window they stand closer together. others: what else the
// panel holds.
float sheetRowPitch(const Ui::Impl& impl, const UiRect& panel, float wanted, float others, float rows);

struct FooterButton {
  std::string_view label;
  ButtonStyle style = ButtonStyle::Secondary;
  bool enabled = true;
  bool entered = false;  // as in ButtonOptions
};
struct FooterLook {
  float fromBottom = 80;  // of the panel, to the buttons' top
  float height = 52;
  float inset = 36;
  int firstFocus = 0;  // which button has it when the sheet opens, as focusFirst says
};
// One to three equal buttons side by side. Answers the clicked one, -1 for none.
int footer(Ui::Impl& impl, const UiRect& panel, std::initializer_list<FooterButton> buttons,
           const FooterLook& look = {});

// Before a button is drawn: it has the focus when its sheet opens. Only for a sheet of buttons alone.
void focusFirst(Ui::Impl& impl, int buttonsOn = 0);

// At the panel's lower right; takes the sheet's way out itself. True: return at once.
bool closeButton(Ui::Impl& impl, const UiRect& panel, std::string_view label = "Done", float width = 180,
                 float height = 52, float fromBottom = 80);

// A button for what can't be taken back: the first click asks, and a later one on the same dialog answers true.
bool askTwice(Ui::Impl& impl, std::string_view label, std::string_view question, const UiRect& rect,
              const ButtonOptions& options = {});

enum class Answer { None, Yes, No };
struct Question {
  std::string_view title, body, action;
  std::string_view cancel = "Cancel";
  Answer focused = Answer::No;  // which button has the focus at first
  bool cancelLeft = true;       // the side of "Cancel"
  float width = 560;
};
// A whole sheet that asks one thing. The caller acts on the answer and closes the sheet.
Answer confirm(Ui::Impl& impl, const Question& question);

}  // namespace pvw
