#include "history/history.h"
#include "home/developer_settings.h"
#include "rider/rider.h"
#include "roads/known_roads.h"
#include "roads/your_roads.h"
#include "ui/ui_numbers.h"
#include "ui_driver.h"
#include "workouts/pace_plan_state.h"
#include "worlds/storage_view.h"
#include "worlds/worlds.h"

namespace {

using pvw::Action;
using pvw::Sheet;

struct Screen : support::UiDriver {
  explicit Screen(Sheet sheet) {
    history.ready = true;
    frame.history = &history;
    whose = &rider;
    frame.storage = &storage;
    frame.knownRoads = &knownRoads;
    frame.developer = &developer;
    draw();
    ui.openSheet(sheet);
    draw();
  }
  pvw::UiAction clicked(std::string_view text) {
    ui.takeActions();
    click(text);
    const std::vector<pvw::UiAction> posted = ui.takeActions();
    return posted.empty() ? pvw::UiAction{} : posted.front();
  }
  pvw::Rider rider;
  pvw::History history{rider};
  pvw::StorageView storage;
  pvw::Worlds worlds;
  pvw::YourRoads roads;
  pvw::KnownRoads knownRoads{worlds, roads};
  pvw::DeveloperView developer;
};

TEST(settings_screens, aRowAsksForTheNextValue) {
  Screen screen(Sheet::Settings);
  EXPECT_EQ(screen.clicked("Metric (km, m, kg)").index, 1);
  EXPECT_EQ(screen.clicked("3 s average").index, 0);
  for (const int next : {75, 50, 25, 100}) {
    EXPECT_EQ(screen.clicked("Trainer difficulty").index, next);
    screen.rider.change([&](pvw::RiderSettings& settings) { settings.trainerDifficulty = next; });
  }
  for (const char* now : {"third", "far", "first"}) {
    screen.rider.change([&](pvw::RiderSettings& settings) { settings.camera = now; });
    screen.draw();
    EXPECT_EQ(screen.clicked("Camera when a ride starts").index, now[1] == 'h'   ? 1
                                                                 : now[1] == 'a' ? 2
                                                                                 : 0)
        << now;
  }
  EXPECT_FALSE(screen.canvas.placeOf("Send diagnostics")) << "nothing is sent by this run";
}

TEST(settings_screens, numbersAreSteppedAndTellWhereTheyComeFrom) {
  Screen screen(Sheet::Settings);
  pvw::PacePlanState pace(screen.rider);
  screen.ui.closeSheets();
  screen.frame.pace = &pace;
  screen.ui.openSheet(Sheet::YourNumbers);
  screen.draw();
  EXPECT_TRUE(screen.canvas.placeOf("FTP (not set yet: 200 W)"));
  EXPECT_TRUE(screen.canvas.placeOf("Standard values"));
  screen.ui.takeActions();
  screen.key(platform::keyEnter);  // the first button takes a step off the weight
  const pvw::UiAction step = screen.ui.takeActions().at(0);
  EXPECT_EQ(step.text, "rider-kg");
  EXPECT_EQ(step.value, -1);
  pvw::Clicks(pace.clicks()).act({.kind = pvw::Action::Pace, .text = "cda", .value = 0.005});
  screen.draw();
  EXPECT_TRUE(screen.canvas.placeOf("Set by hand"));
  EXPECT_TRUE(screen.canvas.placeOf("0.325"));
}

TEST(settings_screens, worldsAreRemovedAfterAQuestion) {
  Screen screen(Sheet::Storage);
  EXPECT_EQ(screen.ui.takeActions().front().text, "refresh");
  screen.storage.listed = true;
  for (int i = 0; i < 8; ++i)
    screen.storage.worlds.push_back(
        {.id = "w" + std::to_string(i), .name = "World " + std::to_string(i), .bytes = 1 << 30});
  screen.storage.worlds[0].inUse = true;
  screen.draw();
  EXPECT_TRUE(screen.canvas.placeOf("Page 1 of 2"));
  screen.click("Next");
  EXPECT_FALSE(screen.canvas.placeOf("World 6"));
  screen.click("Remove");
  EXPECT_TRUE(screen.canvas.placeOf("Remove World 7?"));
  const pvw::UiAction removal = screen.clicked("Remove");
  EXPECT_EQ(removal.text + " " + removal.text2, "remove w7");
  screen.storage.worlds.pop_back();
  screen.draw();
  EXPECT_TRUE(screen.canvas.placeOf("World 6")) << "the last page is gone";
}

TEST(settings_screens, aNoteOfBlanksIsNotSent) {
  Screen screen(Sheet::ReportProblem);
  screen.type("  ");
  EXPECT_EQ(screen.clicked("Send").kind, Action::None);
  screen.ui.impl->focusId = 0;
  screen.draw();
  screen.type("The road is gone");
  screen.click("Cancel");
  screen.ui.openSheet(Sheet::ReportProblem);
  screen.draw();
  const pvw::UiAction sent = screen.clicked("Send");
  EXPECT_EQ(sent.text, "  The road is gone") << "Cancel keeps it";
  EXPECT_EQ(screen.ui.topSheet(), Sheet::ReportProblem) << "until it was sent";
  screen.ui.done(sent.request, "Thanks.");
  screen.draw();
  EXPECT_EQ(screen.ui.topSheet(), Sheet::None);
}

TEST(settings_screens, developerRowsChangeTheirSetting) {
  Screen screen(Sheet::Developer);
  screen.developer.active = true;
  const struct {
    const char* name;
    const char* shown;
  } rows[] = {{"Simulated test riders", "8 riders, marked SIM"},
              {"Sensor data lines", "On"},
              {"Rider animation", "Stage 1"},
              {"Quality tier", "High (desktop plans)"},
              {"Photoscanned models", "Off (diagnosis)"}};
  support::forEachRow(rows, [&](const auto& row) {
    const pvw::UiAction action = screen.clicked(row.name);
    EXPECT_TRUE(pvw::changeDeveloperSetting(screen.developer, action.text, action.value));
    screen.draw();
    EXPECT_TRUE(screen.canvas.placeOf(row.shown));
  });
  EXPECT_FALSE(pvw::changeDeveloperSetting(screen.developer, "first-ride", 1));
}

}  // namespace
