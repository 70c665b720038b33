#pragma once
#include <cstddef>
#include <cstdint>
#include <cstdio>
#include <string>
#include <string_view>
#include <vector>

// Files and folders on disk, and the texts that name them. Paths are UTF-8 with "/" between their parts.
namespace pv {

using Bytes = std::vector<unsigned char>;

// --- names ---

// The only place that puts paths together. One "/" between the parts; "\" in the later ones becomes "/",
// because stored documents hold such paths.
template <typename... More>
std::string joinPath(std::string_view folder, std::string_view part, const More&... more);
std::string joinPath(std::string_view folder, std::string_view part);

// These take either separator, since paths in stored documents may hold both.
std::string fileName(std::string_view path);
std::string parentFolder(std::string_view path);   // without the separator, but "/" of "/name"; "" when none
std::string fileExtension(std::string_view path);  // lower case with its dot: ".gpx"; "" when there is none

std::string withTrailingSlash(std::string_view folder);

// --- whole files ---

// Null when the file cannot be opened. Folders are refused: they open for reading and have no sane size.
std::FILE* openFile(const std::string& path, const char* mode);
[[nodiscard]] bool readFile(const std::string& path, Bytes& bytes);
// Refuses a file above limit bytes before any memory is taken.
[[nodiscard]] bool readFileLimited(const std::string& path, std::size_t limit, Bytes& bytes);

// Overwrites in place, so a full disk leaves half a file: for caches and captures only.
[[nodiscard]] bool writeFile(const std::string& path, const void* bytes, std::size_t count);
[[nodiscard]] bool writeFile(const std::string& path, std::string_view text);

// For everything that the rider made: the old file stays whole until the new one is safely on disk. Makes
// missing parent folders and leaves nothing behind when it fails.
[[nodiscard]] bool writeFileAtomically(const std::string& path, const void* bytes, std::size_t count);
[[nodiscard]] bool writeFileAtomically(const std::string& path, std::string_view text);

// Renames a file that does not parse to a free name ending in ".bad". Answers the new name, "" on failure.
std::string moveAside(const std::string& path);

// --- folders ---

bool isFile(const std::string& path);
bool isFolder(const std::string& path);
std::int64_t fileSize(const std::string& path);  // -1 when there is no such file

struct FolderEntry {
  std::string name;
  bool folder = false;
  std::int64_t bytes = 0;
  std::int64_t modifiedMs = 0;  // since 1970
};
// Sorted by name; empty when the folder cannot be read.
std::vector<FolderEntry> listFolder(const std::string& path);

// Makes every folder that the path names before one of its "/". Failures are seen by the write that follows.
void makeParentDirs(const std::string& path);
[[nodiscard]] bool renameFile(const std::string& from, const std::string& to);  // replaces the target
[[nodiscard]] bool removeFile(const std::string& path);
[[nodiscard]] bool removeEmptyFolder(const std::string& path);

// --- implementation ---

template <typename... More>
std::string joinPath(std::string_view folder, std::string_view part, const More&... more) {
  return joinPath(joinPath(folder, part), more...);
}

}  // namespace pv
