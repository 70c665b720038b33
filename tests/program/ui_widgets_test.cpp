/*
 * Presses buttons, sliders and list rows on small pages and checks who gets the click, the focus
 * and the focus ring. The draw functions write what happened into Seen or List, which live in the
 * interface's state, where the tests read them. Input given straight to driver.ui is answered by
 * the next draw, so the draws between a press and its release belong to each case: without one,
 * both reach the page in the same frame.
 */
#include "platform/clock_by_hand.h"
#include "ui/kit/lists.h"
#include "ui/kit/sheets.h"
#include "ui/ui_numbers.h"
#include "ui_driver.h"

namespace {

using namespace pvw;
using platform::keyEnter, platform::keySpace, platform::keyTab;

// What the test's page has seen.
struct Seen {
  // By button, in the order of drawing. A list row adds 100 to the first count, which tells it
  // from the single clicks of "First".
  int clicks[3] = {};
  int sliderChanges = 0, otherChanges = 0;
  double value = 0, other = 0;
  ScrollState scroll;
};

void drawPage(Ui&, Ui::Impl& impl, UiFrame&) {
  Seen& seen = impl.state<Seen>();
  seen.clicks[0] += impl.button("First", {100, 100, 200, 50}, ButtonStyle::Primary);
  seen.clicks[1] += impl.button("Second", {100, 200, 200, 50}, ButtonStyle::Quiet);
  seen.clicks[2] += impl.button("Off", {100, 300, 200, 50}, ButtonStyle::Card, {.enabled = false});
  // This slider's id differs from that of the sheet's slider, so that a drag begun on the one
  // can't go on in the other.
  seen.otherChanges += impl.slider(2, &seen.other, 0, 10, {500, 100, 200, 8}) == SliderResult::Changed;
  // Twenty rows of 50 fill the 1000 of content, of which the view shows 200, from y = 100 to 300.
  // A row is 48 high, so a gap of 2 follows it.
  const ScrollView list(impl, seen.scroll, 1000, {800, 100, 300, 200});
  for (int i = 0; i < 20; ++i)
    if (impl.listRow({800, list.top() + 50 * static_cast<float>(i), 300, 48}, 8)) seen.clicks[0] += 100;
}

void drawSheet(Ui&, Ui::Impl& impl, UiFrame&) {
  Seen& seen = impl.state<Seen>();
  const Dialog dialog = dialogFrame(impl, "A sheet", 900, 700);
  seen.sliderChanges += impl.slider(1, &seen.value, 0, 10, {500, 500, 200, 8}) == SliderResult::Changed;
  closeButton(impl, dialog.panel);
}

const Registry& screens() {
  static const Registry all({{.pages = {{.number = Page::Home, .draw = drawPage}},
                              .sheets = {{.number = Sheet::Settings, .draw = drawSheet}}}});
  return all;
}

TEST(ui_widgets, buttonIsClickedFocusedAndRinged) {
  struct Row {
    const char* name;
    void (*act)(support::UiDriver&);
    int clicks;  // of the first button
    // The button's place in the order of drawing: 0 is "First", 1 is "Second".
    int focus;
    bool ring;
  };
  const Row rows[] = {
      {"press and release inside", [](auto& d) { d.click(110, 110); }, 1, 0, false},
      {"both between two frames",
       [](auto& d) {
         d.ui.pointerButton(true, 110, 110);
         d.ui.pointerButton(false, 110, 110);
         d.draw();
       },
       1, 0, false},
      {"released outside",
       [](auto& d) {
         // "First" ends at 150 and "Second" begins at 200, so a point at 160 is on neither.
         d.ui.pointerButton(true, 110, 110);
         d.draw();
         d.ui.pointerButton(false, 110, 160);
         d.draw();
       },
       0, 0, false},
      {"pressed outside",
       [](auto& d) {
         d.ui.pointerButton(true, 110, 160);
         d.draw();
         d.ui.pointerButton(false, 110, 110);
         d.draw();
       },
       0, 0, false},
      {"what was pressed has gone",
       [](auto& d) {
         // The press lands while the sheet covers "First". Once the sheet is gone, the release
         // alone must not count as a click on what lies below it.
         d.ui.stackSheet(Sheet::Settings);
         d.draw();
         d.ui.pointerButton(true, 110, 110);
         d.draw();
         d.ui.popSheet();
         d.draw();
         d.ui.pointerButton(false, 110, 110);
         d.draw();
       },
       0, 0, false},
      {"a pointer that rests takes nothing from the keys",
       [](auto& d) {
         // The pointer takes the focus when it moves and not while it rests, so of pointer and Tab
         // the later one decides, here and in the next row.
         d.pointAt(110, 110);
         d.key(keyTab);
       },
       0, 1, true},
      {"a pointer that moves does",
       [](auto& d) {
         d.key(keyTab);
         d.pointAt(110, 110);
       },
       0, 0, false},
      {"Enter clicks once, wherever the pointer is",
       [](auto& d) {
         d.pointAt(900, 900);
         d.key(keyEnter);
         d.draw();
       },
       1, 0, true},
      {"Enter is for the focus that it found, whatever else happens before the next frame",
       [](auto& d) {
         // Both keys come before one draw. The click goes to "First", which had the focus at
         // Enter, and the focus is still there after that frame.
         d.ui.key(keyEnter, false, false, false);
         d.ui.key(keyTab, false, false, false);
         d.draw();
       },
       1, 0, true},
      {"also when the pointer comes by",
       [](auto& d) {
         d.key(keyTab);
         // "Second" has the focus when Enter comes. The pointer then moves onto "First" in the
         // same frame, which must get neither the click nor the focus.
         d.ui.key(keyEnter, false, false, false);
         d.pointAt(110, 110);
       },
       0, 1, true},
      {"under a sheet",
       [](auto& d) {
         d.ui.stackSheet(Sheet::Settings);
         d.click(110, 110);
       },
       0, 0, true},
  };
  support::forEachRow(rows, [](const Row& row) {
    support::UiDriver driver(screens());
    driver.draw();
    row.act(driver);
    EXPECT_EQ(driver.ui.impl->state<Seen>().clicks[0], row.clicks);
    EXPECT_EQ(driver.ui.impl->focusId, row.focus);
    EXPECT_EQ(driver.ui.impl->focusVisible, row.ring);
  });
}

TEST(ui_widgets, aSecondPressIsNotForWhatTheFirstOneUncovers) {
  struct Row {
    const char* name;
    int key;
    int pictures;             // from one press to the next
    double pictureS, shownS;  // how long each takes, and what the interface is told
    // The wait counts from the press that closed the sheet, by the clock. At a press each 0.15 s,
    // those at 0.15 and 0.30 are lost and the one at 0.45 is heard; so lost presses don't make the
    // wait longer. At 0.41 nothing is lost.
    int lost;                 // presses
  };
  const Row rows[] = {
      {"Enter", keyEnter, 1, 0.3, 0.3, 1},
      {"Space, which is a character too", keySpace, 1, 0.3, 0.3, 1},
      {"pressed on and on", keyEnter, 1, 0.15, 0.15, 2},
      {"one after the other, each when its button has come", keyEnter, 1, 0.41, 0.41, 0},
      {"a second later, at three pictures a second", keyEnter, 3, 0.33, 0.1, 0},
  };
  support::forEachRow(rows, [](const Row& row) {
    platform::ClockByHand clock{1'800'000'000'000};
    support::UiDriver driver(screens());
    driver.hasty = true;
    driver.draw();
    driver.ui.openSheet(Sheet::Settings);
    driver.draw();
    const auto press = [&] {
      driver.ui.key(row.key, false, false, false);
      // A keyboard sends Space as a key and as a character, and the two must not make two presses.
      if (row.key == keySpace) driver.ui.character(u' ');
      for (int i = 0; i < row.pictures; ++i) {
        // The clock moves by the real length of a picture, while draw may be told less. In the
        // last row 0.99 s pass and the interface hears of 0.3, so a wait that added up what it is
        // told would lose the press.
        clock.pass(row.pictureS);
        driver.draw(row.shownS);
      }
    };
    // Closes the sheet and so uncovers "First", which the next presses would reach.
    press();
    ASSERT_EQ(driver.ui.topSheet(), Sheet::None);
    for (int i = 0; i < row.lost; ++i) press();
    EXPECT_EQ(driver.ui.impl->state<Seen>().clicks[0], 0);
    press();
    EXPECT_EQ(driver.ui.impl->state<Seen>().clicks[0], 1) << "who goes on pressing is heard";
  });
}

TEST(ui_widgets, disabledButtonKeepsItsPlaceAndDoesNothing) {
  support::UiDriver driver(screens());
  driver.draw();
  driver.click("Off");
  // Sets the focus on "Off" by hand, so that Enter meets a disabled button. No activation may be
  // left over for a later frame either.
  driver.ui.impl->focusId = 2;
  driver.key(keyEnter);
  EXPECT_EQ(driver.ui.impl->state<Seen>().clicks[2], 0);
  EXPECT_FALSE(driver.ui.impl->activate);
}

TEST(ui_widgets, listTakesNoClicksOutsideItsViewAndFollowsTheKeys) {
  support::UiDriver driver(screens());
  driver.draw();
  Seen& seen = driver.ui.impl->state<Seen>();
  driver.click(850, 320);  // a row lies there, but below the view
  EXPECT_EQ(seen.clicks[0], 0);
  driver.click(850, 280);
  EXPECT_EQ(seen.clicks[0], 100);
  // Goes by keys to rows below the view, which the list must scroll to.
  for (int i = 0; i < 8; ++i) driver.key(keyTab);
  EXPECT_GT(seen.scroll.target, 150);
  driver.pointAt(850, 150);
  // Far more notches than the list is long; the target stops at 0.
  driver.ui.wheel(100);
  driver.draw();
  EXPECT_EQ(seen.scroll.target, 0) << "the wheel wins over a focus that does not move";
  while (seen.scroll.position > 0) driver.draw();
  driver.pointAt(850, 280);
  // Pointing at a row must not scroll the list as reaching it by key does.
  driver.draw();
  EXPECT_EQ(seen.scroll.target, 0) << "a row doesn't move away under the pointer";
}

TEST(ui_widgets, aListThatGlidesStopsUnderAPress) {
  support::UiDriver driver(screens());
  driver.pointAt(900, 150);
  driver.ui.wheel(-2);
  driver.draw();
  // Two frames after the wheel the list has left 0 and is still gliding. The press must hold it
  // exactly there, or the row under the pointer would change before the release.
  driver.draw();
  const float seen = driver.ui.impl->state<Seen>().scroll.position;
  EXPECT_GT(seen, 0);
  driver.click(900, 150);
  EXPECT_EQ(driver.ui.impl->state<Seen>().scroll.position, seen);
}

struct List {
  std::vector<std::string> rows = {"Read", "Delete", "Leave"};
  // Top of the first row; moving it moves the rest of the rows along.
  float from = 100;
  std::string clicked;
};

void drawList(Ui&, Ui::Impl& impl, UiFrame&) {
  List& list = impl.state<List>();
  // One notch is one row: after wheel(1) "Read" lies at 50 to 100 and "Delete" where "Read" was.
  list.from -= 50 * impl.wheelNotches;
  float y = list.from;
  for (const std::string& row : list.rows) {
    // Texts are added up, so that a second click or a click on a wrong row shows too.
    if (impl.button(row, {100, y, 200, 50}, ButtonStyle::Row)) list.clicked += row;
    y += 50;
  }
  if (impl.button("Foot", {680, 900, 200, 180}, ButtonStyle::Row)) list.clicked += "Foot";
}

// "Read" was held, and "Delete" was pressed.
TEST(ui_widgets, aHeldButtonPressesNothingThatComesBelowIt) {
  struct Row {
    const char* name;
    Point at;
    // Done between press and release, while the button is held.
    void (*happens)(support::UiDriver&, List&);
    std::string clicked;
  };
  const Row rows[] = {
      {"nothing", {200, 125}, [](auto&, List&) {}, "Read"},
      {"a row comes above",
       {200, 125},
       [](auto&, List& list) { list.rows.insert(list.rows.begin(), "New"); },
       ""},
      {"one goes", {200, 125}, [](auto&, List& list) { list.rows.erase(list.rows.begin()); }, ""},
      {"a text comes above", {200, 175}, [](auto&, List& list) { list.from += 50; }, ""},
      {"the wheel turns", {200, 125}, [](auto& d, List&) { d.ui.wheel(1); }, ""},
      {"a notice comes", {780, 1020}, [](auto& d, List&) { d.ui.tell("Your ride is saved."); }, "Foot"},
  };
  static const Registry all({{.pages = {{.number = Page::Home, .draw = drawList}}}});
  support::forEachRow(rows, [](const Row& row) {
    support::UiDriver driver(all);
    driver.draw();
    driver.ui.pointerButton(true, row.at.x, row.at.y);
    driver.draw();
    List& list = driver.ui.impl->state<List>();
    // At (200, 125) "Read" was pressed, which lies from 100 to 150. With "New" put above it, the
    // release meets "New", and neither may be clicked. A notice moves no button, so "Foot" still
    // gets its click.
    row.happens(driver, list);
    driver.draw();
    driver.draw();
    driver.ui.pointerButton(false, row.at.x, row.at.y);
    driver.draw();
    EXPECT_EQ(list.clicked, row.clicked);
  });
}

TEST(ui_widgets, sliderThatVanishedWhileDraggedLeavesTheOthersAlive) {
  support::UiDriver driver(screens());
  driver.ui.openSheet(Sheet::Settings);
  driver.draw();
  // The slider runs from x = 500 to 700 for 0 to 10, so 600 gives 5.
  driver.ui.pointerButton(true, 600, 504);
  driver.draw();
  Seen& seen = driver.ui.impl->state<Seen>();
  EXPECT_EQ(seen.sliderChanges, 1);
  EXPECT_DOUBLE_EQ(seen.value, 5);
  // Closes the sheet while its slider is held, so the release finds no slider that could let go.
  // The press at 550 must still reach the page's own slider: 50 of 200 is 2.5.
  driver.key(platform::keyEscape);
  driver.ui.pointerButton(false, 600, 504);
  driver.draw();
  driver.ui.pointerButton(true, 550, 104);
  driver.draw();
  EXPECT_EQ(seen.otherChanges, 1);
  EXPECT_DOUBLE_EQ(seen.other, 2.5);
}

TEST(ui_widgets, sliderFollowsAClickWithinOneFrame) {
  support::UiDriver driver(screens());
  driver.draw();
  driver.ui.pointerButton(true, 550, 104);
  driver.ui.pointerButton(false, 550, 104);
  driver.draw();
  // This is on "Second", left of the slider. Were the slider still held, it would be dragged to
  // its lower end and lose the 2.5.
  driver.ui.pointerButton(true, 150, 225);  // the next one went to the slider too
  driver.draw();
  driver.draw();
  EXPECT_DOUBLE_EQ(driver.ui.impl->state<Seen>().other, 2.5);
  // A negative id means that no slider is held.
  EXPECT_LT(driver.ui.impl->sliderHeld, 0);
}

// With slow pictures it stayed where the one before had seen it.
TEST(ui_widgets, sliderEndsWhereItIsLetGo) {
  support::UiDriver driver(screens());
  driver.draw();
  driver.ui.pointerButton(true, 550, 104);
  driver.draw();
  // No frame sees the pointer at 650 before the button is up, so the release itself must bring the
  // last value: 150 of 200 is 7.5.
  driver.ui.pointerButton(false, 650, 104);
  driver.draw();
  driver.draw();
  EXPECT_DOUBLE_EQ(driver.ui.impl->state<Seen>().other, 7.5);
  EXPECT_LT(driver.ui.impl->sliderHeld, 0);
}

}  // namespace
