#include "toolbox/self_check.h"

#include "pv/base/file.h"
#include "toolbox/errors.h"

namespace pvw {

int finishCheck(const std::string& path, pv::Json result, bool passed) {
  result.set("ok", passed);
  pv::makeParentDirs(path);
  const bool ok = pv::writeFile(path, result.dump(2)) && passed;
  say((ok ? "check passed: " : "check FAILED: ") + path);
  return ok ? 0 : 1;
}

}  // namespace pvw
