// Worlds that the service built for riders, in front of the whole program.
#include "platform/folders.h"
#include "program_driver.h"
#include "standin/standin.h"

namespace {

constexpr const char* answers = R"([
  {"for": "GET /social/v1/studio/worlds", "times": 9, "status": 200, "body": "{
    \"made\": [{\"id\": \"gen-chapel\", \"title\": \"Chapel loop\", \"road\": \"gpx-1\"}, {\"id\": \"../out\", \"title\": \"Outside\"}],
    \"roads\": [{\"id\": \"gen-long\", \"title\": \"Coast to coast\", \"distanceM\": 90000, \"stages\": [\"gen-long-1\", \"gen-long-2\"]}]}"},
  {"for": "GET /social/v1/tours/roads", "times": 9, "status": 200, "body": "{
    \"roads\": [{\"world\": \"gen-bo\", \"title\": \"Quarry hill\", \"creator\": {\"name\": \"Bo\"}}]}"}])";

TEST(built_worlds, areOnTheStartPageOfWhoIsSignedIn) {
  const support::TemporaryHome home;
  support::StandIn server("");
  pvw::AccountError error;
  ASSERT_TRUE(pvw::makeHttpAccount({.base = server.url(), .folder = platform::dataFolder()})
                  ->signUp("ada@example.org", "long enough", "Ada", error))
      << error.message;
  std::string oneLine = answers;
  std::erase(oneLine, '\n');
  server.queue(oneLine);
  support::ProgramDriver program(
      {"--base", server.url(), "--social", server.url(), "--studio", server.url()});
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

}  // namespace
