#include <algorithm>
#include <iterator>

#include "pv/base/file.h"
#include "pv/base/sha256.h"
#include "pv/world/cache.h"
#include "pv/world/world_id.h"

namespace pv {

bool climbsOut(std::string_view serverPath) {
  for (std::size_t start = 0; start <= serverPath.size();) {
    const std::size_t end = std::min(serverPath.find_first_of("/\\", start), serverPath.size());
    if (serverPath.substr(start, end - start) == "..") return true;
    start = end + 1;
  }
  return false;
}

std::string cachePath(std::string_view cacheRoot, std::string_view serverPath) {
  if (climbsOut(serverPath)) return {};
  std::string name(serverPath);
  for (char& c : name)
    if (std::string_view("\"*:<>?|\\").find(c) != std::string_view::npos) c = '_';
  return joinPath(cacheRoot, name);
}

std::string worldOfDocument(std::string_view serverPath) {
  constexpr std::string_view worlds = "/worlds/";
  if (!serverPath.starts_with(worlds) || !serverPath.ends_with(".json")) return {};
  const std::string_view rest = serverPath.substr(worlds.size());
  const std::string_view id = rest.substr(0, rest.find('/'));
  return isWorldId(id) && rest.rfind('/') == id.size() ? std::string(id) : "";
}

std::string newerPath(std::string_view cacheRoot, std::string_view serverPath) {
  const std::string path = cachePath(cacheRoot, serverPath);
  return joinPath(parentFolder(path), "newer", fileName(path));
}

std::string urlKey(std::string_view serverPath) {
  return sha256Hex(serverPath.data(), serverPath.size()).substr(0, 24);
}

std::string partialPath(std::string_view cacheRoot, std::string_view serverPath) {
  return joinPath(cacheRoot, "partial", urlKey(serverPath));
}

bool isSharedPath(std::string_view serverPath) {
  constexpr std::string_view folders[] = {"/textures/", "/assets/", "/terrain/", "/landcover/", "/basis/"};
  return serverPath.find("..") == std::string_view::npos && serverPath.find('\\') == std::string_view::npos &&
         std::any_of(std::begin(folders), std::end(folders), [&](std::string_view folder) {
           return serverPath.starts_with(folder) && serverPath.size() > folder.size();
         });
}

}  // namespace pv
