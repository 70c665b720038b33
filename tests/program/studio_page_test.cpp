#include "program_driver.h"
#include "standin/standin.h"
#include "studio/editor_view.h"

// The page where a rider's lands and worlds are found.
namespace {

TEST(studio_page, theSampleThatArrivesPushesNoButtonFromUnderThePointer) {
  using Sample = pvw::EditorView::Sample;
  const support::TemporaryHome home;
  support::StandIn server(home.file("web"));
  server.queue(R"([{"for": "GET /worlds/six-gap-choestoe/manifest.json", "delay": 1000, "times": 100}])");
  support::ProgramDriver program({"--base", server.url(), "--vsync", "0"});
  const auto sample = [&] {
    pvw::EditorView view;
    program.app->worldsToEdit.fillView(view);
    return view.sampleState;
  };
  program.click("Studio");
  ASSERT_TRUE(program.sees("From blank land"));
  ASSERT_EQ(sample(), Sample::downloading);
  const platform::Rect place = *program.canvas->placeOf("From blank land");
  ASSERT_TRUE(program.until([&] { return sample() == Sample::ready; }));
  program.turn();
  program.click(place.x + place.w / 2, place.y + place.h / 2);
  EXPECT_TRUE(program.shows("Create")) << program.canvas->texts();
}

// It opened all the same, and closed whatever the rider had turned to.
TEST(studio_page, aLandThatNobodyWaitsForDoesNotOpen) {
  const support::TemporaryHome home;
  support::ProgramDriver program;
  const auto made = [&](std::size_t lands) {
    return program.until([&] { return program.app->studio.state.tiles.size() == lands; });
  };
  program.click("Studio");
  program.click("From blank land");
  program.click("Create");
  program.click("Cancel");
  ASSERT_TRUE(made(1));
  program.click("Duplicate My tile");
  program.click("+  New world");
  ASSERT_TRUE(made(2));
  program.turn();
  EXPECT_TRUE(program.shows("From a GPX")) << program.canvas->texts();
}

}  // namespace
