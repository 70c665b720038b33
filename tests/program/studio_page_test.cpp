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

}  // namespace
