/*
 * Sends keys, clicks and direct calls to the user interface and checks which page, which stack of
 * sheets and which focus result. A registry made from the program's own records, with simple
 * drawing functions put in, stands behind each driver, so the rules for opening and leaving are
 * tested without the real screens' contents. The main test runs a table: it sets a starting place,
 * draws, acts, draws again and compares the place and the actions asked for. The tests after it
 * look at the focus, the ride's keys and how long names are cut.
 */
#include <vector>

#include "program/captures/sample_rider.h"
#include "ride/screens/ride_screen.h"
#include "rider/sign_in.h"
#include "ui/header.h"
#include "ui/kit/sheets.h"
#include "ui/ui_numbers.h"
#include "ui_driver.h"

namespace {

using namespace pvw;
using platform::keyEscape, platform::keyBackspace;

void drawNothing(Ui&, Ui::Impl&, UiFrame&) {}
// Three buttons with the same label, 100 apart. They take the focus numbers 0 to 2, on which the
// focus tests below rely.
void drawButtons(Ui&, Ui::Impl& impl, UiFrame&) {
  for (int i = 0; i < 3; ++i) impl.button("One", {0, 100 * static_cast<float>(i), 90, 40}, ButtonStyle::Card);
}
void drawHeader(Ui& ui, Ui::Impl& impl, UiFrame& frame) {
  topBar(ui, impl, frame);
  accountChip(ui, impl, frame);
}

// An editor that asks before it throws work away.
void drawEditor(Ui&, Ui::Impl& impl, UiFrame&) {
  impl.textField("Name", &impl.state<std::string>(), {200, 200, 300, 50});
}
// Serves as the editor's leave function: it puts the question on top instead of closing, so Esc
// turns the stack 33 into 33, 23.
void askFirst(Ui& ui, Ui::Impl&) {
  ui.openSheet(Sheet::DeleteWorkout);
}

// The program's, with less to draw.
const Registry& screens() {
  // Built once, on the first call, and then shared by all drivers, so no test may count on
  // changing it.
  static const Registry all = [] {
    ScreenFamily family;
    // The record is taken by value, so replacing its drawing function and condition leaves the
    // program's own registry as it was.
    for (PageRecord page : allScreens().pages) {
      page.draw = page.number == Page::Home ? drawHeader : drawButtons;
      // The other conditions are dropped so that pages can be shown without their data. This one
      // stays because the Ctrl+2 row expects to be kept out while no training is loaded.
      if (page.shownWhen != trainingLoaded) page.shownWhen = nullptr;
      family.pages.push_back(page);
    }
    // Only these sheets and the editor below can be opened. Storage is left out, and the row about
    // a sheet that nobody draws depends on that.
    for (const Sheet sheet :
         {Sheet::Pause, Sheet::Shortcuts, Sheet::RideComplete, Sheet::EndRide, Sheet::Sensors, Sheet::SignIn,
          Sheet::GroupTools, Sheet::DeleteWorkout, Sheet::PowerLost, Sheet::SettingsHub}) {
      SheetRecord record = *allScreens().find(sheet);
      record.draw = drawNothing;
      record.shownWhen = nullptr;
      family.sheets.push_back(record);
    }
    family.sheets.push_back({.number = Sheet::WorkoutEditor, .draw = drawEditor, .leave = askFirst});
    return Registry({family});
  }();
  return all;
}

// Sheets are listed as numbers from the bottom to the top: {1, 6} is the pause menu with the
// sensors above it.
struct Place {
  Page page;
  std::vector<int> sheets;
};

TEST(ui_navigation, leadsWhereItShould) {
  struct Row {
    const char* name;
    Place from;
    void (*act)(support::UiDriver&);
    Place to;
    // The numbers of the actions asked for, in order and with spaces between them. Opening the
    // pause menu gives "4" and resuming gives "5"; an empty string means that nothing was asked
    // for.
    std::string actions;
  };
  const auto escape = [](support::UiDriver& d) { d.key(keyEscape); };
  const Row rows[] = {
      {"page 15 is the home page",
       {Page::Train, {}},
       [](auto& d) { d.ui.showPage(Page::HomeAgain); },
       {Page::Home, {}},
       ""},
      {"a sheet at home",
       {Page::Home, {}},
       [](auto& d) { d.ui.openSheet(Sheet::Sensors); },
       {Page::Home, {6}},
       ""},
      {"the first sheet of a ride pauses it",
       {Page::Ride, {}},
       [](auto& d) { d.ui.openSheet(Sheet::Sensors); },
       {Page::Ride, {1, 6}},
       "4"},
      {"the pause menu itself", {Page::Ride, {}}, [](auto& d) { d.key(keyEscape); }, {Page::Ride, {1}}, "4"},
      {"a lost sensor does not pause",
       {Page::Ride, {}},
       [](auto& d) { d.ui.openSheet(Sheet::PowerLost); },
       {Page::Ride, {31}},
       ""},
      {"the sheet on top again",
       {Page::Ride, {1}},
       [](auto& d) { d.ui.openSheet(Sheet::Pause); },
       {Page::Ride, {1}},
       ""},
      {"a sheet that nobody draws",
       {Page::Ride, {}},
       [](auto& d) { d.ui.openSheet(Sheet::Storage); },
       {Page::Ride, {}},
       ""},
      {"Esc resumes the ride", {Page::Ride, {1}}, escape, {Page::Ride, {}}, "5"},
      {"Space too", {Page::Ride, {1}}, [](auto& d) { d.key(platform::keySpace); }, {Page::Ride, {}}, "5"},
      {"Esc takes the top sheet alone", {Page::Ride, {1, 6}}, escape, {Page::Ride, {1}}, ""},
      {"Esc at the end of the ride", {Page::Ride, {3}}, escape, {Page::Ride, {}}, "5 10"},
      {"Esc in the question before the end", {Page::Ride, {1, 4}}, escape, {Page::Ride, {1}}, ""},
      {"Esc in a group's tools", {Page::Group, {13}}, escape, {Page::Group, {}}, "36"},
      {"Esc in an editor that asks", {Page::Home, {33}}, escape, {Page::Home, {33, 23}}, ""},
      {"F1 and back", {Page::Home, {2}}, [](auto& d) { d.key(platform::keyF1); }, {Page::Home, {}}, ""},
      {"Backspace closes the sensors",
       {Page::Home, {6}},
       [](auto& d) { d.key(keyBackspace); },
       {Page::Home, {}},
       ""},
      {"Backspace leaves other sheets",
       {Page::Home, {46}},
       [](auto& d) { d.key(keyBackspace); },
       {Page::Home, {46}},
       ""},
      {"from a route", {Page::Route, {}}, escape, {Page::Home, {}}, ""},
      {"from a route of a journey",
       {Page::Route, {}},
       [](auto& d) {
         // Sets the page that the route was opened from. Without it Esc leads home, as in the row
         // above.
         d.ui.at(Page::Route).from = Page::Journey;
         d.key(keyEscape);
       },
       {Page::Journey, {}},
       ""},
      {"from a group", {Page::Group, {}}, escape, {Page::Groups, {}}, "35"},
      {"from the groups", {Page::Groups, {}}, escape, {Page::Home, {}}, "34"},
      {"a road from the list and back",
       {Page::YourRoads, {}},
       [](auto& d) {
         d.ui.open(pvw::Page::Road, "gpx-1");
         // The road is drawn once before Esc, so that the key meets the opened page and not the
         // list.
         d.draw();
         d.key(keyEscape);
       },
       {Page::YourRoads, {}},
       "29"},
      {"Ctrl+4", {Page::Home, {}}, [](auto& d) { d.key('4', false, true); }, {Page::Groups, {}}, "34"},
      {"Ctrl+2 before there is training",
       {Page::Home, {}},
       [](auto& d) { d.key('2', false, true); },
       {Page::Home, {}},
       ""},
      {"the hub's pages without a hub", {Page::Account, {}}, [](auto&) {}, {Page::Home, {}}, ""},
      {"a request to sign in",
       {Page::Ride, {}},
       [](auto& d) {
         // Static, because the row is drawn once more after this lambda has returned, and the
         // frame was filled from this rider.
         static pvw::Rider rider;
         rider.open({.account = std::make_unique<AccountClient>()});
         pvw::showRider(rider, d.frame);
         // The callback is for a rider who is signed in. Nobody is, so it must not run; the
         // sign-in sheet opens instead, above the pause menu that a ride's first sheet brings
         // along.
         pvw::requireSignIn(d.ui, d.frame, [](pvw::Ui&) { ADD_FAILURE() << "nobody is signed in"; });
       },
       {Page::Ride, {1, 7}},
       "25 4"},
      {"the tabs by pointer", {Page::Home, {}}, [](auto& d) { d.click("Studio"); }, {Page::Studio, {}}, "34"},
      {"the account by pointer",
       {Page::Home, {}},
       [](auto& d) { d.click("\u00A0\u00A0\u00A0\u00A0\u00A0\u00A0\u00A0You"); },
       {Page::Home, {46}},
       ""},
  };
  support::forEachRow(rows, [](const Row& row) {
    support::UiDriver driver(screens());
    driver.ui.page = row.from.page;
    // The sheets are put on the stack directly. Opening them through openSheet during a ride would
    // add the pause menu and ask for an action, which would spoil the starting place.
    for (const int sheet : row.from.sheets) driver.ui.sheets.push_back(static_cast<Sheet>(sheet));
    driver.draw();
    row.act(driver);
    // Some changes show only at the next frame: the row about the hub's pages does nothing in its
    // act and is led home by drawing alone.
    driver.draw();
    EXPECT_EQ(driver.ui.page, row.to.page);
    std::vector<int> sheets;
    for (const Sheet sheet : driver.ui.sheets) sheets.push_back(static_cast<int>(sheet));
    EXPECT_EQ(sheets, row.to.sheets);
    EXPECT_EQ(driver.actions(), row.actions);
  });
}

TEST(ui_navigation, focusGoesRoundAndComesBackToTheRow) {
  support::UiDriver driver(screens());
  driver.ui.page = Page::YourRoads;
  driver.draw();
  // Tab with Shift goes backwards, so from the start it reaches the last of the three buttons,
  // number 2. Down from there wraps round to 0.
  driver.key(platform::keyTab, true);
  EXPECT_EQ(driver.ui.impl->focusId, 2);
  driver.key(platform::keyDown);
  EXPECT_EQ(driver.ui.impl->focusId, 0);
  driver.ui.open(pvw::Page::Road, "gpx-0");
  driver.draw();
  // Moves the focus on the road's page away from 0, so that the 0 expected after Esc can only be
  // the list's own row and not a leftover.
  driver.ui.impl->focusId = 2;
  driver.key(keyEscape);
  EXPECT_EQ(driver.ui.impl->focusId, 0);
}

TEST(ui_navigation, afterADialogTheFocusIsWhereItWasOnALongPage) {
  // The same keys on two pages: after F1 has opened a sheet and Esc has closed it, the focus is on
  // button 2 in the groups but on 0 on a route.
  for (const auto& [page, focus] : {std::pair{Page::Groups, 2}, {Page::Route, 0}}) {  // "Enter rides"
    support::UiDriver driver(screens());
    driver.ui.page = page;
    driver.draw();
    driver.key(platform::keyTab, true);
    driver.key(platform::keyF1);
    driver.key(keyEscape);
    EXPECT_EQ(driver.ui.impl->focusId, focus);
  }
}

TEST(ui_navigation, rideKeysHoldTheSimulatedPower) {
  support::UiDriver driver(screens());
  driver.ui.page = Page::Ride;
  driver.ui.hudHidden = true;
  driver.draw();
  EXPECT_TRUE(driver.key(platform::keyUp));
  EXPECT_EQ(driver.actions(), "11");
  // Without simulated power the key still counts as handled, but it no longer asks for anything.
  driver.ui.impl->state<RideScreen>().simulatedPower = false;
  EXPECT_TRUE(driver.key(platform::keyUp));
  EXPECT_EQ(driver.actions(), "");
}

TEST(ui_navigation, longNamesAreCutBetweenCharacters) {
  support::UiDriver driver(screens());
  pvw::Rider rider;
  // Each é takes two bytes in UTF-8, so cutting at any byte could leave half a character. The
  // expected text has whole ones before the ellipsis.
  signInSample(rider, {.name = "ééééééééééééééé"});  // 30 bytes
  driver.whose = &rider;
  driver.draw();
  EXPECT_TRUE(driver.canvas.shows("\u00A0\u00A0\u00A0\u00A0\u00A0\u00A0\u00A0ééééééééééééé…"))
      << driver.canvas.texts();
  signInSample(rider, {.name = "Øystein"});
  driver.draw();
  // The initial is drawn as a text of its own, and Ø has two bytes: taking only the first byte of
  // the name would not give it.
  EXPECT_TRUE(driver.canvas.shows("Ø"));
}

}  // namespace
