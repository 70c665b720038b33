#include "ride/sky_controls.h"

#include <gtest/gtest.h>

#include "picture/sky_image.h"
#include "rider/rider.h"
#include "toolbox/client_log.h"
#include "toolbox/options.h"

namespace {

using namespace pvw;
using pv::sky::Clock;
using pv::sky::HeadlightMode;

TEST(sky_controls, theCommandLineWinsOverSavedChoices) {
  RiderSettings saved;
  saved.skyLight = "golden";
  saved.headlight = 2;
  Options options;
  EXPECT_EQ(skySettings(options, &saved, 60).light, "golden");
  options.skyTimeHour = 21.5;
  EXPECT_EQ(skySettings(options, &saved, 60).light, "actual")
      << "the preset's own hour would hide the asked one";
  EXPECT_EQ(skySettings(options, &saved, 60).headlightTier, 2);
  options.headlight = "low";
  EXPECT_EQ(skySettings(options, &saved, 60).headlightTier, 0);
  EXPECT_EQ(skySettings(options, &saved, 60).headlightMode, HeadlightMode::on);
  saved.skyLight = "world";
  EXPECT_EQ(skySettings(options, &saved, 60).light, "world");
  options.skyTimeHour.reset();
  options.skyTimeInstant = 1e12;
  EXPECT_EQ(skySettings(options, nullptr, 0).clock, Clock::road);
  EXPECT_EQ(clockLabel(skySettings(options, nullptr, 0)), "Clock · the road's time");
}

TEST(sky_controls, aPressShowsTheNextLight) {
  struct Case {
    const char* light;
    LightChoice choice;
    const char* next;
  };
  using enum LightChoice;
  for (const Case& c : {Case{"actual", ofTheRide, "morning"}, Case{"night", ofTheRide, "actual"},
                        Case{"night", withWorldsOwn, "world"}, Case{"world", withWorldsOwn, "actual"},
                        Case{"eclipse", withWorldsOwn, "morning"}}) {
    EXPECT_EQ(nextLight(c.light, c.choice), c.next);
  }
}

// The window's sky is there before the rider is known: until his first ride a road's page told the usual light.
TEST(sky_controls, aRoadsPageTellsTheSavedLightAfterAStart) {
  const Options options;
  Rider rider;
  ClientLog log;
  SkyControls sky(options, rider, log);
  sky.apply();
  sky.riderChooses = true;
  rider.change([](RiderSettings& saved) { saved.skyLight = "dusk"; });
  EXPECT_EQ(sky.view()->savedLight, "Light · Dusk");
}

TEST(sky_controls, theHeadlightGoesThroughItsLevelsAndOff) {
  pv::sky::Settings settings;  // medium, automatic
  struct Step {
    bool lit;
    int tier;
    HeadlightMode mode;
  };
  using enum HeadlightMode;
  for (const Step& step : {Step{false, 1, on}, Step{true, 2, on}, Step{true, 0, off}, Step{false, 0, on}}) {
    pressHeadlight(settings, step.lit);
    EXPECT_EQ(settings.headlightTier, step.tier);
    EXPECT_EQ(settings.headlightMode, step.mode);
  }
}

TEST(sky_controls, aPhotographedSkyIsTurnedToTheWorldsSun) {
  pv::FrameUniforms f;
  f.sunDir = {0, 0.5f, 1, 0};
  applySkyImage(f, pv::Json(), 2);
  EXPECT_EQ(f.sky, (pv::float4{2, 1, 1, 0}));
  f.sunDir = {1, 0.5f, 0, 0};
  applySkyImage(
      f, pv::Json::parse(R"({"solar":{"sky":{"exposure":2}},"experience":{"hdri":{"intensity":3}}})"), 2);
  EXPECT_NEAR(f.sky.x, 2 - 1.5707963f, 1e-6f);
  EXPECT_EQ(f.sky.y, 6);
}

}  // namespace
