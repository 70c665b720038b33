/*
 * Opens, reads, writes, lists and renames files through stdio and POSIX calls, and tells of
 * failure by the value returned. Reads and plain writes pass through openFile, which turns folders
 * away. writeFileAtomically leaves the work to replaceFile, so the old content stays under its
 * name until a rename puts the new content there. errno is kept for whoever words the problem.
 */
#include "pv/base/file.h"

#include <dirent.h>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>

#include "replace_file.h"

namespace pv {

std::FILE* openFile(const std::string& path, const char* mode) {
  std::FILE* file = std::fopen(path.c_str(), mode);
  struct stat status;
  // fopen can open a folder for reading and only the reads would fail, so folders are refused
  // here. errno is set after fclose, which may change it.
  if (file && fstat(fileno(file), &status) == 0 && !S_ISDIR(status.st_mode)) return file;
  if (!file) return nullptr;
  std::fclose(file);
  errno = EISDIR;
  return nullptr;
}

bool readFile(const std::string& path, Bytes& bytes) {
  return readFileLimited(path, SIZE_MAX, bytes);
}

bool readFileLimited(const std::string& path, std::size_t limit, Bytes& bytes) {
  std::FILE* file = openFile(path, "rb");
  if (!file) return false;
  struct stat status;
  // Too large a file is refused before memory is taken for it.
  if (fstat(fileno(file), &status) != 0 || static_cast<std::size_t>(status.st_size) > limit) {
    std::fclose(file);
    return false;
  }
  // The size is a first guess: files of the kernel and pipes say 0. One byte more meets the end at once.
  std::size_t count = 0;
  bytes.resize(static_cast<std::size_t>(status.st_size) + 1);
  // A file of 10 bytes gets a buffer of 11: the first read takes 10, the next finds the end, and
  // nothing grows. One that says 0 starts with 1 byte and goes on with 2 * 1 + 4096 = 4098.
  while (std::size_t piece = std::fread(bytes.data() + count, 1, bytes.size() - count, file)) {
    count += piece;
    // The file may hold more than its stated size, so the limit is held against what was really
    // read.
    if (count > limit) break;
    if (count == bytes.size()) bytes.resize(2 * count + 4096);
  }
  const bool whole = !std::ferror(file) && count <= limit;
  std::fclose(file);
  // Cut to what was read, also when the answer is false.
  bytes.resize(count);
  return whole;
}

bool writeFile(const std::string& path, const void* bytes, std::size_t count) {
  std::FILE* file = openFile(path, "wb");
  if (!file) return false;
  // With no bytes the pointer may be null, so fwrite is left out.
  const bool written = count == 0 || std::fwrite(bytes, 1, count, file) == count;
  const int reason = errno;
  // fclose writes out what is still buffered, so a full disk may show only here.
  const bool closed = std::fclose(file) == 0;
  if (!written) errno = reason;  // for writeProblem
  return closed && written;
}

bool writeFile(const std::string& path, std::string_view text) {
  return writeFile(path, text.data(), text.size());
}

bool writeFileAtomically(const std::string& path, const void* bytes, std::size_t count) {
  // The descriptor serves only as a sign of success here: the content is flushed and renamed by
  // then.
  const int file = replaceFile(path, bytes, count, Lock::no);
  if (file >= 0) close(file);
  return file >= 0;
}

bool writeFileAtomically(const std::string& path, std::string_view text) {
  return writeFileAtomically(path, text.data(), text.size());
}

std::string moveAside(const std::string& path) {
  std::string aside = path + ".bad";
  // For "a.fit" the names tried are "a.fit.bad", "a.fit.2.bad", "a.fit.3.bad" and so on, so an
  // earlier one is not overwritten.
  for (int i = 2; access(aside.c_str(), F_OK) == 0; ++i) aside = path + "." + std::to_string(i) + ".bad";
  return renameFile(path, aside) ? aside : "";
}

bool isFile(const std::string& path) {
  return fileSize(path) >= 0;
}

bool isFolder(const std::string& path) {
  struct stat status;
  return stat(path.c_str(), &status) == 0 && S_ISDIR(status.st_mode);
}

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
    // Links are followed: one to a folder is listed as a folder, one that leads nowhere is left
    // out.
    if (name == "." || name == ".." || fstatat(dirfd(folder), entry->d_name, &status, 0) != 0) continue;
    const bool isDirectory = S_ISDIR(status.st_mode);
    entries.push_back({std::string(name), isDirectory, isDirectory ? 0 : status.st_size,
                       status.st_mtim.tv_sec * std::int64_t{1000} + status.st_mtim.tv_nsec / 1000000});
  }
  closedir(folder);
  // readdir promises no order.
  std::sort(entries.begin(), entries.end(), [](const auto& a, const auto& b) { return a.name < b.name; });
  return entries;
}

void makeParentDirs(const std::string& path) {
  // "/a/b/c.txt" makes "/a" and then "/a/b"; the search starts at 1 to pass over the root. mkdir
  // fails for folders that exist, which is why its result is not looked at.
  for (std::size_t i = path.find('/', 1); i != std::string::npos; i = path.find('/', i + 1)) {
    mkdir(path.substr(0, i).c_str(), 0777);
  }
}

bool renameFile(const std::string& from, const std::string& to) {
  return std::rename(from.c_str(), to.c_str()) == 0;
}
bool removeFile(const std::string& path) {
  return unlink(path.c_str()) == 0;
}
bool removeEmptyFolder(const std::string& path) {
  return rmdir(path.c_str()) == 0;
}

}  // namespace pv
