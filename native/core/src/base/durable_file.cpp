#include "pv/base/durable_file.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <atomic>
#include <cerrno>
#include <utility>

#include "replace_file.h"

namespace pv {
namespace {

constexpr const char* unfinished = ".unfinished-";

bool writeAll(int file, const void* bytes, std::size_t count) {
  const char* next = static_cast<const char*>(bytes);
  while (count > 0) {
    const ssize_t written = ::write(file, next, count);
    if (written < 0 && errno == EINTR) continue;
    if (written <= 0) return false;
    next += written;
    count -= static_cast<std::size_t>(written);
  }
  return fsync(file) == 0;
}

// False only when another program holds it. Some network disks know no locks: a ride that is saved twice is
// better than one that is lost.
bool lockFile(int file) {
  return flock(file, LOCK_EX | LOCK_NB) == 0 || errno != EWOULDBLOCK;
}

// Up to the folder that was there before: the names of new folders have to last too.
bool flushFolders(std::string folder, const std::string& last) {
  while (flushFolder(folder)) {
    if (folder.size() <= last.size()) return true;
    folder = parentFolder(folder);
  }
  return false;
}

}  // namespace

int replaceFile(const std::string& path, const void* bytes, std::size_t count, Lock lock) {
  static std::atomic<unsigned> number = 0;
  const std::string folder = parentFolder(path);
  std::string known = folder;
  while (!known.empty() && !isFolder(known)) known = parentFolder(known);
  makeParentDirs(path);
  // A name of its own, since the target's may already be as long as a name can be.
  const std::string temporary =
      joinPath(folder, unfinished + std::to_string(getpid()) + "-" + std::to_string(number++));
  const int file = open(temporary.c_str(), O_RDWR | O_CREAT | O_TRUNC | O_CLOEXEC, 0666);
  if (file < 0) return -1;
  struct stat old;
  if (stat(path.c_str(), &old) == 0) fchmod(file, old.st_mode & 0777);
  if (lock == Lock::yes) lockFile(file);  // nobody else knows the name
  const bool replaced = writeAll(file, bytes, count) && renameFile(temporary, path);
  if (replaced && flushFolders(folder, known)) return file;
  const int reason = errno;
  if (!replaced) unlink(temporary.c_str());
  close(file);
  errno = reason;
  return -1;
}

bool replaceOnDisk(const std::string& from, const std::string& to) {
  const int file = open(from.c_str(), O_RDONLY | O_CLOEXEC);
  if (file < 0) return false;
  const bool flushed = fsync(file) == 0;
  close(file);
  return flushed && renameFile(from, to) && flushFolder(parentFolder(to));
}

bool flushFolder(const std::string& path) {
  const int folder = open(path.empty() ? "." : path.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
  if (folder < 0) return errno == EACCES;  // one may write there without reading
  const bool flushed = fsync(folder) == 0 || errno == EINVAL || errno == ENOTSUP;
  const int reason = errno;
  close(folder);
  errno = reason;
  return flushed;
}

void removeUnfinished(const std::string& folder, std::int64_t nowMs) {
  constexpr std::int64_t hour = 3'600'000;
  for (const FolderEntry& entry : listFolder(folder))
    if (!entry.folder && entry.name.starts_with(unfinished) && entry.modifiedMs < nowMs - hour)
      static_cast<void>(removeFile(joinPath(folder, entry.name)));  // else the next start does
}

LockedFile::LockedFile(LockedFile&& other) noexcept : descriptor_(std::exchange(other.descriptor_, -1)) {}

LockedFile& LockedFile::operator=(LockedFile&& other) noexcept {
  std::swap(descriptor_, other.descriptor_);
  return *this;
}

LockedFile::~LockedFile() {
  if (descriptor_ >= 0) close(descriptor_);
}

LockedFile LockedFile::write(const std::string& path, const Bytes& bytes) {
  return LockedFile(replaceFile(path, bytes.data(), bytes.size(), Lock::yes));
}

LockedFile LockedFile::take(const std::string& path) {
  LockedFile file(open(path.c_str(), O_RDWR | O_CLOEXEC));
  if (!file || !lockFile(file.descriptor_)) return {};
  // Its program may have replaced or removed it just before.
  struct stat held, named;
  const bool same = fstat(file.descriptor_, &held) == 0 && stat(path.c_str(), &named) == 0 &&
                    held.st_ino == named.st_ino && held.st_dev == named.st_dev;
  return same ? std::move(file) : LockedFile();
}

}  // namespace pv
