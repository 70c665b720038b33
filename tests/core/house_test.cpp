/*
 * Reads the program's own source files line by line and checks rules about includes, words and
 * suite names with regular expressions. One function walks a folder and hands each header and
 * source file to a check, which returns a text for every line that breaks a rule. The tests join
 * these texts and compare them with an empty string, so a failure prints the full list of places.
 * The last test feeds the include check with invented lines to show that it does catch what it
 * should.
 */
#include <algorithm>
#include <filesystem>
#include <fstream>
#include <regex>
#include <sstream>

#include "support.h"

// Walls between the rooms that the compiler cannot hold, and the names by which ctest finds the tests.
namespace {

namespace fs = std::filesystem;

// The three patterns must match the whole path or the whole include, not a part of it. An empty
// except matches no path, so such a rule has no exception.
struct Rule {
  const char* files;      // the rule is for paths that match
  const char* except;     // and don't match this one
  const char* forbidden;  // what stands after #include, with its < or "
  const char* reason;
};

// Standard C++ headers have neither a dot nor a folder in their names.
constexpr const char* foreignHeader = "<.*[./].*>";
constexpr const char* systemHeader =
    "<((sys|netinet|arpa|net|linux|asm)/.*|(unistd|fcntl|dirent|poll|pthread|signal|netdb|pwd|sched|spawn|"
    "termios|dlfcn|time|glob|ftw|ifaddrs|syslog)\\.h)>";

// An include is held against every rule, so one line can break several. <time.h> in
// native/core/src/ride/ride.cpp is reported twice, as a clock and as a system header; that is why
// dates.cpp is named in the exceptions of both rules.
const Rule rules[] = {
    {"native/.*", "", "\"(.*/)?\\.\\./.*", "a path upwards walks around the walls"},
    {"native/core/.*", "native/core/src/base/parallel\\.cpp",
     "<(thread|future|condition_variable|semaphore|latch|barrier|stop_token)>",
     "core has no thread of its own"},
    {"native/core/.*", "native/core/src/base/dates\\.cpp", "<(chrono|ctime|time\\.h)>",
     "core knows no clock: times are handed in"},
    {"native/core/.*", "", "<random>", "core knows no randomness: numbers grow from a seed"},
    {"native/core/.*", "native/core/src/base/(file|file_problem|durable_file|folder|dates)\\.cpp",
     systemHeader, "core asks nothing of the system"},
    {"native/core/include/.*", "", foreignHeader, "headers of libraries belong into source files"},
    {"native/platform/include/.*", "", foreignHeader, "the layer speaks our words, not a library's"},
    {"native/platform/include/.*", "", "\"(?!platform/|pv/(base|math)/).*",
     "the layer offers services, no cycling"},
    {"native/windows/src/.*", "", foreignHeader, "devices and system are reached through the platform layer"},
};

// What a file breaks, each as "path:line: reason".
std::vector<std::string> brokenWalls(const std::string& path, std::istream& file) {
  // Keeps the < or " in the captured name, because the rules tell the two kinds apart by it.
  // Blanks around the # and anything behind the name are allowed.
  static const std::regex include(R"rx(\s*#\s*include\s*([<"][^>"]*[>"]).*)rx");
  std::vector<std::string> broken;
  int number = 0;
  for (std::string line; std::getline(file, line);) {
    ++number;
    std::smatch match;
    if (!std::regex_match(line, match, include)) continue;
    for (const Rule& rule : rules) {
      // The pattern is skipped if the path lies outside the rule or is its exception. parallel.cpp
      // may include <thread>, but the rule about clocks has another exception and still holds
      // there.
      if (!std::regex_match(path, std::regex(rule.files)) || std::regex_match(path, std::regex(rule.except)))
        continue;
      if (!std::regex_match(match[1].str(), std::regex(rule.forbidden))) continue;
      broken.push_back(path + ":" + std::to_string(number) + ": " + match[1].str() + ": " + rule.reason);
    }
  }
  return broken;
}

// Tests that ctest would not run, since it picks the suite "json" for json_test.cpp.
std::vector<std::string> strangeSuites(const std::string& path, std::istream& file) {
  static const std::regex test(R"(\s*(?:TYPED_)?TEST(?:_F|_P)?\((\w+),.*)");
  const std::string name = fs::path(path).stem().string();
  // For json_test.cpp this gives "json". A file without the ending gets an empty name, which no
  // suite can equal, so a test in such a file is reported whatever its suite is called.
  const std::string suite = name.ends_with("_test") ? name.substr(0, name.size() - 5) : "";
  std::vector<std::string> strange;
  int number = 0;
  for (std::string line; std::getline(file, line);) {
    ++number;
    std::smatch match;
    if (std::regex_match(line, match, test) && match[1].str() != suite)
      strange.push_back(path + ":" + std::to_string(number) + ": the suite of this file is \"" + suite +
                        "\"");
  }
  return strange;
}

