// The whole program beside servers that fail: what the rider reads, and how often they are asked.
#include <algorithm>

#include "platform/clock_by_hand.h"
#include "program_driver.h"
#include "pv/rides/store.h"
#include "shared/ride_files.h"
#include "standin/standin.h"

namespace {

// Ada at her PC, on the start page. Time passes only in after, at twenty pictures a second.
struct Day {
  Day() {
    pvw::AccountError error;
    EXPECT_TRUE(phone->signUp("ada@example.org", "long enough", "Ada", error)) << error.message;
  }
  void start() {
    program.reset();
    program.emplace(std::vector<std::string>{"--base", server.url(), "--social", server.url()});
    app = program->app.get();
    if (app->rider.signedIn()) return;
    app->rider.signIn("ada@example.org", "long enough", [](const pvw::Outcome&) {});
    EXPECT_TRUE(program->until([&] { return app->rider.signedIn(); }));
  }
  void after(double seconds) {
    constexpr double picture = 0.05;
    for (double passed = 0; passed < seconds; passed += picture) {
      clock.pass(picture);
      program->turn();
    }
  }
  std::ptrdiff_t requestsFor(const std::string& beginning) {
    return std::ranges::count_if(server.takeRequests(),
                                 [&](const std::string& line) { return line.starts_with(beginning); });
  }
  // Without training figures, as the web player leaves them.
  void rideElsewhere(const std::string& id) {
    const pv::Json ride =
        pv::Json::object().set("id", id).set("name", id).set("started_at", 1.7e12).set("duration_s", 3600);
    std::string problem;
    ASSERT_TRUE(phonesRides.save(ride, tools::fitRide({1.7e9, 600}), problem)) << problem;
    pvw::AccountError error;
    ASSERT_TRUE(phone->uploadRide(phonesRides, ride, error)) << error.message;
  }

  support::TemporaryHome home;
  support::StandIn server{home.path()};
  platform::ClockByHand clock{1'800'000'000'000};
  std::unique_ptr<pvw::AccountClient> phone = pvw::makeHttpAccount({server.url(), home.file("phone")});
  pv::RideStore phonesRides{home.file("phone/rides")};
  std::optional<support::ProgramDriver> program;
  pvw::App* app = nullptr;
};

// 235 requests a second, one for each picture.
TEST(account_day, aServerInTroubleIsAskedNowAndThen) {
  Day day;
  day.rideElsewhere("elsewhere");
  day.server.queue(R"([{"for": "GET /api/activities/elsewhere", "status": 500, "times": 100000}])");
  day.start();
  day.after(60);
  const std::ptrdiff_t asked = day.requestsFor("GET /api/activities/elsewhere");
  EXPECT_GE(asked, 1);
  EXPECT_LE(asked, 5);
}

}  // namespace
