/*
 * Lists the worlds in a cache folder with their sizes and, when asked, first removes named worlds
 * or prunes.
 */
#include "pv/world/cache.h"

#include <cstdio>

#include "pv/base/file.h"
#include "shared/command.h"

namespace {

// Millions of bytes, not units of 1024 times 1024.
double megabytes(std::int64_t bytes) {
  return static_cast<double>(bytes) / 1e6;
}

}  // namespace

int cacheCommand(tools::Arguments& arguments) {
  pv::SweepRequest request;
  request.prune = arguments.flag("--prune");
  while (const auto id = arguments.option("--remove")) request.worlds.push_back(*id);
  const auto root = arguments.next();
  if (!root) {
    std::fprintf(stderr, "which folder?\n");
    return 64;
  }
  const pv::WorldCache cache{*root, pv::joinPath(*root, "bc")};
  // Without either option nothing is swept and the command only lists.
  if (request.prune || !request.worlds.empty()) {
    const pv::SweepResult swept = cache.sweep(request);
    for (const std::string& id : swept.removedWorlds) std::printf("removed %s\n", id.c_str());
    std::printf("freed %.1f MB in %d files\n", megabytes(swept.bytesFreed), swept.filesRemoved);
  }
  // Read after the sweep, so the list shows what is left. A world with no package bytes is marked
  // as not complete.
  for (const pv::CachedWorld& world : cache.inventory())
    std::printf("%10.1f MB  + %.1f MB shared  %-28s %s%s\n", megabytes(world.ownBytes),
                megabytes(world.exclusiveSharedBytes), world.id.c_str(), world.name.c_str(),
                world.packageBytes > 0 ? "" : " (not complete)");
  return 0;
}
