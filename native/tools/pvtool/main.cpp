#include <cstdio>
#include <string_view>

#include "platform/process.h"
#include "pv/base/text.h"
#include "shared/command.h"

// A line in commands.inc is a command: its function is NAMECommand, in the file of its area.
#define COMMAND(name, help) int name##Command(tools::Arguments&);
#include "commands.inc"
#undef COMMAND

namespace {
struct Row {
  std::string_view name;
  const char* help;
  tools::Command run;
};
const Row rows[] = {
#define COMMAND(name, help) {#name, help, name##Command},
#include "commands.inc"
#undef COMMAND
};

// A command's name may hold "-", a function's can't.
std::string asTyped(std::string_view name) {
  return pv::replaceAll(std::string(name), "_", "-");
}
}  // namespace

int main() {
  auto words = platform::arguments();
  if (!words.empty()) {
    for (const Row& row : rows) {
      if (words[0] != asTyped(row.name)) continue;
      tools::Arguments arguments({words.begin() + 1, words.end()});
      return row.run(arguments);
    }
  }
  std::fprintf(stderr, "usage: pvtool COMMAND …\n");
  for (const Row& row : rows) std::fprintf(stderr, "  %-12s %s\n", asTyped(row.name).c_str(), row.help);
  return words.empty() ? 0 : 64;
}
