/*
 * Drives the pages about the rider's own roads by clicks and keys and checks which actions they
 * ask for and which page they end on. Roads holds the list, a view that points to it and the
 * driver that draws it, so a test can change the list under an open page. Nothing here carries an
 * action out: asked() takes them from the ui and turns them into short text. A deletion therefore
 * changes the page but not the list, until a test does that itself.
 */
#include "roads/roads_view.h"
#include "ui/ui_numbers.h"
#include "ui_driver.h"

namespace {

using namespace pvw;
using platform::keyDown, platform::keyEnter, platform::keyEscape, platform::keyTab;

// The program as far as the screens about roads know it.
struct Roads {
  std::vector<RouteEntry> all;
  RoadsView view;
  support::UiDriver driver;

  // Good for up to three roads, as there are three names. The last character of an id is the
  // road's index, which asked() prints.
  explicit Roads(int count) {
    const char* names[] = {"Alder", "Birch", "Cedar"};
    for (int i = 0; i < count; ++i) {
      RouteEntry road;
      road.id = std::string("gpx-000000000000000") + static_cast<char>('0' + i);
      road.name = names[i];
      road.profile.totalDistance = 10'000;
      road.profile.ele = {100, 200, 150};
      road.profile.track = {{0, 0}, {50, 20}, {90, 90}};
      all.push_back(road);
    }
    view = {&all};
    driver.frame.roads = &view;
    driver.ui.showPage(Page::YourRoads);
    driver.draw();
  }

  // "30:1" for a ride on the second road; a place or a name stands behind a blank.
  std::string asked() {
    std::string text;
    for (const UiAction& action : driver.ui.takeActions()) {
      text += (text.empty() ? "" : ", ") + std::to_string(static_cast<int>(action.kind)) + ":" +
              (action.id.empty() ? "" : action.id.substr(action.id.size() - 1));
      if (action.value > 0) text += " " + std::to_string(static_cast<int>(action.value));
      if (!action.text.empty()) text += " " + action.text;
    }
    return text;
  }
};

TEST(road_screens, whatTheRiderDoesReachesTheRightRoad) {
  const struct {
    const char* name;
    void (*act)(support::UiDriver& rider);
    const char* asked;
    Page page;
  } rows[] = {
      {"open", [](auto& r) { r.click("Birch"); }, "29:1", Page::Road},
      {"open by keys",
       [](auto& r) {
         for (int i = 0; i < 6; ++i) r.key(keyDown);
         r.key(keyEnter);
         r.draw();
       },
       "29:2", Page::Road},
      {"ride",
       [](auto& r) {
         r.click("Birch");
         r.key(keyEnter);
         r.draw();
       },
       "29:1, 30:1", Page::Road},
      {"ride from the middle",
       [](auto& r) {
         r.click("Birch");
         const auto caption = *r.canvas.placeOf("Drag on the profile to start anywhere");
         // The click lands halfway along the chart, which begins at 64; half of 10,000 is the 5000
         // in the action.
         const float chartWidth = r.ui.impl->width - 64 - 420 - 104;
         r.click(64 + chartWidth / 2, caption.y - 30);
         r.key(keyEnter);
         r.draw();
       },
       "29:1, 30:1 5000", Page::Road},
      {"rename",
       [](auto& r) {
         r.click("Cedar");
         r.click("Rename");
         r.type("s ");
         r.click("Save");
       },
       "29:2, 31:2 Cedars ", Page::Road},
      {"rename to nothing",
       [](auto& r) {
         r.click("Cedar");
         r.click("Rename");
         // Five for the letters of Cedar. The two blanks then count as no name, so Save asks for
         // nothing.
         for (int i = 0; i < 5; ++i) r.key(platform::keyBackspace);
         r.type("  ");
         r.click("Save");
       },
       "29:2", Page::Road},
      {"delete",
       [](auto& r) {
         r.click("Alder");
         r.click("Delete");
         r.click("Delete");
       },
       "29:0, 32:0", Page::YourRoads},
      {"think again",
       [](auto& r) {
         r.click("Alder");
         r.click("Delete");
         // Enter does not confirm here: no 32 is asked for, and the road's page stays.
         r.key(keyEnter);
         r.draw();
       },
       "29:0", Page::Road},
      {"back to the row",
       [](auto& r) {
         r.click("Cedar");
         // Esc leads back to the list with Cedar still chosen, so Enter opens it a second time.
         r.key(keyEscape);
         r.key(keyEnter);
         r.draw();
       },
       "29:2, 29:2", Page::Road},
      {"choose a file", [](auto& r) { r.click("Choose a GPX file"); }, "28:", Page::YourRoads},
  };
  support::forEachRow(rows, [](const auto& row) {
    Roads roads(3);
    row.act(roads.driver);
    EXPECT_EQ(roads.asked(), row.asked);
    EXPECT_EQ(roads.driver.ui.page, row.page);
  });
}

TEST(road_screens, thePageKeepsItsRoadWhenTheListChanges) {
  Roads roads(2);
  roads.driver.click("Birch");
  // Birch moves from index 1 to 0, yet the ride is still for id 1: the page holds on to the id,
  // not to the place in the list.
  std::swap(roads.all[0], roads.all[1]);
  roads.driver.click("Ride");
  EXPECT_EQ(roads.asked(), "29:1, 30:1");
  roads.all.erase(roads.all.begin());
  roads.driver.draw();
  EXPECT_EQ(roads.driver.ui.page, Page::YourRoads);
}

TEST(road_screens, deletingTheLastRoadLeadsHome) {
  Roads roads(1);
  roads.driver.click("Alder");
  roads.driver.ui.openSheet(Sheet::DeleteRoad);
  roads.driver.draw();
  roads.driver.key(keyTab);
  roads.driver.key(keyEnter);
  roads.driver.draw();
  // Alder is still in the list at this point, so the page has to work out beforehand that no road
  // will be left.
  EXPECT_EQ(roads.driver.ui.page, Page::Home);
  roads.all.clear();
  roads.driver.ui.showPage(Page::YourRoads);
  roads.driver.draw();
  EXPECT_NE(roads.driver.canvas.texts().find("No roads yet."), std::string::npos);
}

}  // namespace
