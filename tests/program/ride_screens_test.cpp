#include <limits>

#include "program/captures/sample_ride.h"
#include "ride/screens/pause_menu.h"
#include "ui/ui_numbers.h"
#include "ui_driver.h"

// The ride screen and the sheets around a ride, without a GPU: what is drawn where, and what a rider gets.
namespace {

using namespace pvw;

struct Rider : support::UiDriver {
  explicit Rider(int width = 1560, int height = 1080, int sensorsNear = 4)
      : UiDriver(allScreens(), width, height), sample(sensorsNear) {
    sample.show(frame);
    ui.page = Page::Ride;
    draw();
  }
  void open(Sheet sheet) {
    ui.sheets.clear();
    ui.stackSheet(sheet);
    draw();
    draw();
  }
  bool shows(std::string_view text) const { return canvas.shows(text); }

  SampleRide sample;
};

TEST(ride_screens, blocksFollowTheSourceOfPowerAndTheRidersChoice) {
  const struct {
    const char* name;
    pv::PowerFrom source;
    std::uint32_t blocks;
    std::string pill;
    std::vector<std::string> shown, hidden;
  } rows[] = {
      {"a trainer and every block",
       pv::PowerFrom::trainer,
       1919,
       "TRAINER",
       {"POWER", "SPEED", "DISTANCE", "GRADE", "86 rpm   ·   148 bpm   ·   241 kcal",
        "218 m climbed   ·   17:43", "N", "1.3 km to the summit  ·  96 m to climb  ·  12:34"},
       {"SIMULATED POWER", "The power source was lost", "SIM · NOT SAVED"}},
      {"only watts",
       pv::PowerFrom::powerMeter,
       0,
       "POWER METER",
       {"POWER", "237", "Pause"},
       {"SPEED", "DISTANCE", "GRADE", "N", "Montée des Mélèzes"}},
      {"the rider's own watts",
       pv::PowerFrom::simulated,
       1919,
       "SIM · NOT SAVED",
       {"SIMULATED POWER", "237 W", "Up / Down ± 10 W"},
       {"Use simulated power"}},
      {"a lost sensor",
       pv::PowerFrom::lost,
       1919,
       "SENSOR LOST",
       {"The power source was lost", "Use simulated power"},
       {"SIMULATED POWER"}},
      {"a trainer that sleeps",
       pv::PowerFrom::awaited,
       1919,
       "WAITING FOR TRAINER",
       {"Waiting for KICKR 4295", "Use simulated power"},
       {"SIMULATED POWER"}},
  };
  support::forEachRow(rows, [](const auto& row) {
    Rider rider(1920, 1080);
    rider.sample.awaitPower();
    rider.sample.hud.power.watts = 237;
    rider.sample.hud.power.from = row.source;
    rider.sample.blocks.hud = row.blocks;
    rider.sample.hud.light.clear();
    rider.draw();
    EXPECT_TRUE(rider.shows(row.pill)) << rider.canvas.texts();
    for (const std::string& text : row.shown)
      EXPECT_TRUE(rider.shows(text)) << text << "\nin\n" << rider.canvas.texts();
    for (const std::string& text : row.hidden) EXPECT_FALSE(rider.shows(text)) << text;
  });
}

TEST(ride_screens, hiddenFiguresSayForAMomentHowTheyComeBack) {
  Rider rider;
  rider.key('H');
  EXPECT_TRUE(rider.shows("H shows the HUD"));
  EXPECT_FALSE(rider.shows("POWER"));
  rider.draw(3);
  EXPECT_FALSE(rider.shows("H shows the HUD"));
}

TEST(ride_screens, sliderPostsEachValueOnceAndComesBackToTheRide) {
  Rider rider;
  rider.sample.hud.power.from = pv::PowerFrom::simulated;
  rider.sample.hud.power.simulated = 200;
  rider.draw();
  // The track of the panel in the upper left.
  const float left = 58, length = 390 - 122, y = 108;
  std::vector<double> posted;
  const auto take = [&] {
    for (const UiAction& action : rider.ui.takeActions())
      if (action.kind == Action::SetPower) posted.push_back(action.value);
  };
  rider.ui.pointerMove(left + length / 2, y);
  rider.ui.pointerButton(true, left + length / 2, y);
  rider.draw();
  rider.draw();
  take();
  EXPECT_EQ(posted, std::vector<double>{300});
  for (const float x : {left + length / 2 + 1, left + length * 0.75f, left + 5 * length})
    rider.pointAt(x, y + 300);
  take();
  EXPECT_EQ(posted, (std::vector<double>{300, 450, 600}));
  EXPECT_TRUE(rider.shows("600 W"));
  rider.ui.pointerButton(false, left, y);
  rider.draw();
  take();
  EXPECT_EQ(posted.size(), 3u);
  EXPECT_TRUE(rider.shows("200 W"));

  rider.ui.pointerButton(true, left + length / 4, y);  // a click within one slow frame
  rider.ui.pointerButton(false, left + length / 4, y);
  rider.draw();
  rider.ui.pointerButton(true, 900, 500);  // and the next one is somewhere else
  rider.draw();
  take();
  EXPECT_EQ(posted.back(), 150);
  EXPECT_TRUE(rider.shows("200 W"));
}

TEST(ride_screens, aRideEndsAsItDeserves) {
  const struct {
    const char* name;
    double metres;
    std::string reason;
    bool canSave, savingEnabled;
    Sheet sheet;
    std::vector<std::string> texts;
  } rows[] = {
      {"savable", 250, "", true, true, Sheet::RideComplete, {"Save ride", "Keep riding", "Discard ride"}},
      {"150 m",
       150,
       "",
       false,
       true,
       Sheet::EndRide,
       {"End this ride?", "A ride shorter than 200 m is not saved.", "End ride", "Keep riding"}},
      {"150 m on simulated power",
       150,
       "Not saved: this ride used simulated power",
       false,
       true,
       Sheet::RideComplete,
       {"Not saved: this ride used simulated power", "End ride", "Keep riding"}},
      {"nothing is saved in this run",
       5000,
       "",
       false,
       false,
       Sheet::EndRide,
       {"You go back to the roads. Rides are not saved in this build yet."}},
  };
  support::forEachRow(rows, [](const auto& row) {
    Rider rider;
    rider.sample.summary.distance = row.metres;
    rider.sample.summary.notLoggedReason = row.reason;
    rider.sample.summary.canSave = row.canSave;
    rider.sample.summary.savingEnabled = row.savingEnabled;
    rider.key(platform::keyEscape);
    rider.draw();
    rider.click("Finish ride");
    EXPECT_EQ(rider.ui.topSheet(), row.sheet);
    EXPECT_EQ(rider.actions(), "4 6");
    for (const std::string& text : row.texts)
      EXPECT_TRUE(rider.shows(text)) << text << "\nin\n" << rider.canvas.texts();
    EXPECT_EQ(rider.shows("Save ride"), row.canSave);
  });
}

// The end of the road opens the sheet itself, also for a road of 150 m.
TEST(ride_screens, tooShortARideSaysSoAtTheEndOfTheRoad) {
  Rider rider;
  rider.sample.summary.canSave = false;
  rider.sample.summary.footerNote.clear();
  rider.frame.imperial = true;
  rider.open(Sheet::RideComplete);
  EXPECT_TRUE(rider.shows("A ride shorter than 220 yards is not saved.")) << rider.canvas.texts();
  rider.click("End ride");
  EXPECT_EQ(rider.actions(), "9");
}

// The result stood above the figures of the way out, beside "Discard ride".
TEST(ride_screens, behindARaceItIsTheRaceThatIsShown) {
  Rider rider;
  rider.sample.finishRace();
  rider.open(Sheet::RideComplete);
  for (const char* text : {"You finished 3rd of 16 in 41:22", "24.10 km", "Saved to your rides.",
                           "Since the finish  ·  0.64 km  ·  1:35", "Save the way since the finish too"})
    EXPECT_TRUE(rider.shows(text)) << text << "\nin\n" << rider.canvas.texts();
  EXPECT_FALSE(rider.shows("Discard ride"));
  rider.key(platform::keyEnter);
  EXPECT_EQ(rider.actions(), "9") << "it ends";
  rider.sample.summary.rollOut = false;  // who rides on for long has another ride to lose
  rider.draw();
  EXPECT_TRUE(rider.shows("Discard ride"));
}

TEST(ride_screens, aRideIsThrownAwayOnPurposeOnly) {
  Rider rider;
  rider.open(Sheet::RideComplete);
  rider.click("Discard ride");
  rider.key(platform::keyEnter);  // "Cancel" has the focus
  EXPECT_EQ(rider.ui.topSheet(), Sheet::RideComplete);
  EXPECT_EQ(rider.actions(), "");
  rider.draw();
  rider.click("Discard ride");
  rider.click("Discard");
  EXPECT_EQ(rider.actions(), "8");
}

TEST(ride_screens, everyRowOfThePauseMenuWorksByKeys) {
  for (const bool everything : {false, true}) {
    SCOPED_TRACE(everything);
    Rider rider;
    rider.sample.hud.room.offered = everything;
    if (!everything) rider.frame.sensors = nullptr, rider.frame.sky = nullptr, rider.frame.live = nullptr;
    const std::vector<PauseRow> rows = pauseRows(rider.ui, rider.frame);
    std::string actions;
    for (std::size_t i = 0; i < rows.size(); ++i) {
      rider.open(Sheet::Pause);
      for (std::size_t tab = 0; tab < i; ++tab) rider.key(platform::keyTab);
      rider.key(platform::keyEnter);
      actions += rows[i].label + ":" + rider.actions() + " ";
    }
    EXPECT_EQ(actions, everything ? "Resume ride:5 Finish ride:6 Trainer and sensors:21 Camera:15 Units:19 "
                                    "Time of day:100 Ride with others:76 Fullscreen:18 Go live:99 "
                                    "Keyboard shortcuts: Report a problem: Quit Pelvantir:20 "
                                  : "Resume ride:5 Finish ride:6 Camera:15 Units:19 Fullscreen:18 "
                                    "Keyboard shortcuts: Report a problem: Quit Pelvantir:20 ");
  }
}

// Only the ride's end stopped it.
TEST(ride_screens, whoRemovesHisStreamKeyWhileLiveCanStopTheStream) {
  Rider rider;
  const LiveView live{.hasKey = false, .state = LiveView::State::Live};
  rider.frame.live = &live;
  rider.open(Sheet::Pause);
  EXPECT_TRUE(rider.shows("Stop the stream")) << rider.canvas.texts();
}

TEST(ride_screens, sensorRowsActOnTheSensorThatWasDrawn) {
  Rider rider;
  const struct {
    const char* name;  // the text that is clicked
    std::string action;
  } rows[] = {{"KICKR 7649  ·  trainer power", "84:C0DE00000002 "},
              {"Assioma DUO  ·  power cadence", "23:C0DE00000004 "},
              {"Forget", "24:C0DE00000003 "},  // the last one
              {"3 s average", "82: "},
              {"Search again", "22: "}};
  support::forEachRow(rows, [&](const auto& row) {
    rider.open(Sheet::Sensors);
    rider.click(row.name);
    std::string posted;
    for (const UiAction& action : rider.ui.takeActions())
      posted += std::to_string(static_cast<int>(action.kind)) + ":" + action.id + " ";
    EXPECT_EQ(posted, row.action);
  });
}

// A button is drawn after its panel: with the focus on each in turn, its place is known.
TEST(ride_screens, everyButtonLiesInsideItsPanel) {
  const std::pair<int, int> sizes[] = {{640, 400}, {1024, 768}, {2560, 1080}};
  const Sheet sheets[] = {Sheet::Pause,   Sheet::Shortcuts,   Sheet::RideComplete, Sheet::EndRide,
                          Sheet::Sensors, Sheet::DiscardRide, Sheet::PowerLost,    Sheet::FirstRide};
  for (const auto& [width, height] : sizes) {
    for (const Sheet sheet : sheets) {
      SCOPED_TRACE(std::to_string(width) + " pixels, sheet " + std::to_string(static_cast<int>(sheet)));
      Rider rider(width, height, 12);
      rider.sample.hud.room.offered = true;
      rider.open(sheet);
      // The scrim covers the window; the next shape is the panel.
      const auto& calls = rider.canvas.calls();
      const auto scrim = std::find_if(calls.begin(), calls.end(), [&](const auto& call) {
        return call.kind == platform::RecordingCanvas::Kind::fill &&
               call.rect.w == static_cast<float>(width) && call.rect.h == static_cast<float>(height);
      });
      ASSERT_NE(scrim, calls.end());
      const UiRect panel = (scrim + 1)->rect;
      float lastTop = 0;
      for (int i = 0; i < rider.ui.impl->lastIdCount; ++i) {
        rider.ui.impl->focusId = i;
        rider.ui.impl->keyboardNav = true;
        for (int frame = 0; frame < 20; ++frame) rider.draw();  // a list follows the focus
        const UiRect button = *rider.ui.impl->focusedArea;
        EXPECT_GE(button.x, panel.x);
        EXPECT_GE(button.y + 0.5f, std::max(panel.y, lastTop));
        EXPECT_LE(button.x + button.w, panel.x + panel.w);
        EXPECT_LE(button.y + button.h, panel.y + panel.h) << i;
        lastTop = button.y;
      }
    }
  }
}

TEST(ride_screens, oddValuesAreDrawnAsNothingWorse) {
  const double nan = std::numeric_limits<double>::quiet_NaN();
  Rider rider;
  RideHud& hud = rider.sample.hud;
  hud.power.watts = nan;
  hud.speedKmh = 1e300;
  hud.rideDistance = -std::numeric_limits<double>::infinity();
  hud.road.grade = hud.rideTime = hud.road.toGo = hud.road.distance = hud.road.progress = nan;
  hud.road.length = 0;
  hud.road.profile = nullptr;
  hud.road.mapPoints = nullptr;
  hud.road.climbName.clear();
  for (int i = 0; i < 200; ++i) hud.road.climbName += "山";
  rider.draw();
  for (const char* text : {"0", "0.0", "0.00", "Map"}) EXPECT_TRUE(rider.shows(text)) << text;
  EXPECT_TRUE(rider.ui.error.empty());
}

TEST(ride_screens, textsThatDependOnTheirLength) {
  Rider rider(1920, 1080);
  rider.sample.happen();
  RideHud& hud = rider.sample.hud;
  const struct {
    const char* name;
    std::string stage, button;
    double startIn;
    std::string countdown;
  } rows[] = {{"34 bytes", std::string(28, 'a'), "On to " + std::string(28, 'a'), 59.2, "60"},
              {"35 bytes", std::string(29, 'a'), "On to the next stage", 60, "1:00"},
              {"at the start", "X", "On to X", 0, "GO"},
              {"an hour before", "X", "On to X", 3600, "1:00:00"}};
  support::forEachRow(rows, [&](const auto& row) {
    hud.stageEnd.nextStage = row.stage;
    hud.race.startIn = row.startIn;
    rider.draw();
    EXPECT_TRUE(rider.shows(row.button)) << rider.canvas.texts();
    EXPECT_TRUE(rider.shows(row.countdown)) << rider.canvas.texts();
  });
}

}  // namespace
