/*
 * Measures listing a folder of 3000 saved rides. The first pair sets a new store's listing against
 * parsing each file with nlohmann; the second sets a repeated listing by one store against a plain
 * walk over the folder. The folder is made once per run and shared, and the benchmarks ask for it
 * before their loops so that making it is not timed.
 */
#include <benchmark/benchmark.h>

#include <filesystem>
#include <fstream>
#include <nlohmann/json.hpp>
#include <sstream>

#include "pv/rides/recorder.h"
#include "pv/rides/store.h"
#include "pv/training/ride_metrics.h"

namespace {

// The log of a rider who has been at it for years.
const std::string& folder() {
  static const std::string path = [] {
    const std::string made = (std::filesystem::temp_directory_path() / "rides_bench").string();
    // Clears what an earlier run left, so the folder holds only the rides saved below.
    std::filesystem::remove_all(made);
    pv::RideRecorder recorder;
    std::vector<pv::RideSample> samples;
    // One sample a second for a little over an hour. The figures agree with each other: 8 m/s is
    // 28.8 km/h, and power climbs from 200 to 249 and starts again.
    for (int s = 0; s < 3700; ++s) {
      recorder.tickAt(
          {.rideTimeS = double(s), .riddenM = s * 8.0, .speedKmh = 28.8f, .powerW = 200.0f + s % 50}, s);
      samples.push_back(
          {.t = double(s), .power = 200.0 + s % 50, .heartRate = 140, .speed = 8, .distance = s * 8.0});
    }
    const pv::Json metrics = pv::computeRideMetrics(samples, 230, 185, 60).toJson();
    pv::RideStore store(made);
    // The rides share one recording and differ only in their id and start time, which saves
    // playing 3700 ticks for each.
    for (int i = 0; i < 3000; ++i) {
      pv::RideInfo info;
      info.id = "ride-" + std::to_string(i);
      info.name = "Lake road";
      info.startedAtFallbackS = i;
      pv::Json record = recorder.writeSummary(info, {});
      pv::Json summary = record["summary"];
      summary.set("an", metrics);
      std::string error;
      if (!store.save(record, {}, error)) throw std::runtime_error(error);
    }
    return made;
  }();
  return path;
}

void firstListing(benchmark::State& state) {
  folder();
  // A new store for each listing, so nothing kept in the object carries over from the one before.
  for (auto _ : state) benchmark::DoNotOptimize(pv::RideStore(folder()).list());
}
BENCHMARK(firstListing)->Name("rides_first/ours");

void readAndParse(benchmark::State& state) {
  folder();
  for (auto _ : state) {
    std::vector<nlohmann::json> records;
    for (const auto& entry : std::filesystem::directory_iterator(folder())) {
      std::ifstream file(entry.path(), std::ios::binary);
      // Throws on a file that isn't JSON, so nothing else may lie in the folder.
      records.push_back(nlohmann::json::parse(file));
    }
    benchmark::DoNotOptimize(records);
  }
}
BENCHMARK(readAndParse)->Name("rides_first/nlohmann");

void listAgain(benchmark::State& state) {
  const pv::RideStore store(folder());
  // The first listing happens here, untimed; the loop measures only those that follow on the same
  // store.
  benchmark::DoNotOptimize(store.list());
  for (auto _ : state) benchmark::DoNotOptimize(store.list());
}
BENCHMARK(listAgain)->Name("rides_again/ours");

void walkFolder(benchmark::State& state) {
  folder();
  for (auto _ : state) {
    // Adding up sizes and write times gives the walk a result to keep, without opening a file.
    std::uintmax_t sum = 0;
    for (const auto& entry : std::filesystem::directory_iterator(folder()))
      sum +=
          entry.file_size() + static_cast<std::uintmax_t>(entry.last_write_time().time_since_epoch().count());
    benchmark::DoNotOptimize(sum);
  }
}
BENCHMARK(walkFolder)->Name("rides_again/filesystem");

}  // namespace
