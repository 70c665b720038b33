#include "pv/world/world_documents.h"

#include "pv/base/file.h"
#include "pv/world/files.h"

namespace pv {

namespace {

PackageEntry readPackage(const Json& item) {
  PackageEntry entry;
  entry.name = jsonStringOr(item.get("name"), "");
  entry.url = jsonStringOr(item.get("url"), "");
  entry.sha256 = jsonStringOr(item.get("sha256"), "");
  entry.layer = jsonStringOr(item.get("layer"), "");
  entry.bytes = item.get("bytes").asInt().value_or(0);
  return entry;
}

}  // namespace

WorldManifest readManifest(const Json& document) {
  WorldManifest manifest;
  manifest.id = jsonStringOr(document.get("id"), "");
  manifest.name = jsonStringOr(document.get("name"), "");
  manifest.version = jsonStringOr(document.get("version"), manifest.version);
  manifest.required = document.get("requires");
  for (const Json& item : document.get("packages").items()) manifest.packages.push_back(readPackage(item));
  for (const Json& item : document.get("shared").items()) {
    std::string path = jsonStringOr(item.type() == Json::Object ? item.get("url") : item, "");
    if (!path.empty()) manifest.shared.push_back(std::move(path));
  }
  return manifest;
}

std::string worldPath(std::string_view id, std::string_view file) {
  return std::string("/worlds/").append(id).append("/").append(file);
}

WorldLook findLook(Files& files, const std::string& looksFolder, std::string_view id,
                   std::string_view fetchedSource) {
  Json published = readJsonFile(files, worldPath(id, "look.json"), true);
  if (jsonStringOr(published.get("format"), "") == "pelvantir-look/1") {
    return {std::move(published), std::string(fetchedSource)};
  }
  return {readJsonFile(joinPath(looksFolder, std::string(id) + ".json")), "bundled"};
}

}  // namespace pv
