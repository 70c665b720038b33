/*
 * Measures how fast pv::Json parses and writes, beside RapidJSON for both and nlohmann for parsing
 * only. The text is built in memory once and shared by the benchmarks, so they work on the same
 * bytes. The parsers build a fresh document in each iteration, while the writers parse once before
 * their loop and time only the way back to text.
 */
#include <benchmark/benchmark.h>
#include <rapidjson/document.h>
#include <rapidjson/stringbuffer.h>
#include <rapidjson/writer.h>

#include <cmath>
#include <nlohmann/json.hpp>

#include "pv/base/json.h"
#include "pv/base/text.h"

namespace {

// 10 MB, built like a world's route: long lists of points, and a few texts.
const std::string& routeDocument() {
  static const std::string text = [] {
    std::string out = R"({"name":"Lake road","totalDistance":98234.5,"points":[)";
    // Each list grows until the whole text reaches a size, not a count, so a change to the number
    // format changes how many points there are but hardly the total. The first point is x
    // 5000.000, y 0.000, z 300.00, without a comma before it.
    for (int i = 0; out.size() < 8'000'000; ++i) {
      const double angle = i * 1e-4;
      out += pv::formatString(R"(%s{"x":%.3f,"y":%.3f,"z":%.2f})", i ? "," : "", 5000 * std::cos(angle),
                              7000 * std::sin(3 * angle), 300 + 80 * std::sin(17 * angle));
    }
    out += R"(],"track":[)";
    for (int i = 0; out.size() < 9'900'000; ++i) {
      // A flat list of numbers, two for each step: i = 0 gives 46.5000000,8.1000000.
      out += pv::formatString("%s%.7f,%.7f", i ? "," : "", 46.5 + i * 1.3e-6, 8.1 + std::sin(i * 1e-4) / 50);
    }
    out += R"(],"climbs":[)";
    for (int i = 0; out.size() < 10'000'000; ++i) {
      // For i = 4 this gives category 4, startDistance 2920.5 and steep true; the ".5" is plain
      // text after a whole number.
      out += pv::formatString(R"(%s{"name":"Climb %d","category":%d,"startDistance":%d.5,"steep":%s})",
                              i ? "," : "", i, i % 5, i * 730, i % 3 ? "true" : "false");
    }
    return out + "]}";
  }();
  return text;
}

void parseOurs(benchmark::State& state) {
  for (auto _ : state) benchmark::DoNotOptimize(pv::Json::parse(routeDocument()));
}
BENCHMARK(parseOurs)->Name("json_parse/ours");

void parseRapid(benchmark::State& state) {
  for (auto _ : state) {
    // Made inside the loop, so allocating and freeing the tree count as part of parsing.
    rapidjson::Document document;
    document.Parse(routeDocument().data(), routeDocument().size());
    benchmark::DoNotOptimize(document.HasParseError());
  }
}
BENCHMARK(parseRapid)->Name("json_parse/rapidjson");

void parseNlohmann(benchmark::State& state) {
  for (auto _ : state) benchmark::DoNotOptimize(nlohmann::json::parse(routeDocument()));
}
BENCHMARK(parseNlohmann)->Name("json_parse/nlohmann");

void writeOurs(benchmark::State& state) {
  const pv::Json document = pv::Json::parse(routeDocument());
  for (auto _ : state) benchmark::DoNotOptimize(document.dump());
}
BENCHMARK(writeOurs)->Name("json_write/ours");

void writeRapid(benchmark::State& state) {
  rapidjson::Document document;
  document.Parse(routeDocument().data(), routeDocument().size());
  for (auto _ : state) {
    // Starts empty in each iteration, so the growth of the buffer is measured too.
    rapidjson::StringBuffer out;
    rapidjson::Writer<rapidjson::StringBuffer> writer(out);
    document.Accept(writer);
    benchmark::DoNotOptimize(out.GetString());
  }
}
BENCHMARK(writeRapid)->Name("json_write/rapidjson");

}  // namespace
