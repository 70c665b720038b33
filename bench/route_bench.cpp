/*
 * Times two things: finding the point at a distance along a long road, beside a binary search, and
 * opening a large package, beside reading the whole file with stdio. The road and the package are
 * each made once on first use and then shared by both sides of their pair.
 */
#include <benchmark/benchmark.h>

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <memory>
#include <string>

#include "pv/base/file.h"
#include "pv/route/route_line.h"
#include "pv/world/pack.h"
#include "shared/pack_writer.h"

namespace {

// --- a place on a road of 100 km, as a rider asks for it ---

const pv::RouteLine& longRoad() {
  static const pv::RouteLine line = [] {
    std::vector<pv::float3> points;
    for (int i = 0; i <= 100000; ++i) {
      const float t = static_cast<float>(i) * 1e-4f;
      points.push_back({static_cast<float>(i) * 0.9f, 300 + 80 * std::sin(17 * t), 400 * std::sin(9 * t)});
    }
    return pv::routeLineFromDocument(std::move(points), pv::Json(), {});
  }();
  return line;
}

// Finds the two points around a distance and mixes them. The search leaves out the first and the
// last entry, so at + 1 is valid even at the ends. With distances 0, 1, 2, asking for 1.5 gives at
// = 1 and t = 0.5; asking for 0 gives at = 0 and t = 0. It needs two points or more, with
// neighbours at different distances.
pv::float3 pointByBinarySearch(const pv::RouteLine& line, float distance) {
  const auto after = std::lower_bound(line.distances.begin() + 1, line.distances.end() - 1, distance);
  const auto at = static_cast<std::size_t>(after - line.distances.begin()) - 1;
  const float t = (distance - line.distances[at]) / (line.distances[at + 1] - line.distances[at]);
  return pv::mix(line.positions[at], line.positions[at + 1], t);
}

// Both lookups go through this loop, so they are asked for the same distances in the same order.
template <typename Ask>
void ride(benchmark::State& state, Ask ask) {
  const pv::RouteLine& line = longRoad();
  float distance = 0;
  for (auto _ : state) {
    benchmark::DoNotOptimize(ask(line, distance));
    // Passes about eight points with each step, then starts again at the end of the road, so no
    // distance beyond it is asked for.
    distance += 7.3f;
    if (distance >= line.length()) distance = 0;
  }
}

void pointOurs(benchmark::State& state) {
  ride(state, [](const pv::RouteLine& line, float distance) { return line.pointAt(distance); });
}
BENCHMARK(pointOurs)->Name("route_point/ours");

void pointSearched(benchmark::State& state) {
  ride(state, pointByBinarySearch);
}
BENCHMARK(pointSearched)->Name("route_point/lower_bound");

// --- a package of 200 MB ---

const std::string& bigPackage() {
  static const std::string path = [] {
    tools::PackWriter writer;
    // 250000 floats are 1 MB, and 200 such entries make up the package.
    const std::vector<float> values(250'000, 1.5f);
    for (int i = 0; i < 200; ++i) writer.add("rb/" + std::to_string(i) + "/position", values);
    std::string file = "out/bench-package.bin";
    if (!writer.write(file)) file.clear();
    return file;
  }();
  return path;
}

void packOurs(benchmark::State& state) {
  for (auto _ : state) benchmark::DoNotOptimize(pv::Pack::open(bigPackage()));
}
BENCHMARK(packOurs)->Name("pack_open/ours");

void packRead(benchmark::State& state) {
  const auto size = static_cast<std::size_t>(pv::fileSize(bigPackage()));
  for (auto _ : state) {
    // new[] without an initialiser leaves the bytes unset; a vector would fill them with zeros
    // first and add that to the time.
    const std::unique_ptr<unsigned char[]> bytes(new unsigned char[size]);
    std::FILE* file = std::fopen(bigPackage().c_str(), "rb");
    // Without a stdio buffer, the bytes aren't copied through one on their way.
    std::setvbuf(file, nullptr, _IONBF, 0);
    benchmark::DoNotOptimize(std::fread(bytes.get(), 1, size, file));
    std::fclose(file);
  }
}
BENCHMARK(packRead)->Name("pack_open/plain_read");

}  // namespace
