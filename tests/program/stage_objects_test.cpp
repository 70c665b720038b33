// What riders placed, on every stage of a ride. Without a picture.
#include "program/app.h"
#include "program/captures/sample_rider.h"
#include "program/events/begin_and_end.h"
#include "program/world_change.h"
#include "program_driver.h"
#include "pv/base/file.h"
#include "pv/route/road_library.h"
#include "shared/glb_writer.h"
#include "small_stage.h"
#include "standin/standin.h"

namespace {

void makeBarrel(const std::string& root) {
  tools::GlbPrimitive triangle;
  triangle.positions = {{0, 0, 0}, {1, 0, 0}, {0, 1, 0}};
  triangle.normals = {{0, 0, 1}, {0, 0, 1}, {0, 0, 1}};
  triangle.indices = {0, 1, 2};
  tools::GlbModel model;
  model.meshes = {{"barrel", {triangle}}};
  model.nodes = {{"barrel", -1, {}, 0, -1}};
  tools::writeGlb(root + "/barrel.glb", model);
  pv::makeParentDirs(root + "/assets/library.json");
  ASSERT_TRUE(pv::writeFile(root + "/assets/library.json", std::string_view(R"({"assets": [
    {"id": "barrel", "url": "/barrel.glb", "kind": "crate", "name": "Barrel"}]})")));
}

// Saves an edits document with the given number of barrels, all at one anchor. The ids differ in
// the last digit only, so counts up to ten keep them equally long.
void publish(const support::StandIn& server, const std::string& world, int barrels) {
  pv::Json objects = pv::Json::object();
  const pv::Json anchor =
      pv::Json::object().set("lat", 34.7).set("lon", -83.9).set("mode", "terrain").set("dy", 0);
  for (int i = 0; i < barrels; ++i)
    objects.set(
        "o-000000000000000" + std::to_string(i),
        pv::Json::object().set("asset", "barrel").set("anchor", anchor).set("yaw", 0).set("scale", 1));
  const pv::Json document =
      pv::Json::object().set("format", "pelvantir-edits/1").set("worldId", world).set("objects", objects);
  pvw::SocialClient client(server.url());
  // The token is the one the sample rider signs in with below.
  const pvw::SocialResult saved = client.requestJson(
      "PUT", "/worlds/" + world + "/edits", pv::Json::object().set("base", 0).set("doc", document), "as:Ada");
  ASSERT_TRUE(saved.ok()) << saved.message;
}

TEST(stage_objects, standOnTheFirstStageAndOnTheNext) {
  const support::TemporaryHome home;
  support::StandIn server(home.path());
  makeBarrel(home.path());
  publish(server, "here", 1);
  publish(server, "there", 2);

  // The reference point equals the barrels' anchor, and the road runs through the origin from x =
  // -400 to 400 in 200 steps of 4. Its length of 800 is also what road.begin gets for each of the
  // two worlds.
  const auto stage = support::smallStage();
  stage->refLat = 34.7;
  stage->refLon = -83.9;
  for (int i = 0; i <= 200; ++i) stage->roadLine.positions.push_back({static_cast<float>(i) * 4 - 400, 0, 0});
  // Comes after the last position, as it measures the points that are there.
  stage->roadLine.measure();

  const auto app = std::make_unique<pvw::App>();
  std::string error;
  ASSERT_TRUE(pvw::parseOptions({"--base", server.url(), "--social", server.url(), "--studio", server.url()},
                                app->options, error))
      << error;
  pvw::signInSample(app->rider, {.name = "Ada", .email = "ada", .token = "as:Ada"});
  // Set only for the call of followStages and taken back before the app is destroyed.
  app->run.servicesStarted = true;
  app->road.begin({.road = "course"}, {"here", "there"}, {800, 800});
  // This is a function, not a result: it is made before the app has a stage and runs on one in the
  // expectations.
  const pvw::PlaceObjects first = pvw::whatWasBuilt(*app, "here");
  app->stage = stage;
  pvw::followStages(*app);
  app->run.servicesStarted = false;  // nothing of them was started
  ASSERT_TRUE(app->stages.next && app->stages.next->place);
  // One barrel here and two there: the differing counts show that each stage got the objects of
  // its own world.
  EXPECT_EQ(first(*stage).drawnCount, 1);
  EXPECT_EQ(app->stages.next->place(*stage).drawnCount, 2);
}

// He met them on his own road.
TEST(stage_objects, stayInAWorldThatTheRiderWentBackFrom) {
  const support::TemporaryHome home;
  const std::string road = pv::importRouteFile(pvw::routesFolder(), support::fixture("hill.gpx"), 0).id;
  support::ProgramDriver program;
  // Stands for an object of an earlier ride. It is set before startRide, so the start itself has
  // to clear it.
  program.app->rideEdits.set({.models = {}, .cards = {}, .objectCount = 1, .drawnCount = 1});
  pvw::startRide(*program.app, {.road = road});
  EXPECT_TRUE(program.until([&] { return program.app->run.phase == pvw::Phase::riding; }));
  // Asked only once the phase is riding. A count of 1 would mean that the old object had come
  // along onto the imported road.
  EXPECT_EQ(program.app->rideEdits.takeBatches().drawnCount, 0);
}

}  // namespace
