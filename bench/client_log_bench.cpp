// The session's document: what the main thread pays for it, and all of it with its text.
#include <benchmark/benchmark.h>
#include <rapidjson/document.h>
#include <rapidjson/stringbuffer.h>
#include <rapidjson/writer.h>

#include "toolbox/client_log.h"

namespace {

// As long as a log gets, with the figures of a ride in most events.
void fill(pvw::ClientLog& log) {
  log.setRide("old-hill", "high");
  for (int i = 0; i < 1500; ++i) {
    pv::Json figures = pv::Json::object();
    figures.set("fps", 59.5 + i % 7 * 0.1).set("p50", 16.7).set("p95", 17.2 + i % 5 * 0.1).set("d", i * 103);
    log.event("fps", figures.set("w", 180 + i % 60).set("window", "1920x1080").set("note", "vsync"));
  }
}

void documentOurs(benchmark::State& state) {
  pvw::ClientLog log;
  fill(log);
  for (auto _ : state) benchmark::DoNotOptimize(log.document("interval"));
}
BENCHMARK(documentOurs)->Name("client_log/ours");

void textOurs(benchmark::State& state) {
  pvw::ClientLog log;
  fill(log);
  for (auto _ : state) benchmark::DoNotOptimize(log.document("interval").dump());
}
BENCHMARK(textOurs)->Name("client_log_text/ours");

void documentRapid(benchmark::State& state) {
  pvw::ClientLog log;
  fill(log);
  rapidjson::Document document;
  document.Parse(log.document("interval").dump().c_str());
  for (auto _ : state) {
    rapidjson::StringBuffer out;
    rapidjson::Writer<rapidjson::StringBuffer> writer(out);
    document.Accept(writer);
    benchmark::DoNotOptimize(out.GetString());
  }
}
BENCHMARK(documentRapid)->Name("client_log/rapidjson");
BENCHMARK(documentRapid)->Name("client_log_text/rapidjson");

}  // namespace
