/*
 * Times asking for 10,000 distinct texts again, through a Ui's text() and, for scale, through
 * find() in a std::unordered_map, after an untimed pass over the same list has shown each of them
 * every text once.
 */
#include <benchmark/benchmark.h>

#include <string>
#include <unordered_map>
#include <vector>

#include "platform/recording_canvas.h"
#include "ui/ui_impl.h"

namespace {

// As many as a crowded interface shows in a few seconds.
const std::vector<std::string>& texts() {
  static const std::vector<std::string> all = [] {
    std::vector<std::string> made;
    for (int i = 0; i < 10000; ++i)
      made.push_back("Stage " + std::to_string(i) + (i % 3 ? "" : " · 42.2 km with 1,234 m"));
    return made;
  }();
  return all;
}

void findOurs(benchmark::State& state) {
  pvw::Ui ui(std::make_unique<platform::RecordingCanvas>());
  for (const std::string& text : texts()) ui.impl->text(text, {.size = 17});
  for (auto _ : state) {
    for (const std::string& text : texts()) benchmark::DoNotOptimize(ui.impl->text(text, {.size = 17}).width);
  }
}
BENCHMARK(findOurs)->Name("ui_text/ours");

void findInMap(benchmark::State& state) {
  std::unordered_map<std::string, float> widths;
  // Every text is entered here, so the timed find() never answers end(), which must not be
  // dereferenced.
  for (const std::string& text : texts()) widths[text] = 1;
  for (auto _ : state) {
    for (const std::string& text : texts()) benchmark::DoNotOptimize(widths.find(text)->second);
  }
}
BENCHMARK(findInMap)->Name("ui_text/unordered_map");

}  // namespace
