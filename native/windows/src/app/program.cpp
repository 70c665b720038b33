/*
 * Answers --version, wherever it stands among the arguments, with the version and 0; otherwise
 * prints the usage and returns 64.
 */
#include "app/program.h"

#include <cstdio>

#include "platform/process.h"
#include "pv/base/version.h"

namespace pvw {

int runProgram() {
  for (const std::string& argument : platform::arguments()) {
    if (argument != "--version") continue;
    std::printf("%s\n\n", pv::appVersion);
    return 0;
  }
  std::fprintf(stderr, "usage: pelvantir --version\n");
  return 64;
}

}  // namespace pvw
