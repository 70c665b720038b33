#include "platform/folders.h"

#include <pwd.h>
#include <sys/stat.h>
#include <unistd.h>

#include <climits>
#include <vector>

#include "platform/process.h"
#include "pv/base/file.h"

namespace platform {
namespace {

std::string withoutTrailingSlash(std::string path) {
  while (path.size() > 1 && path.back() == '/') path.pop_back();
  return path;
}

// A variable that names a folder. Relative paths count as unset: they would move with the working directory.
std::string folderFrom(const char* variable) {
  const std::string path = environment(variable).value_or("");
  return path.starts_with('/') ? withoutTrailingSlash(path) : "";
}

std::string homeFromUserDatabase() {
  std::vector<char> buffer(16384);
  passwd entry{};
  passwd* found = nullptr;
  if (getpwuid_r(getuid(), &entry, buffer.data(), buffer.size(), &found) != 0 || !found || !found->pw_dir)
    return "";
  return found->pw_dir[0] == '/' ? withoutTrailingSlash(found->pw_dir) : "";
}

std::string homeFolder() {
  if (std::string home = folderFrom("HOME"); !home.empty()) return home;
  if (std::string home = homeFromUserDatabase(); !home.empty()) return home;
  return exeDir();
}

// Everything below one folder, for tests, scripts and captures.
std::string ownHome() {
  return withoutTrailingSlash(environment("PELVANTIR_HOME").value_or(""));
}

// ownPart below PELVANTIR_HOME, else what the variable says, else homePart below the home folder.
std::string choose(const char* ownPart, const char* variable, const char* homePart) {
  if (const std::string own = ownHome(); !own.empty()) return pv::joinPath(own, ownPart);
  if (std::string path = folderFrom(variable); !path.empty()) return path;
  return pv::joinPath(homeFolder(), homePart);
}

}  // namespace

std::string exeDir() {
  char path[PATH_MAX];
  const ssize_t length = readlink("/proc/self/exe", path, sizeof path);
  if (length <= 0) return ".";
  const std::string folder = pv::parentFolder(std::string_view(path, static_cast<std::size_t>(length)));
  return folder.empty() ? "/" : folder;
}

std::string dataRoot() {
  return choose("data", "XDG_DATA_HOME", ".local/share");
}

std::string dataFolder() {
  return pv::joinPath(choose("config", "XDG_CONFIG_HOME", ".config"), "Pelvantir");
}

std::string runtimeDir() {
  // The last choice lies in the home folder and not in the temporary one, where anybody could have made it
  // first.
  const std::string path = choose("run", "XDG_RUNTIME_DIR", ".local/share/PelvantirData/run");
  pv::makeParentDirs(path);
  mkdir(path.c_str(), 0700);
  return path;
}

std::string tempDir() {
  if (const std::string own = ownHome(); !own.empty()) return pv::joinPath(own, "tmp");
  const std::string path = folderFrom("TMPDIR");
  return path.empty() ? "/tmp" : path;
}

}  // namespace platform
