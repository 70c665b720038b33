/*
 * Turns a failed write into a sentence for the user. writeProblem goes by errno, so it has to be
 * called before anything else can change it.
 */
#include "pv/base/file_problem.h"

#include <cerrno>
#include <filesystem>

#include "pv/base/file.h"

namespace pv {

bool isAbsent(const std::string& path) {
  std::error_code ignored;
  // The link itself is looked at, so one that leads nowhere still counts as present.
  return std::filesystem::symlink_status(path, ignored).type() == std::filesystem::file_type::not_found;
}

std::string writeProblem(const std::string& path) {
  // Kept first, since isFile below may change errno.
  const int reason = errno;
  // Climbs towards the root to find the file that stands in the way.
  for (std::string folder = parentFolder(path); reason == ENOTDIR && !folder.empty();
       folder = parentFolder(folder))
    if (isFile(folder)) return "A file named “" + fileName(folder) + "” is where a folder should be.";
  switch (reason) {
    case ENOSPC:
    case EDQUOT:
    case EFBIG:
      return "The disk is full.";
    case EROFS:
    case EACCES:
    case EPERM:
      return "Pelvantir may not write to " + parentFolder(path) + ".";
    case EISDIR:
      return "A folder named “" + fileName(path) + "” is where a file should be.";
    default:
      return "The disk does not take it.";
  }
}

}  // namespace pv
