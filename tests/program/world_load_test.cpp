#include "app/world_load.h"

#include <stdexcept>
#include <thread>

#include "platform/clock.h"
#include "support.h"

namespace {

using pvw::WorldLoad;
using pvw::WorldLoadState;

TEST(world_load, endsInAStateWithItsReason) {
  const struct {
    const char* name;
    WorldLoad::Prepare prepare;
    WorldLoadState state;
    const char* error;
  } rows[] = {
      {"loaded", [](const auto&) { return true; }, WorldLoadState::loaded, ""},
      {"failed", [](const auto&) { return false; }, WorldLoadState::failed, ""},
      {"thrown", [](const auto&) -> bool { throw std::runtime_error("no road"); }, WorldLoadState::failed,
       "loading the world: no road"},
      {"something else thrown", [](const auto&) -> bool { throw 1; }, WorldLoadState::failed,
       "loading the world failed"},
  };
  support::forEachRow(rows, [](const auto& row) {
    pvw::Errors errors;
    WorldLoad load;
    ASSERT_TRUE(load.start(errors, row.prepare));
    load.join();
    EXPECT_EQ(load.state(), row.state);
    EXPECT_EQ(errors.last(), row.error);
  });
}

TEST(world_load, secondStartChangesNothingAndAStopEndsIt) {
  pvw::Errors errors;
  WorldLoad load;
  ASSERT_TRUE(load.start(errors, [](const std::stop_token& stop) {
    while (!stop.stop_requested()) std::this_thread::yield();
    return false;
  }));
  EXPECT_FALSE(load.start(errors, [](const auto&) { return true; }));
  EXPECT_EQ(load.state(), WorldLoadState::loading);
  EXPECT_FALSE(load.joinUntil(platform::nowSeconds() + 0.01));
  load.askToStop();
  EXPECT_TRUE(load.joinUntil(platform::nowSeconds() + 10));
  EXPECT_EQ(load.state(), WorldLoadState::failed);
  EXPECT_TRUE(load.start(errors, [](const auto&) { return true; }));  // the next world
}

}  // namespace
