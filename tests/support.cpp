/*
 * Gives tests their folders, a throw-away home, shell commands and seeds; the home is set in the
 * environment of the process, so what run() starts while it lives inherits it.
 */
#include "support.h"

#include <array>
#include <cstdio>
#include <cstdlib>
#include <filesystem>

namespace support {

std::string fixture(const std::string& name) {
  return sourceFolder() + "/tests/fixtures/" + name;
}
std::string sourceFolder() {
  return SOURCE_FOLDER;
}
std::string programFolder() {
  return PROGRAM_FOLDER;
}

TemporaryHome::TemporaryHome() {
  std::string pattern = (std::filesystem::temp_directory_path() / "pelvantir-test-XXXXXX").string();
  // mkdtemp writes the name it chose over the six X, so pattern is the real path only after this
  // call.
  if (!mkdtemp(pattern.data())) throw std::runtime_error("no temporary folder");
  path_ = pattern;
  setenv("PELVANTIR_HOME", path_.c_str(), 1);
}

TemporaryHome::~TemporaryHome() {
  unsetenv("PELVANTIR_HOME");
  // With an error code remove_all reports instead of throwing, which in a destructor would end the
  // process.
  std::error_code ignored;
  std::filesystem::remove_all(path_, ignored);
}

Finished run(const std::string& command) {
  Finished result;
  std::FILE* pipe = popen((command + " 2>&1").c_str(), "r");
  if (!pipe) return result;
  std::array<char, 4096> piece;
  while (std::size_t count = std::fread(piece.data(), 1, piece.size(), pipe))
    result.output.append(piece.data(), count);
  const int status = pclose(pipe);
  // A shell ended by a signal has no exit code: that gives -1, like a pipe that didn't open.
  result.code = WIFEXITED(status) ? WEXITSTATUS(status) : -1;
  return result;
}

std::vector<unsigned> seeds(unsigned everyDay) {
  unsigned first = 1, last = everyDay;
  // "5-8" gives 5, 6, 7, 8 whatever everyDay is; without the variable an everyDay of 3 gives 1, 2,
  // 3.
  if (const char* given = std::getenv("PELVANTIR_SEEDS");
      given && std::sscanf(given, "%u-%u", &first, &last) != 2)
    throw std::runtime_error("PELVANTIR_SEEDS: FIRST-LAST");
  std::vector<unsigned> seeds;
  for (unsigned seed = first; seed <= last; ++seed) seeds.push_back(seed);
  return seeds;
}

}  // namespace support
