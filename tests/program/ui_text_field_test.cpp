/*
 * Types, deletes, selects, pastes and clicks in the text fields of a small page and compares text,
 * caret and selection with what should come of it. FormDriver shows drawForm as the Account page,
 * and the Form in the interface's state is what page and tests share. Options changed there count
 * only after the page was drawn again. Caret and anchor are byte positions in UTF-8, so accents
 * and emoji take part in many rows.
 */
#include "ui/text_edit.h"
#include "ui/ui_numbers.h"
#include "ui_driver.h"

namespace {

using namespace pvw;
using namespace platform;

struct Form {
  std::string text, password;
  TextFieldOptions options;
  int saved = 0;
};

void drawForm(Ui&, Ui::Impl& impl, UiFrame&) {
  Form& form = impl.state<Form>();
  impl.textField("Name", &form.text, {100, 100, 300, 50}, form.options);
  // Enter in this field is handed to "Save" as a press, past the button that lies between them.
  // What the name field returns is dropped, so Enter there only goes on to the next field.
  const bool entered = impl.textField("Password", &form.password, {100, 220, 300, 50}, {.masked = true});
  impl.button("Open to everyone", {100, 280, 200, 30}, ButtonStyle::Row);
  if (impl.button("Save", {100, 320, 200, 50}, ButtonStyle::Primary, {.entered = entered})) ++form.saved;
}

struct FormDriver : support::UiDriver {
  FormDriver() : UiDriver(screens()) {}
  // The registry is static because the base class needs it before any member of the driver exists.
  static const Registry& screens() {
    static const Registry all({{.pages = {{.number = Page::Account, .draw = drawForm}}}});
    return all;
  }
  // Afterwards the name field has the keyboard, with the caret behind the text: typing goes on
  // where the text ends, without a click.
  Form& start(const std::string& text) {
    Form& form = ui.impl->state<Form>();
    form.text = text;
    ui.page = Page::Account;
    draw();
    draw();
    return form;
  }
};

// "|" is the caret, "[" the other end of a selection.
std::string marked(const Ui::Impl& impl, std::string text) {
  const std::size_t caret = impl.caret, anchor = impl.anchor;
  if (caret == anchor) return text.insert(caret, "|");
  // The later mark goes in first, as it would otherwise be shifted by the earlier one. With the
  // caret at 1 and the anchor at 4, "añb" first gets "[" at 4, then "|" at 1: "a|ñb[".
  text.insert(std::max(caret, anchor), caret > anchor ? "|" : "[");
  return text.insert(std::min(caret, anchor), caret > anchor ? "[" : "|");
}

TEST(ui_text_field, edits) {
  struct Row {
    const char* name;
    std::string before;
    void (*act)(FormDriver&);
    std::string after;
  };
  const Row rows[] = {
      {"typing", "Caf", [](FormDriver& d) { d.type("é 🚲"); }, "Café 🚲|"},
      {"half an emoji", "a", [](FormDriver& d) { d.ui.character(0xDEB2); }, "a|"},
      {"Backspace takes a whole character", "Gran 🚲", [](FormDriver& d) { d.key(keyBackspace); }, "Gran |"},
      {"Ctrl+Backspace takes a word", "Col d’Èze", [](FormDriver& d) { d.key(keyBackspace, false, true); },
       "Col |"},
      {"Delete", "été",
       [](FormDriver& d) {
         d.key(keyHome);
         d.key(keyDelete);
       },
       "|té"},
      {"by words", "one, two",
       [](FormDriver& d) {
         d.key(keyLeft, false, true);
         d.key(keyLeft, false, true);
       },
       "|one, two"},
      {"selecting", "añb",
       [](FormDriver& d) {
         d.key(keyLeft, true);
         d.key(keyLeft, true);
       },
       "a|ñb["},
      {"a selection's side", "añb",
       [](FormDriver& d) {
         // Left without Shift gives up the selection and goes to its start instead of one
         // character back.
         d.key('A', false, true);
         d.key(keyLeft);
       },
       "|añb"},
      {"typing over all", "old",
       [](FormDriver& d) {
         d.key('A', false, true);
         d.type("n");
       },
       "n|"},
      {"cut and paste", "one two",
       [](FormDriver& d) {
         // This selects "two" without the blank before it, so "one " is left behind.
         d.key(keyLeft, true, true);
         d.key('X', false, true);
         d.key(keyHome);
         d.key('V', false, true);
       },
       "two|one "},
      {"two lines", "",
       [](FormDriver& d) {
         // With the form's first options a paste ends at the line break, and the tab before it is
         // dropped.
         d.clipboard = "\tfirst\r\nsecond";
         d.key('V', false, true);
       },
       "first|"},
      {"an announcement of two lines", "",
       [](FormDriver& d) {
         // With these options the text goes on behind the break, whose two characters become two
         // blanks.
         d.ui.impl->state<Form>().options = {.limit = 2000, .characters = 500};
         d.draw();
         d.clipboard = "first\r\nsecond";
         d.key('V', false, true);
       },
       "first  second|"},
      {"a full field", std::string(199, 'x'),
       [](FormDriver& d) {
         // There is room for 200 bytes. At 199 the two bytes of "é" don't fit and are refused
         // together; "y" still does.
         d.type("é");
         d.type("y");
       },
       std::string(199, 'x') + "y|"},
      {"characters counted", "ééé",
       [](FormDriver& d) {
         // Here characters count and not bytes: three are there, so one of the two typed fits.
         d.ui.impl->state<Form>().options.characters = 4;
         d.draw();
         d.type("éé");
       },
       "éééé|"},
      {"a click into an accent", "ééé", [](FormDriver& d) { d.click(117, 125); }, "|ééé"},
      {"a drag within one slow frame", "añb",
       [](FormDriver& d) {
         // No frame comes between press and release, so the field must take the anchor from the
         // first place and the caret from the second.
         d.ui.pointerButton(true, 390, 125);
         d.ui.pointerButton(false, 60, 125);
         d.draw();
       },
       "|añb["},
      {"a click behind the end", "🚲🚲", [](FormDriver& d) { d.click(390, 125); }, "🚲🚲|"},
  };
  support::forEachRow(rows, [](const Row& row) {
    FormDriver driver;
    Form& form = driver.start(row.before);
    row.act(driver);
    EXPECT_EQ(marked(*driver.ui.impl, form.text), row.after);
  });
}

TEST(ui_text_field, hidesAPassword) {
  FormDriver driver;
  Form& form = driver.start("");
  // Goes from the name to the password.
  driver.key(keyTab);
  driver.type("two words");
  EXPECT_TRUE(driver.canvas.shows("•••••••••"));
  EXPECT_FALSE(driver.canvas.shows("two words"));
  driver.clipboard = "before";
  driver.key('A', false, true);
  driver.key('C', false, true);
  EXPECT_EQ(driver.clipboard, "before");
  // Gives up the selection first; otherwise Backspace would take the whole text.
  driver.key(keyEnd);
  driver.key(keyBackspace, false, true);
  EXPECT_EQ(form.password, "two word") << "deleting by words would show where the blanks are";
}

TEST(ui_text_field, enterGoesOnAndPressesTheButtonThatTheTextIsFor) {
  FormDriver driver;
  const Form& form = driver.start("");
  driver.key(keyEnter);
  // The ids count in the order of drawing: the name is 0 and the password 1.
  EXPECT_EQ(driver.ui.impl->focusId, 1);
  EXPECT_EQ(form.saved, 0);
  driver.key(keyEnter);
  EXPECT_EQ(form.saved, 1);
  EXPECT_EQ(driver.ui.impl->focusId, 1) << "a refusal is answered by typing on";
}

TEST(ui_text_field, losesTheKeyboardWithItsPage) {
  FormDriver driver;
  driver.start("kept");
  // This registry has no such page, so the field isn't drawn any more, though it had the focus a
  // frame ago.
  driver.ui.page = Page::Train;
  driver.draw();
  driver.type("x");
  EXPECT_EQ(driver.ui.impl->state<Form>().text, "kept");
}

TEST(ui_text_field, countsUnitsForThere) {
  // These are 1 + 4 + 2 bytes. The emoji is two units in UTF-16 and one character, which makes 4
  // units or 3 characters, and "é" begins at byte 5 either way.
  const std::string text = "a🚲é";
  EXPECT_EQ(unitsBefore(text, text.size(), false), 4);
  EXPECT_EQ(unitsBefore(text, text.size(), true), 3);
  EXPECT_EQ(positionOfUnit(text, 3, false), 5u);
  EXPECT_EQ(positionOfUnit(text, 2, true), 5u);
}

}  // namespace
