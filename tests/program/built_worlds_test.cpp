// Worlds that the service built for riders, in front of the whole program.
#include <optional>

#include "platform/folders.h"
#include "program_driver.h"
#include "pv/tiles/tile_files.h"
#include "standin/standin.h"

namespace {

constexpr const char* answers = R"([
  {"for": "GET /social/v1/studio/worlds", "times": 9, "status": 200, "body": "{
    \"made\": [{\"id\": \"gen-chapel\", \"title\": \"Chapel loop\", \"road\": \"gpx-1\"}, {\"id\": \"../out\", \"title\": \"Outside\"}],
    \"roads\": [{\"id\": \"gen-long\", \"title\": \"Coast to coast\", \"distanceM\": 90000, \"stages\": [\"gen-long-1\", \"gen-long-2\"]}]}"},
  {"for": "GET /social/v1/tours/roads", "times": 9, "status": 200, "body": "{
    \"roads\": [{\"world\": \"gen-bo\", \"title\": \"Quarry hill\", \"creator\": {\"name\": \"Bo\"}}]}"}])";

std::vector<std::string> serviceOf(const support::StandIn& server) {
  return {"--base", server.url(), "--social", server.url(), "--studio", server.url()};
}

// Ada, signed in, with a service that knows these worlds.
void signUp(support::StandIn& server) {
  pvw::AccountError error;
  ASSERT_TRUE(pvw::makeHttpAccount({.base = server.url(), .folder = platform::dataFolder()})
                  ->signUp("ada@example.org", "long enough", "Ada", error))
      << error.message;
  std::string oneLine = answers;
  std::erase(oneLine, '\n');
  server.queue(oneLine);
}

TEST(built_worlds, areOnTheStartPageOfWhoIsSignedIn) {
  const support::TemporaryHome home;
  support::StandIn server("");
  signUp(server);
  support::ProgramDriver program(serviceOf(server));
  constexpr float toTop = 100;
  for (const char* title : {"Coast to coast", "Quarry hill", "Chapel loop"}) {
    program.wheel(toTop);
    EXPECT_TRUE(program.finds(title)) << title << " is not in\n" << program.canvas->texts();
  }
  EXPECT_FALSE(program.shows("Outside"));
  EXPECT_FALSE(program.shows("Coast to coast · part 1 of 2"));  // it is ridden as one

  program.click("Chapel loop");
  EXPECT_TRUE(program.sees("Yours · Open in the world editor")) << program.canvas->texts();
}

// They were gone until the service answered again, also those that were on the PC.
TEST(built_worlds, stayOnTheStartPageWithoutANetwork) {
  const support::TemporaryHome home;
  std::optional<support::StandIn> server("");
  signUp(*server);
  const std::vector<std::string> service = serviceOf(*server);
  {
    support::ProgramDriver program(service);
    ASSERT_TRUE(program.finds("Coast to coast")) << program.canvas->texts();
  }
  server.reset();
  support::ProgramDriver program(service);
  EXPECT_TRUE(program.finds("Coast to coast")) << program.canvas->texts();
  program.leave();
  std::vector<std::string> alone = service;
  alone.push_back("--offline");
  support::ProgramDriver offline(alone);
  EXPECT_TRUE(offline.finds("Coast to coast")) << offline.canvas->texts();
}

// "We tell you when it is ready": he who did something else meanwhile heard of it when he came back.
TEST(built_worlds, areToldOfThoughTheWindowIsMinimised) {
  const support::TemporaryHome home;
  support::StandIn server("");
  signUp(server);
  pv::tile::TileDoc land = pv::tile::newTileDoc("hills", "Hills", "temperate", "flat", 1);
  land.extra = pv::Json::object().set("serverId", "t-1").set("building", "b-1");
  ASSERT_TRUE(pv::tile::saveTile(pv::joinPath(platform::dataFolder(), "tiles"), land, nullptr));
  server.queue(R"([{"for": "GET /social/v1/tiles/t-1/generation", "status": 200,
                    "body": "{\"generation\": {\"status\": \"ready\", \"world\": \"gen-hills\"}}"}])");
  support::ProgramDriver program(serviceOf(server));
  program.window->minimise(true);
  EXPECT_TRUE(program.until([&] { return program.window->asksForAttention > 0; }));
}

// A picture of the world was to be taken without a graphics card.
TEST(built_worlds, canBeRidden) {
  const support::TemporaryHome home;
  const support::Finished made =
      support::run(support::programFolder() + "/worldgen --short --world sample-pass --out " +
                   home.file("service/worlds/made"));
  ASSERT_EQ(made.code, 0) << made.output;
  support::StandIn server(home.file("service"));
  signUp(server);
  support::ProgramDriver program(serviceOf(server));
  ASSERT_TRUE(program.finds("Chapel loop")) << program.canvas->texts();
  program.click("Chapel loop");
  program.click("Ride");
  program.click("Ride on simulated power (not saved)");
  EXPECT_TRUE(program.until([&] { return program.app->run.phase == pvw::Phase::riding; }))
      << program.canvas->texts();
}

}  // namespace
