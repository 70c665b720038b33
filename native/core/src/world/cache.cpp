/*
 * Measures what cached worlds take up on disk and removes what is no longer wanted. A world has a
 * folder of its own, partial downloads found by the URLs of its packages, and shared files that
 * other worlds may name too. Its manifests are what ties these together, so they are read before
 * anything of the world is deleted. A sweep first gathers what the remaining worlds need, then
 * removes the leaving ones, and last the shared files that nobody needs.
 */
#include "pv/world/cache.h"

#include <algorithm>
#include <filesystem>
#include <map>

#include "pv/base/file.h"
#include "pv/base/sha256.h"
#include "pv/world/files.h"
#include "pv/world/world_documents.h"
#include "pv/world/world_id.h"

namespace pv {
namespace {

namespace fs = std::filesystem;

// Walked only when pruning. Without it, shared files are found through the manifests of the
// leaving worlds.
constexpr const char* sharedFolders[] = {"textures", "assets", "terrain", "landcover", "basis"};
// The empty one stands for the download itself, the only one that hasPartial looks for.
constexpr const char* partialSuffixes[] = {"", ".map", ".total"};

// Calls visit with the path of every file below folder. Ends quietly where the disk does.
template <typename Visit>
void eachFile(const std::string& folder, Visit visit) {
  std::error_code error;
  // The error codes keep the iterator from throwing. It does not enter linked folders, and the
  // test below leaves out linked files, which is_regular_file alone would follow.
  for (auto it = fs::recursive_directory_iterator(folder, error); !error && it != fs::end(it);
       it.increment(error)) {
    std::error_code ignored;
    if (it->is_regular_file(ignored) && !it->is_symlink(ignored)) visit(it->path().string());
  }
}

std::int64_t fileBytes(const std::string& path) {
  // A negative answer from fileSize counts as 0, so it can't lower a sum.
  return std::max<std::int64_t>(fileSize(path), 0);
}

// A link may lead anywhere: what lies behind it is not the cache's.
bool isOwnFolder(const std::string& path) {
  std::error_code error;
  // symlink_status looks at the link itself, where status would report the folder behind it.
  return fs::symlink_status(path, error).type() == fs::file_type::directory;
}

// With what a newer version that is being fetched needs besides.
WorldManifest manifestOf(const WorldCache& cache, const std::string& id) {
  const std::string path = worldPath(id, "manifest.json");
  WorldManifest manifest = readManifest(readJsonFile(cachePath(cache.root, path)));
  const WorldManifest newer = readManifest(readJsonFile(newerPath(cache.root, path)));
  // The lists are simply joined. A shared path that stands in both counts once, because sharedOf
  // returns a set.
  manifest.packages.insert(manifest.packages.end(), newer.packages.begin(), newer.packages.end());
  manifest.shared.insert(manifest.shared.end(), newer.shared.begin(), newer.shared.end());
  return manifest;
}

// These paths come from a file and may end in removeShared, so any that isSharedPath refuses are
// dropped here.
std::set<std::string> sharedOf(const WorldManifest& manifest) {
  std::set<std::string> paths;
  for (const std::string& path : manifest.shared)
    if (isSharedPath(path)) paths.insert(path);
  return paths;
}

std::int64_t partialBytes(const WorldCache& cache, const WorldManifest& manifest) {
  std::int64_t bytes = 0;
  for (const PackageEntry& package : manifest.packages)
    for (const char* suffix : partialSuffixes)
      if (!package.url.empty()) bytes += fileBytes(partialPath(cache.root, package.url) + suffix);
  return bytes;
}

bool hasPartial(const WorldCache& cache, const WorldManifest& manifest) {
  return std::any_of(manifest.packages.begin(), manifest.packages.end(), [&](const PackageEntry& package) {
    return !package.url.empty() && isFile(partialPath(cache.root, package.url));
  });
}

// One sweep: removes files and adds up what that freed.
class Sweep {
 public:
  Sweep(const WorldCache& cache, const SweepRequest& request) : cache_(cache), request_(request) {}

