/*
 * Compiles the program's shaders and reports how that went. With --all, makeAll fills a folder
 * with every entry for each kind of world, in parallel, and then with the canvas shaders.
 * Otherwise the entries are compiled one after another through a cache, each with its time, and
 * are written as .spv files if --out is given. One failure makes the result 1, but the others are
 * still tried.
 */
#include <atomic>
#include <cstdio>

#include "picture/shader_facts.h"
#include "picture/shader_library.h"
#include "platform/clock.h"
#include "platform/folders.h"
#include "pv/base/file.h"
#include "pv/base/parallel.h"
#include "shared/command.h"

namespace {

// All that a program may ask for, so that it compiles nothing: for cards, and for each kind of world that a processor
// draws.
bool makeAll(const std::string& folder) {
  std::vector<std::string> kinds = {""};
  for (const pvw::ShaderFacts& facts : pvw::factsOfUsualWorlds()) kinds.push_back(facts.text());
  pvw::RenderLog log;
  // This library serves only to list the entries; the jobs below make their own.
  const std::vector<pvw::ShaderEntry> entries = pvw::ShaderLibrary(log).entries();
  const std::vector<platform::ShaderSource> canvas = platform::canvasShaders();
  // Atomic because jobs on several threads may clear it.
  std::atomic<bool> all = true;
  // One index runs over all pairs of kind and entry: with 10 entries, 23 means kind 2 and entry 3.
  pv::parallelFor(static_cast<int>(kinds.size() * entries.size()), [&](int i) {
    const auto at = static_cast<std::size_t>(i);
    const pvw::ShaderEntry& entry = entries[at % entries.size()];
    // Each job has its own log and library, because facts differ from job to job and the messages
    // must not mix.
    pvw::RenderLog ownLog;
    pvw::ShaderLibrary library(ownLog);
    library.facts = kinds[at / entries.size()];
    library.cacheFolder = folder;
    platform::ShaderCode code;
    if (library.compile(entry.file, entry.name, entry.stage, code)) return;
    all = false;
    std::fprintf(stderr, "%s\n", ownLog.errors.back().c_str());
  });
  // These do not come from the library's entries, so they are compiled and kept one by one here.
  for (const platform::ShaderSource& source : canvas) {
    const platform::CompiledShader made =
        platform::compileShader(source.text, source.name, source.entry, source.stage);
    if (made.ok)
      platform::keepShader(folder, platform::shaderFileName(source), made.code);
    else
      std::fprintf(stderr, "%s\n", made.messages.c_str());
    all = all && made.ok;
  }
  return all;
}

}  // namespace

int shadersCommand(tools::Arguments& arguments) {
  if (const auto folder = arguments.option("--all")) return makeAll(*folder) ? 0 : 1;
  pvw::RenderLog log;
  pvw::ShaderLibrary library(log);
  library.folder = arguments.option("--shaders").value_or("");
  library.cacheFolder = arguments.option("--cache").value_or(
      pv::joinPath(platform::dataRoot(), "PelvantirData", "cache", "shaders"));
  const std::string out = arguments.option("--out").value_or("");
  bool all = true;
  for (const pvw::ShaderEntry& entry : library.entries()) {
    // Compared with the count after compiling: if it has grown, the code came from the cache.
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
      // The write stands before &&, so it happens even when an earlier shader has failed. The size
      // is in bytes, hence the factor.
      all = pv::writeFile(path, code.data(), code.size() * sizeof(code[0])) && all;
    }
    all = ok && all;
  }
  if (!library.messages().empty()) std::fprintf(stderr, "%s", library.messages().c_str());
  return all ? 0 : 1;
}
