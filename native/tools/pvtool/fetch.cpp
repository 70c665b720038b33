/*
 * Fetches the named packages through a store and prints the resulting file of each to standard
 * output, between the progress lines. Events and errors go to standard error.
 */
#include <cstdio>

#include "shared/command.h"
#include "worlds/store/store.h"

int fetchCommand(tools::Arguments& arguments) {
  pvw::Store store(arguments.option("--base").value_or(""),
                   arguments.option("--cache").value_or("out/cache"));
  store.offline = arguments.flag("--offline");
  store.onEvent = [](const std::string& name, const pv::Json& fields) {
    std::fprintf(stderr, "%s %s\n", name.c_str(), fields.dump().c_str());
  };
  pvw::Store::Fetch how;
  how.refresh = arguments.flag("--refresh");
  how.sha256 = arguments.option("--sha256").value_or("");
  how.progress = [](std::int64_t done, std::int64_t total) {
    std::printf("%lld of %lld bytes\n", static_cast<long long>(done), static_cast<long long>(total));
    std::fflush(stdout);
  };
  int code = 0;
  // A path that fails makes the exit code 1, but the loop goes on with the next one.
  while (const auto path = arguments.next()) {
    if (const auto file = store.fetchPackage(*path, how)) {
      std::printf("%s\n", file->c_str());
    } else {
      std::fprintf(stderr, "%s\n", store.lastError.c_str());
      code = 1;
    }
  }
  return code;
}