  SweepResult run() {
    // The ids become folder names, so anything that is not a world id is ignored.
    std::set<std::string> leaving;
    for (const std::string& id : request_.worlds)
      if (isWorldId(id)) leaving.insert(id);
    if (leaving.empty() && !request_.prune) return {};

    // Has to be complete before the first removal. If A leaves with x and y while B stays and
    // needs y, only x may go.
    std::set<std::string> needed;
    for (const std::string& id : cache_.cachedWorlds())
      if (!leaving.count(id)) needed.merge(sharedOf(manifestOf(cache_, id)));

    std::set<std::string> unused;
    for (const std::string& id : leaving) {
      // Read before removeWorld, as it is the only way to the world's shared files and partial
      // downloads.
      const WorldManifest manifest = manifestOf(cache_, id);
      unused.merge(sharedOf(manifest));
      removePartials(manifest);
      removeWorld(id);
    }
    if (request_.prune) {
      // Adds every shared file on disk, so files that no manifest names go as well. What the
      // remaining worlds need is still held back below.
      unused.merge(sharedOnDisk());
      prunePartials();
    }
    for (const std::string& path : unused)
      if (!needed.count(path)) removeShared(joinPath(cache_.root, path));
    // Gives the result away, so a Sweep is good for one run.
    return std::move(result_);
  }

 private:
  void remove(const std::string& path) {
    // The size must be taken while the file is there. It counts only if the removal succeeds.
    const std::int64_t bytes = fileBytes(path);
    if (!isFile(path) || !removeFile(path)) return;
    result_.bytesFreed += bytes;
    ++result_.filesRemoved;
  }

  void removePartials(const WorldManifest& manifest) {
    for (const PackageEntry& package : manifest.packages) {
      // A key to keep protects the download together with its companion files, even when its world
      // leaves.
      if (package.url.empty() || request_.partialKeysToKeep.count(urlKey(package.url))) continue;
      for (const char* suffix : partialSuffixes) remove(partialPath(cache_.root, package.url) + suffix);
    }
  }

  void removeWorld(const std::string& id) {
    const std::string folder = joinPath(cache_.root, "worlds", id);
    if (!isOwnFolder(folder)) return;
    // Measured first, since nothing is left to measure afterwards. The world is reported as
    // removed only when the whole folder went without an error.
    const std::int64_t bytes = folderBytes(folder);
    std::error_code error;
    const std::uintmax_t removed = fs::remove_all(folder, error);
    if (error) return;
    result_.bytesFreed += bytes;
    result_.filesRemoved += static_cast<std::int32_t>(removed);
    result_.removedWorlds.push_back(id);
  }

  std::set<std::string> sharedOnDisk() const {
    std::set<std::string> paths;
    for (const char* folder : sharedFolders)
      if (const std::string full = joinPath(cache_.root, folder); isOwnFolder(full))
        eachFile(full, [&](const std::string& file) {
          // Brings the path into the form that manifests use, so that the sets can be compared:
          // with the root "/c", "/c/textures/a.jpg" becomes "/textures/a.jpg".
          std::string path = "/" + file.substr(withTrailingSlash(cache_.root).size());
          if (isSharedPath(path)) paths.insert(std::move(path));
        });
    return paths;
  }

  void prunePartials() {
    const std::string folder = joinPath(cache_.root, "partial");
    for (const FolderEntry& entry : listFolder(folder))
      if (!entry.folder && !request_.partialKeysToKeep.count(entry.name.substr(0, 24)))
        remove(joinPath(folder, entry.name));
  }

