/*
 * Times a front page of 1,000 generated worlds in two ways: refreshing it with nothing changed,
 * and applying the same catalogue again. Scene applies the catalogue and refreshes once in its
 * constructor, outside the timed loops. Its refresh brings the world list up to date before the
 * page.
 */
#include <benchmark/benchmark.h>

#include "home/front_page.h"
#include "platform/recording_canvas.h"
#include "roads/known_roads.h"
#include "roads/your_roads.h"
#include "ui/ui.h"
#include "worlds/world_files.h"
#include "worlds/worlds.h"

// The front page's data with 1,000 worlds: in a frame in which nothing changes, and when the catalogue comes.
namespace {

pv::Json catalogue() {
  pv::Json worlds = pv::Json::array();
  for (int i = 0; i < 1000; ++i) {
    const std::string id = "world-" + std::to_string(i);
    worlds.push(pv::Json::object()
                    .set("id", id)
                    .set("title", "Road number " + std::to_string(i))
                    .set("location", "Somewhere · north")
                    .set("card", "/worlds/" + id + "/card.jpg")
                    .set("distanceM", 10000 + i));
  }
  return pv::Json::object().set("format", "pelvantir-catalog/1").set("worlds", worlds);
}

struct Scene {
  Scene() {
    worlds.featuring = false;
    applyCatalogue(worlds, document);
    refresh();
  }
  void refresh() {
    refreshWorldList(front, worlds, ui);
    refreshFrontPage(front, worlds, roads, ui, {});
  }
  pv::Json document = catalogue();
  pvw::Ui ui{std::make_unique<platform::RecordingCanvas>()};
  pvw::Worlds worlds;
  pvw::YourRoads own;
  // Built from worlds and own, so it has to be declared after both.
  pvw::KnownRoads roads{worlds, own};
  pvw::FrontPage front;
};

void unchanged(benchmark::State& state) {
  Scene scene;
  // The constructor has refreshed already, so even the first timed call finds nothing new.
  for (auto _ : state) scene.refresh();
}
BENCHMARK(unchanged)->Name("front_page/ours");

void rebuilt(benchmark::State& state) {
  Scene scene;
  for (auto _ : state) applyCatalogue(scene.worlds, scene.document);
}
BENCHMARK(rebuilt)->Name("front_page/rebuild");

}  // namespace
