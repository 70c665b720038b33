#include "toolbox/options.h"

#include <cstdlib>
#include <sstream>

#include "pv/base/file.h"
#include "support.h"
#include "toolbox/option_table.h"

namespace {

using pvw::Options;

TEST(options, argumentsToFields) {
  const support::TemporaryHome home;
  ASSERT_TRUE(pv::writeFile(home.file("route"), "<?xml?><gpx>"));
  ASSERT_TRUE(pv::writeFile(home.file("workout"), "[course header]"));
  const std::string world = support::fixture("world-one-line");

  const struct Row {
    std::vector<std::string> arguments;
    bool (*holds)(const Options&);
  } rows[] = {
      {{},
       [](const Options& o) {
         return o.worldId == "six-gap-choestoe" && !o.worldGiven && o.sky && o.vsync == -1;
       }},
      {{"--size", "800X600"}, [](const Options& o) { return o.width == 800 && o.height == 600; }},
      {{"--size", "16384x16"}, [](const Options& o) { return o.width == 16384 && o.height == 16; }},
      {{"--frames", "0"}, [](const Options& o) { return o.captureFrames == 1; }},
      {{"--frames", "20"}, [](const Options& o) { return o.captureFrames == 20; }},
      {{"--vsync", "5"}, [](const Options& o) { return o.vsync == 1; }},
      {{"--vsync", "yes"}, [](const Options& o) { return o.vsync == 0; }},
      {{"--msaa", "99999999999"}, [](const Options& o) { return o.msaa == 2147483647; }},
      {{"--turn-seconds", "-2"}, [](const Options& o) { return o.turnSeconds == 0; }},
      {{"--power", "250.5W"}, [](const Options& o) { return o.powerW == 250.5; }},
      {{"--power", "1e999"}, [](const Options& o) { return o.powerW == 0; }},
      {{"--mass", "80"}, [](const Options& o) { return o.massKg == 80 && o.massGiven; }},
      {{"--race-bots", "b"}, [](const Options& o) { return o.raceBots == "B"; }},
      {{"--pen", "0"}, [](const Options& o) { return !o.pen; }},
      {{"--pen", "no"}, [](const Options& o) { return o.pen; }},
      {{"--group-ride", "1"}, [](const Options& o) { return o.groupRide; }},
      {{"--group-ride", "yes"}, [](const Options& o) { return !o.groupRide; }},
      {{"--sky-time", "21.5"}, [](const Options& o) { return o.skyTimeHour == 21.5 && !o.skyTimeInstant; }},
      {{"--sky-time", "2026-12-21T19:30:00Z"},
       [](const Options& o) { return !o.skyTimeHour && o.skyTimeInstant == 1797881400000.0; }},
      {{"--capture", "a.png"}, [](const Options& o) { return !o.sky; }},
      {{"--capture", "a.png", "--sky-rate", "2"}, [](const Options& o) { return o.sky && o.skyRate == 2.0; }},
      {{"--bench", "3", "--sky", "1"}, [](const Options& o) { return o.sky; }},
      {{"--world-dir", world + "\\/"},
       [](const Options& o) { return o.worldId == "test-hill" && o.worldGiven; }},
      {{"--world", "w", "--world-dir", world}, [](const Options& o) { return o.worldId == "w"; }},
      {{"--velopack", "1.2", "--loop"}, [](const Options& o) { return o.loop; }},
      {{"--velopack", "--loop"}, [](const Options& o) { return o.loop; }},
      {{"--base", "--offline"}, [](const Options& o) { return o.apiBase == "--offline" && !o.offline; }},
      {{"missing.GPX"},
       [](const Options& o) { return o.gpxFiles == std::vector<std::string>{"missing.GPX"}; }},
      {{"Pelvantir:ride/x"}, [](const Options& o) { return o.link == "Pelvantir:ride/x"; }},
      {{home.file("route"), home.file("workout")},
       [](const Options& o) { return o.gpxFiles.size() == 1 && o.openFiles.size() == 1; }},
      {{"/?"}, [](const Options& o) { return o.help; }},
  };
  for (const Row& row : rows) {
    Options options;
    std::string error;
    EXPECT_TRUE(pvw::parseOptions(row.arguments, options, error)) << error;
    EXPECT_TRUE(row.holds(options)) << testing::PrintToString(row.arguments);
  }
}

TEST(options, refusals) {
  const struct {
    std::vector<std::string> arguments;
    const char* message;
  } rows[] = {
      {{"--size", "800"}, "--size wants WxH"},
      {{"--size"}, "--size wants WxH"},
      {{"--size", "8x600"}, "--size out of range"},
      {{"--link"}, "missing value for --link"},
      {{"--race-bots", "e"}, "--race-bots is A, B, C or D"},
      {{"--sky-light"}, "--sky-light is actual, world, morning, midday, afternoon, golden, dusk or night"},
      {{"--sky-change", "noon@20"}, "--sky-change is LIGHT@SECONDS (e.g. morning@20)"},
      {{"--sky-time", "2026-12-21T19:30:00"},
       "--sky-time is an ISO 8601 instant with its zone (2026-12-21T19:30:00Z) or an hour of the road's day "
       "(21.5)"},
      {{"--help", "--tier", "middle"}, "--tier is high or low"},
      {{"--camera", "up"}, "--camera is third, far or first"},
      {{"--help", "--nonsense"}, "unknown option --nonsense"},
      {{"no-such-file"}, "unknown option no-such-file"},
      {{"--world", "w", "--world-dir", "/nowhere/"}, "--world-dir: no manifest.json with an id in /nowhere"},
  };
  for (const auto& row : rows) {
    Options options;
    std::string error;
    EXPECT_FALSE(pvw::parseOptions(row.arguments, options, error));
    EXPECT_EQ(error, row.message);
  }
}

TEST(options, everyNameIsThereOnceAndTheUsageTextKeepsItsColumn) {
  std::vector<std::string> names;
  for (const pvw::OptionRow& row : pvw::optionTable()) names.push_back(row.name);
  std::sort(names.begin(), names.end());
  EXPECT_EQ(std::adjacent_find(names.begin(), names.end()), names.end());
  std::istringstream usage(pvw::usageText());
  for (std::string line; std::getline(usage, line);) {
    if (!line.starts_with("  --")) continue;
    EXPECT_EQ(line.substr(30, 1), " ") << line;
  }
}

TEST(options, instants) {
  const struct {
    const char* text;
    std::optional<double> ms;
  } rows[] = {
      {"2026-12-21T19:30:00Z", 1797881400000},       {"2026-12-21 21:30:00+02:00", 1797881400000},
      {"2026-12-21t14:30-5", 1797881400000},         {"1970-01-01T00:00:00.25z", 250},
      {"2000-02-29T00:00Z", 951782400000},           {"2026-12-21T19:30:00", std::nullopt},
      {"2026-13-21T19:30:00Z", std::nullopt},        {"2026-12-21x19:30:00Z", std::nullopt},
      {"99999999999-12-21T19:30:00Z", std::nullopt},
  };
  for (const auto& row : rows) EXPECT_EQ(pvw::parseIsoInstant(row.text), row.ms) << row.text;
}

TEST(options, addressesFromTheEnvironment) {
  const struct {
    const char* value;
    bool accepted;
  } rows[] = {
      {"https://example.org/x", true},
      {"http://localhost", true},
      {"http://localhost:8080/api", true},
      {"http://127.0.0.1?x", true},
      {"http://localhost.example.org", false},
      {"http://127.0.0.1.example.org", false},
      {"http://localhost:80@example.org", false},
      {"http://localhost@example.org", false},
      {"http://example.org", false},
      {"HTTPS://example.org", false},
      {"", false},
  };
  for (const auto& row : rows) {
    setenv("PELVANTIR_API_BASE", row.value, 1);
    Options options;
    std::string error;
    ASSERT_TRUE(pvw::parseOptions({}, options, error));
    EXPECT_EQ(options.apiBase, row.accepted ? row.value : Options().apiBase) << row.value;
  }
  setenv("PELVANTIR_API_BASE", "https://example.org", 1);
  Options options;
  std::string error;
  ASSERT_TRUE(pvw::parseOptions({"--base", "http://given.example.org"}, options, error));
  EXPECT_EQ(options.apiBase, "http://given.example.org");
  unsetenv("PELVANTIR_API_BASE");
}

}  // namespace
