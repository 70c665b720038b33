#pragma once
#include <cstdint>
#include <string>

#include "pv/base/file.h"

// Files that outlive a power cut, and files that show whether the program that wrote them still lives.
namespace pv {

// Puts a whole file in the place of another one: content and name are on disk when this answers true.
[[nodiscard]] bool replaceOnDisk(const std::string& from, const std::string& to);

// The names in a folder are safe. Also true where the file system can't promise it.
[[nodiscard]] bool flushFolder(const std::string& path);

// What writes that never ended left there more than an hour before now.
void removeUnfinished(const std::string& folder, std::int64_t nowMs);

// A file that is locked for as long as its program lives, however that ends. Programs that it starts don't
// keep the lock.
class LockedFile {
 public:
  LockedFile() = default;
  LockedFile(LockedFile&& other) noexcept;
  LockedFile& operator=(LockedFile&& other) noexcept;
  ~LockedFile();

  // As writeFileAtomically. The name always leads to a locked file, if the old one is destroyed after this.
  static LockedFile write(const std::string& path, const Bytes& bytes);
  // A file that is there. None while another program holds it.
  static LockedFile take(const std::string& path);

  explicit operator bool() const { return descriptor_ >= 0; }

 private:
  explicit LockedFile(int descriptor) : descriptor_(descriptor) {}
  int descriptor_ = -1;
};

}  // namespace pv
