#include "worlds/world_folders.h"

#include "platform/folders.h"
#include "pv/base/file.h"
#include "toolbox/options.h"

namespace pvw {

std::string cacheRoot(const Options& options) {
  return options.cacheDir.empty() ? pv::joinPath(platform::dataRoot(), "PelvantirData/cache")
                                  : options.cacheDir;
}

std::string contentFolder() {
  return pv::joinPath(platform::exeDir(), "content");
}

std::string looksFolder(const Options& options) {
  return options.looksDir.empty() ? pv::joinPath(platform::exeDir(), "looks") : options.looksDir;
}

}  // namespace pvw
