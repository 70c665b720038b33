/*
 * Answers what lies at a path, lists folders, and makes, renames and removes entries, with a
 * system call or two behind each answer. Failure shows as false, -1 or an empty list;
 * makeParentDirs alone reports nothing, so a later open has to show whether the folders are there.
 */
#include <dirent.h>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>

#include "pv/base/file.h"

namespace pv {

bool isFile(const std::string& path) { return fileSize(path) >= 0; }

bool isFolder(const std::string& path) {
  struct stat status;
  return stat(path.c_str(), &status) == 0 && S_ISDIR(status.st_mode);
}

// An empty file gives 0 and so still counts for isFile; -1 stands for a folder or a path that stat
// cannot reach.
std::int64_t fileSize(const std::string& path) {
  struct stat status;
  return stat(path.c_str(), &status) == 0 && !S_ISDIR(status.st_mode) ? status.st_size : -1;
}

std::vector<FolderEntry> listFolder(const std::string& path) {
  std::vector<FolderEntry> entries;
  DIR* const folder = opendir(path.c_str());
  if (!folder) return entries;
  while (const dirent* entry = readdir(folder)) {
    const std::string_view name = entry->d_name;
    struct stat status;
    if (name == "." || name == ".." || fstatat(dirfd(folder), entry->d_name, &status, 0) != 0) continue;
    const bool isDirectory = S_ISDIR(status.st_mode);
    // Times are in milliseconds: 5 s and 250,000,000 ns give 5250. Folders get size 0.
    entries.push_back({std::string(name), isDirectory, isDirectory ? 0 : status.st_size,
                       status.st_mtim.tv_sec * std::int64_t{1000} + status.st_mtim.tv_nsec / 1000000});
  }
  closedir(folder);
  std::sort(entries.begin(), entries.end(), [](const auto& a, const auto& b) { return a.name < b.name; });
  return entries;
}

void makeParentDirs(const std::string& path) {
  // A path without a slash after its first character makes no folder.
  for (std::size_t i = path.find('/', 1); i != std::string::npos; i = path.find('/', i + 1)) {
    mkdir(path.substr(0, i).c_str(), 0777);
  }
}

bool renameFile(const std::string& from, const std::string& to) { return std::rename(from.c_str(), to.c_str()) == 0; }
bool removeFile(const std::string& path) { return unlink(path.c_str()) == 0; }
bool removeEmptyFolder(const std::string& path) { return rmdir(path.c_str()) == 0; }

}  // namespace pv