  void removeShared(const std::string& path) {
    // Copies in the texture cache are named after the digest of the source's content, so it has to
    // be computed before the source is removed. It stays empty for files that are not images, and
    // then the texture cache is left alone.
    std::string digest;
    if (!cache_.textureCacheDir.empty())
      for (const char* extension : {".jpg", ".jpeg", ".png", ".webp"})
        if (path.ends_with(extension)) digest = sha256FileHex(path);
    remove(path);
    if (digest.empty()) return;
    for (const FolderEntry& entry : listFolder(cache_.textureCacheDir))
      if (entry.name.starts_with(digest + "-")) remove(joinPath(cache_.textureCacheDir, entry.name));
  }

  const WorldCache& cache_;
  const SweepRequest& request_;
  SweepResult result_;
};

}  // namespace

std::int64_t folderBytes(const std::string& path) {
  std::int64_t bytes = 0;
  eachFile(path, [&](const std::string& file) { bytes += fileBytes(file); });
  return bytes;
}

std::int64_t WorldCache::packageBytes(const std::string& id) const {
  const std::string folder = joinPath(root, "worlds", id);
  std::int64_t bytes = 0;
  if (isOwnFolder(folder))
    eachFile(folder, [&](const std::string& file) {
      if (file.ends_with(".bin")) bytes += fileBytes(file);
    });
  return bytes;
}

std::vector<std::string> WorldCache::cachedWorlds() const {
  std::vector<std::string> ids;
  for (const FolderEntry& entry : listFolder(joinPath(root, "worlds"))) {
    if (!entry.folder || !isWorldId(entry.name)) continue;
    // A folder that holds only a manifest does not count as cached: there must be package bytes or
    // a download under way.
    if (packageBytes(entry.name) > 0 || hasPartial(*this, manifestOf(*this, entry.name)))
      ids.push_back(entry.name);
  }
  return ids;
}

std::vector<CachedWorld> WorldCache::inventory() const {
  const std::vector<std::string> ids = cachedWorlds();
  std::vector<WorldManifest> manifests;
  // Counted over all worlds before any size is added up. If A names x and y and B names y, then x
  // is exclusive to A and y to neither.
  std::map<std::string, int> users;
  for (const std::string& id : ids) {
    manifests.push_back(manifestOf(*this, id));
    for (const std::string& path : sharedOf(manifests.back())) ++users[path];
  }

  std::vector<CachedWorld> worlds;
  for (std::size_t i = 0; i < ids.size(); ++i) {
    CachedWorld world{ids[i], manifests[i].name};
    // The partial downloads lie outside the world's folder and are added to it here.
    world.ownBytes = folderBytes(joinPath(root, "worlds", ids[i])) + partialBytes(*this, manifests[i]);
    for (const std::string& path : sharedOf(manifests[i]))
      if (users[path] == 1) world.exclusiveSharedBytes += fileBytes(joinPath(root, path));
    world.packageBytes = packageBytes(ids[i]);
    worlds.push_back(std::move(world));
  }
  return worlds;
}

void WorldCache::removeOtherPackages(const std::string& id, const WorldManifest& manifest) const {
  if (!isWorldId(id)) return;
  // Files are gathered first and removed later, so the folder does not change under the iterator.
  // Paths are normalised so that two spellings of one file compare equal.
  std::set<fs::path> named, others;
  for (const PackageEntry& package : manifest.packages)
    named.insert(fs::path(cachePath(root, package.url)).lexically_normal());
  if (const std::string folder = joinPath(root, "worlds", id); isOwnFolder(folder))
    eachFile(folder, [&](const std::string& file) {
      if (const fs::path path = fs::path(file).lexically_normal();
          file.ends_with(".bin") && !named.contains(path))
        others.insert(path);
    });
  for (const fs::path& path : others) {
    std::error_code ignored;
    fs::remove(path, ignored);
    fs::remove(path.parent_path(), ignored);  // when nothing else lies there
  }
}

SweepResult WorldCache::sweep(const SweepRequest& request) const {
  return Sweep(*this, request).run();
}

}  // namespace pv
