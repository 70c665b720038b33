#include "worlds/world_load.h"

#include <future>
#include <stdexcept>

#include "platform/clock.h"
#include "pv/stage/scene.h"
#include "support.h"
#include "wait.h"

namespace {

using pvw::WorldLoad;
using pvw::WorldLoadState;
using Stage = std::shared_ptr<pv::SceneData>;

Stage built() {
  return std::make_shared<pv::SceneData>();
}

TEST(world_load, endsInAStateWithItsReason) {
  const struct {
    const char* name;
    WorldLoad::Prepare prepare;
    WorldLoadState state;
    const char* error;
  } rows[] = {
      {"loaded", built, WorldLoadState::loaded, ""},
      {"failed", []() { return Stage(); }, WorldLoadState::failed, ""},
      {"thrown", []() -> Stage { throw std::runtime_error("no road"); }, WorldLoadState::failed,
       "loading the world: no road"},
      {"something else thrown", []() -> Stage { throw 1; }, WorldLoadState::failed,
       "loading the world failed"},
  };
  support::forEachRow(rows, [](const auto& row) {
    pvw::Errors errors;
    WorldLoad load;
    ASSERT_TRUE(load.start(errors, row.prepare));
    EXPECT_EQ(load.join() != nullptr, row.state == WorldLoadState::loaded);
    EXPECT_EQ(load.state(), row.state);
    EXPECT_EQ(errors.last(), row.error);
  });
}

TEST(world_load, secondStartChangesNothing) {
  pvw::Errors errors;
  WorldLoad load;
  std::promise<void> goOn;
  ASSERT_TRUE(load.start(errors, [wait = goOn.get_future().share()] {
    wait.wait();
    return Stage();
  }));
  EXPECT_FALSE(load.start(errors, built));
  EXPECT_EQ(load.state(), WorldLoadState::loading);
  EXPECT_FALSE(load.joinUntil(platform::nowSeconds() + 0.01));
  goOn.set_value();
  EXPECT_TRUE(load.joinUntil(platform::nowSeconds() + support::patience));
  EXPECT_EQ(load.state(), WorldLoadState::failed);
  EXPECT_TRUE(load.start(errors, built));  // the next world
}

}  // namespace
