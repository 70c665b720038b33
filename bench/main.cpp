#include <benchmark/benchmark.h>

#include <algorithm>
#include <cstdio>
#include <map>
#include <sstream>
#include <string>
#include <vector>

// Runs the figures whose names hold one of the words given, one after the other, and prints each beside its
// baselines. They are paired by name: "json_parse/ours" stands beside "json_parse/rapidjson". One without a
// baseline is printed alone.
namespace {

class Pairs : public benchmark::BenchmarkReporter {
 public:
  bool ReportContext(const Context&) override { return true; }

  void ReportRuns(const std::vector<Run>& runs) override {
    for (const Run& run : runs) {
      if (run.run_type != Run::RT_Iteration) continue;
      const std::string& name = run.run_name.function_name;
      if (run.error_occurred) {
        std::printf("%s: %s\n", name.c_str(), run.error_message.c_str());
        failed = true;
        continue;
      }
      const double seconds = run.real_accumulated_time / static_cast<double>(run.iterations);
      const std::size_t slash = name.find('/');
      const std::string side = slash == std::string::npos ? "ours" : name.substr(slash + 1);
      double& best = figures_[name.substr(0, slash)].try_emplace(side, seconds).first->second;
      best = std::min(best, seconds);
    }
  }

  void Finalize() override {
    for (const auto& [figure, sides] : figures_) {
      const auto ours = sides.find("ours");
      if (ours == sides.end()) continue;
      std::printf("%-24s %10.3f ms", figure.c_str(), ours->second * 1e3);
      for (const auto& [side, seconds] : sides) {
        if (side == "ours") continue;
        std::printf("   %.2f x %s (%.3f ms)", ours->second / seconds, side.c_str(), seconds * 1e3);
      }
      std::printf("\n");
    }
    std::fflush(stdout);
    figures_.clear();
  }

  bool failed = false;

 private:
  std::map<std::string, std::map<std::string, double>> figures_;  // figure, side, seconds of the best run
};

void setOptions(std::vector<std::string> options) {
  options.insert(options.begin(), "bench");
  std::vector<char*> words;
  for (std::string& option : options) words.push_back(option.data());
  int count = static_cast<int>(words.size());
  benchmark::Initialize(&count, words.data());
}

// What stands before the slash in the names that a filter finds, each once.
std::vector<std::string> figuresOf(const std::string& filter) {
  setOptions({"--benchmark_list_tests=true"});
  std::ostringstream names;
  benchmark::ConsoleReporter list;
  list.SetOutputStream(&names);
  benchmark::RunSpecifiedBenchmarks(&list, filter);
  std::vector<std::string> figures;
  std::istringstream lines(names.str());
  for (std::string name; std::getline(lines, name);) {
    name.resize(std::min(name.find('/'), name.size()));
    if (std::ranges::find(figures, name) == figures.end()) figures.push_back(name);
  }
  return figures;
}

}  // namespace

int main(int argc, char** argv) {
  std::string filter;
  for (int i = 1; i < argc; ++i) filter += (i > 1 ? "|" : "") + std::string(argv[i]);
  const std::vector<std::string> figures = figuresOf(filter.empty() ? "." : filter);
  if (figures.empty()) std::fprintf(stderr, "no benchmark's name holds \"%s\"\n", filter.c_str());
  // The sides of a figure take turns, since a machine's speed changes while it measures.
  setOptions({"--benchmark_list_tests=false", "--benchmark_repetitions=9", "--benchmark_min_time=0.1",
              "--benchmark_enable_random_interleaving=true"});
  Pairs pairs;
  for (const std::string& figure : figures) benchmark::RunSpecifiedBenchmarks(&pairs, "^" + figure + "(/|$)");
  return figures.empty() || pairs.failed ? 1 : 0;
}
