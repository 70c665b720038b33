#include <cstdio>

#include "picture/shader_library.h"
#include "platform/clock.h"
#include "platform/folders.h"
#include "pv/base/file.h"
#include "shared/command.h"

int shadersCommand(tools::Arguments& arguments) {
  pvw::RenderLog log;
  pvw::ShaderLibrary library(log);
  library.folder = arguments.option("--shaders").value_or("");
  library.cacheFolder = arguments.option("--cache").value_or(
      pv::joinPath(platform::dataRoot(), "PelvantirData", "cache", "shaders"));
  const std::string out = arguments.option("--out").value_or("");
  bool all = true;
  for (const pvw::ShaderEntry& entry : library.entries()) {
    const int hits = library.cacheHits();
    const double begin = platform::nowSeconds();
    platform::ShaderCode code;
    const bool ok = library.compile(entry.file, entry.name, entry.stage, code);
    std::printf("%-14s %-18s %7.1f ms  %s\n", entry.file.c_str(), entry.name.c_str(),
                (platform::nowSeconds() - begin) * 1000,
                !ok                          ? "FAILED"
                : library.cacheHits() > hits ? "from the cache"
                                             : "compiled");
    if (ok && !out.empty()) {
      const std::string path = pv::joinPath(out, entry.name + ".spv");
      pv::makeParentDirs(path);
      all = pv::writeFile(path, code.data(), code.size() * sizeof(code[0])) && all;
    }
    all = ok && all;
  }
  if (!library.messages().empty()) std::fprintf(stderr, "%s", library.messages().c_str());
  return all ? 0 : 1;
}
