#include "pv/world/files.h"

#include "pv/base/file.h"

namespace pv {

std::optional<std::string> FolderFiles::fetch(const std::string& serverPath, bool) {
  std::string path = joinPath(root_, serverPath);
  if (isFile(path)) return path;
  lastError = "no such file";
  return std::nullopt;
}

Json readJsonFile(Files& files, const std::string& serverPath, bool refresh) {
  return readFetched(files, serverPath, refresh, [](const std::string& path) { return readJsonFile(path); });
}

Json readJsonFile(const std::string& path) {
  Bytes bytes;
  if (!readFile(path, bytes)) return Json();
  return Json::parse(bytes.data(), bytes.size());
}

bool writeJsonAtomically(const std::string& path, const Json& document) {
  return writeFileAtomically(path, document.dump());
}

}  // namespace pv
