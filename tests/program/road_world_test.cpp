/*
 * Builds the world of a kept road from one good input and two broken ones and checks that a stage
 * comes exactly when no error is expected. The messages travel through the loading page into
 * errors, where each row reads the last one.
 */
#include "roads/road_world.h"

#include "pv/base/file.h"
#include "pv/route/road_library.h"
#include "pv/stage/scene.h"
#include "pv/world/files.h"
#include "roads/your_roads.h"
#include "support.h"
#include "toolbox/errors.h"
#include "worlds/world_load.h"
#include "worlds/world_loader.h"

namespace {

TEST(road_world, isMadeFromTheKeptFileOrSaysWhyNot) {
  const support::TemporaryHome home;
  const auto kept = pv::importRouteFile(pvw::routesFolder(), support::fixture("hill.gpx"), 0);
  ASSERT_TRUE(kept.ok) << kept.error;
  const std::string look = support::sourceFolder() + "/assets/looks/gpx-ribbon.json";
  // The id has the right form, but nothing was imported under it; the other look is valid JSON
  // with a number for its ribbon.
  const std::string other = home.file("other.json"), missing = "gpx-0000000000000000";
  ASSERT_TRUE(pv::writeFile(other, R"({"ribbon":7})"));
  const struct {
    const char* name;
    pvw::RoadWorldInput input;
    std::string error;
  } rows[] = {
      {"a road", {kept.id, look, nullptr}, ""},
      {"one that was deleted",
       {missing, look, nullptr},
       "the route " + missing + " could not be read from " + pvw::routesFolder()},
      {"no look", {kept.id, other, nullptr}, "no ribbon look: " + other},
  };
  support::forEachRow(rows, [&](const auto& row) {
    // New for each row, so that last() cannot show the error of the row before.
    pvw::Errors errors;
    pvw::WorldLoad load;
    pvw::LoadingPage page(load, errors);
    pv::FolderFiles files("");
    const auto stage = pvw::buildRoadWorld(row.input, files, page).stage;
    EXPECT_EQ(errors.last(), row.error);
    ASSERT_EQ(stage != nullptr, row.error.empty());
    if (stage) {
      EXPECT_EQ(stage->worldId, kept.id);
    }
  });
}

}  // namespace
