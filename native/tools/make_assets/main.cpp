#include <cstdio>
#include <exception>
#include <string>
#include <string_view>
#include <vector>

#include "pv/base/parallel.h"

#define CONTENT(name) void name(const std::string& folder);
#define PROGRAM(name) CONTENT(name)
#include "make_assets/parts.inc"
#undef CONTENT
#undef PROGRAM

void makeIcon(const std::string& file);
void makeStars(const std::string& source, const std::string& file);

namespace {
using Make = void (*)(const std::string&);

const std::vector<Make> content = {
#define CONTENT(name) name,
#define PROGRAM(name)
#include "make_assets/parts.inc"
#undef CONTENT
#undef PROGRAM
};
const std::vector<Make> program = {
#define CONTENT(name)
#define PROGRAM(name) name,
#include "make_assets/parts.inc"
#undef CONTENT
#undef PROGRAM
};

void makeAll(const std::vector<Make>& parts, const std::string& folder) {
  pv::parallelFor(static_cast<int>(parts.size()), [&](int i) { parts[static_cast<std::size_t>(i)](folder); });
}

int usage() {
  std::fprintf(stderr,
               "usage: make_assets content DIR   what worlds share, laid out as on the server\n"
               "       make_assets program DIR   the models and pictures beside the program\n"
               "       make_assets icon FILE.png\n"
               "       make_assets stars CATALOGUE.json FILE.bin\n");
  return 64;
}
}  // namespace

int main(int count, char** words) {
  const std::string_view what = count > 1 ? words[1] : "";
  try {
    if (what == "stars" && count == 4) {
      makeStars(words[2], words[3]);
    } else if (count != 3) {
      return usage();
    } else if (what == "content") {
      makeAll(content, words[2]);
    } else if (what == "program") {
      makeAll(program, words[2]);
    } else if (what == "icon") {
      makeIcon(words[2]);
    } else {
      return usage();
    }
  } catch (const std::exception& error) {
    std::fprintf(stderr, "make_assets: %s\n", error.what());
    return 1;
  }
  return 0;
}