// Where the interface names a subject. Its two lists are where the rooms meet.
std::vector<std::string> namedSubjects(const std::string& path, std::istream& file) {
  static const std::regex list(".*/ui_(numbers|frame)\\.h");
  // Small words count only when they stand alone, so "override" and "bridge" pass. Capitalised
  // ones count within a longer name as well, such as RideView, but Rider is let through by the
  // lookahead.
  static const std::regex subject("\\b(rides?|riding|races?|social|studio)\\b|Ride(?!r)|Race|Social|Studio");
  std::vector<std::string> named;
  // These two headers are left out entirely, since naming subjects is their purpose.
  if (std::regex_match(path, list)) return named;
  int number = 0;
  for (std::string line; std::getline(file, line);) {
    ++number;
    if (std::regex_search(line, subject)) named.push_back(path + ":" + std::to_string(number) + ": " + line);
  }
  return named;
}

// Check takes a path and an open stream and returns texts, which lets the three checks share this
// walk.
template <typename Check>
std::vector<std::string> inAllSources(const char* folder, Check check) {
  const fs::path root = support::sourceFolder();
  std::vector<std::string> found;
  for (const auto& entry : fs::recursive_directory_iterator(root / folder)) {
    const std::string extension = entry.path().extension().string();
    if (extension != ".h" && extension != ".cpp") continue;
    std::ifstream file(entry.path());
    // The path is made relative to the source folder, because the rules begin with "native/" and
    // wouldn't match an absolute path.
    for (std::string& text : check(fs::relative(entry.path(), root).string(), file))
      found.push_back(std::move(text));
  }
  return found;
}

std::string lines(const std::vector<std::string>& texts) {
  std::string joined;
  for (const std::string& text : texts) joined += text + "\n";
  return joined;
}

TEST(house, roomsKeepTheirWalls) {
  EXPECT_EQ(lines(inAllSources("native", brokenWalls)), "");
}

TEST(house, theInterfaceKnowsNoSubject) {
  EXPECT_EQ(lines(inAllSources("native/windows/src/ui", namedSubjects)), "");
}

TEST(house, suitesBearTheirFilesName) {
  EXPECT_EQ(lines(inAllSources("tests", strangeSuites)), "");
}

TEST(house, wrongIncludesAreSeen) {
  const struct {
    const char* path;
    const char* include;
    bool wrong;
  } rows[] = {
      {"native/core/src/ride/ride.cpp", "<chrono>", true},
      {"native/core/src/ride/ride.cpp", "<sys/socket.h>", true},
      {"native/core/src/ride/ride.cpp", "\"../../../platform/include/platform/clock.h\"", true},
      {"native/core/src/ride/ride.cpp", "<zlib.h>", false},
      {"native/core/include/pv/ride/zip.h", "<zlib.h>", true},
      {"native/core/src/base/parallel.cpp", "<thread>", false},
      {"native/core/src/base/parallel.cpp", "<chrono>", true},
      {"native/platform/include/platform/gpu.h", "<vulkan/vulkan.h>", true},
      {"native/platform/include/platform/gpu.h", "\"pv/ride/ride.h\"", true},
      {"native/platform/include/platform/gpu.h", "\"pv/math/vector.h\"", false},
      {"native/platform/src/gpu/device.cpp", "<vulkan/vulkan.h>", false},
      {"native/windows/src/program/frame.cpp", "<unistd.h>", true},
  };
  for (const auto& row : rows) {
    // The include stands on the second line, indented and with a comment behind it. This tries the
    // blanks the pattern allows and makes ":2: " the place that each report must name.
    std::istringstream file(std::string("\n  #include ") + row.include + "  // why\n");
    const auto broken = brokenWalls(row.path, file);
    // Only whether something was found is compared here; how many rules were broken doesn't
    // matter.
    EXPECT_EQ(!broken.empty(), row.wrong) << row.path << " " << row.include;
    for (const std::string& text : broken)
      EXPECT_TRUE(text.starts_with(std::string(row.path) + ":2: ")) << text;
  }
}

}  // namespace
