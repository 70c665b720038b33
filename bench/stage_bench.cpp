/*
 * Measures how long buildStage takes to turn a planned forest of a million trees into a scene. The
 * plan is written into a package in memory, and a small card list goes to disk, since the stage
 * reads it through FolderFiles. Both are made once and used again for each build. The baseline
 * walks the finished batches and copies their instances, which shows what moving that much data
 * costs by itself.
 */
#include "pv/stage/stage_build.h"

#include <benchmark/benchmark.h>

#include <memory>
#include <stdexcept>

#include "pv/base/file.h"
#include "pv/stage/scene.h"
#include "pv/world/files.h"
#include "pv/world/pack.h"
#include "shared/noise.h"
#include "shared/pack_writer.h"

// A forest of a million trees becomes batches; the baseline copies the same instances into one list.
namespace {

constexpr std::size_t trees = 1'000'000;

std::shared_ptr<pv::Pack> makeForest() {
  tools::Random random(12);
  // y is never filled in, so the trees stand on flat ground at height 0.
  std::vector<float> x(trees), y(trees), z(trees), scale(trees), d(trees);
  std::vector<std::uint16_t> species(trees);
  for (std::size_t i = 0; i < trees; ++i) {
    x[i] = static_cast<float>(i) * 0.02f;  // along 20 km, as plans are written
    z[i] = random.between(-300, 300);
    scale[i] = random.between(0.6f, 1.2f);
    d[i] = x[i];
    // An index into the eight names given as dict below, so it has to stay between 0 and 7.
    species[i] = static_cast<std::uint16_t>(random.unit() * 8);
  }
  tools::PackWriter writer;
  writer.addJson("forest/plan/meta", pv::Json::object());
  // The same count as the length of each column added after it.
  writer.addRowCount("forest/plan/cards", trees);
  writer.add("forest/plan/cards/x", x);
  writer.add("forest/plan/cards/y", y);
  writer.add("forest/plan/cards/z", z);
  writer.add("forest/plan/cards/scale", scale);
  writer.add("forest/plan/cards/d", d);
  writer.add("forest/plan/cards/species", species, {.dict = {"a", "b", "c", "d", "e", "f", "g", "h"}});
  return writer.open();
}

std::unique_ptr<pv::SceneData> buildForest() {
  static const std::shared_ptr<pv::Pack> pack = makeForest();
  static const std::string content = [] {
    std::string cards;
    // The ids a to h are the names in the plan's dict, so each species finds a card. The first
    // entry reads {"id":"a","file":"x.png"}, and commas go before the later ones.
    for (char id = 'a'; id <= 'h'; ++id) {
      cards += std::string(cards.empty() ? "" : ",") + "{\"id\":\"" + id + "\",\"file\":\"x.png\"}";
    }
    const std::string path = "out/bench-content/textures/forest/cards/cards.json";
    pv::makeParentDirs(path);
    if (!pv::writeFile(path, "{\"cards\":[" + cards + "]}")) throw std::runtime_error("cannot write " + path);
    // The root folder only; the rest of the path above is where the card list lies beneath it.
    return "out/bench-content";
  }();
  pv::FolderFiles files(content);
  return pv::buildStage("bench", pack, pv::Json(), files, {});
}

void plantOurs(benchmark::State& state) {
  for (auto _ : state) benchmark::DoNotOptimize(buildForest());
}
BENCHMARK(plantOurs)->Name("forest_plan/ours")->Unit(benchmark::kMillisecond);

void plantCopied(benchmark::State& state) {
  // Built before the loop, so only the copying is timed.
  const auto forest = buildForest();
  for (auto _ : state) {
    // Starts empty and reserves nothing, so the growth of the list is part of the figure.
    std::vector<pv::CardInstance> all;
    for (const pv::CardBatch& batch : forest->cardBatches) {
      for (const pv::CardInstance& tree : batch.instances) all.push_back(tree);
    }
    benchmark::DoNotOptimize(all);
  }
}
BENCHMARK(plantCopied)->Name("forest_plan/copied")->Unit(benchmark::kMillisecond);

}  // namespace
