#pragma once
#include <cstdint>
#include <set>
#include <string>
#include <string_view>
#include <vector>

// Where downloads are kept, and what may be thrown away. The cache's root mirrors the content server:
// "/worlds/a/world.bin" lies at ROOT/worlds/a/world.bin, its unfinished download at ROOT/partial/KEY.
namespace pv {

// "" for a server path that climbs out of its folder.
std::string cachePath(std::string_view cacheRoot, std::string_view serverPath);
// A world's manifest, look and route: the id in "/worlds/ID/FILE.json", else "". They are of one version, and those of a
// newer one wait below the world's folder until all of it is here.
std::string worldOfDocument(std::string_view serverPath);
std::string newerPath(std::string_view cacheRoot, std::string_view serverPath);
bool climbsOut(std::string_view serverPath);  // has a ".." between its separators

std::string urlKey(std::string_view serverPath);
std::string partialPath(std::string_view cacheRoot, std::string_view serverPath);

// A file that several worlds may use.
bool isSharedPath(std::string_view serverPath);

struct CachedWorld {
  std::string id, name;
  std::int64_t ownBytes = 0;
  std::int64_t exclusiveSharedBytes = 0;  // shared files that no other cached world uses
  std::int64_t packageBytes = 0;          // above 0: it is downloaded, not only begun
};

struct WorldManifest;

struct SweepResult {
  std::int64_t bytesFreed = 0;
  std::int32_t filesRemoved = 0;
  std::vector<std::string> removedWorlds;
};

struct SweepRequest {
  std::vector<std::string> worlds;          // to be removed
  bool prune = false;                       // and all that no remaining world needs
  std::set<std::string> partialKeysToKeep;  // downloads under way
};

std::int64_t folderBytes(const std::string& path);  // of all files below it; links are not followed

// The worlds in one cache folder. Reads the disk with every call and keeps nothing.
struct WorldCache {
  std::string root;
  std::string textureCacheDir;  // textures made from pictures, named by their digests; may be empty

  std::vector<std::string> cachedWorlds() const;
  std::vector<CachedWorld> inventory() const;
  std::int64_t packageBytes(const std::string& id) const;
  SweepResult sweep(const SweepRequest& request) const;
  // Those of other versions than the manifest's.
  void removeOtherPackages(const std::string& id, const WorldManifest& manifest) const;
};

}  // namespace pv
