/*
 * Reads the system's list of mappings through a small buffer of its own. character hands out
 * single bytes, hexNumber builds addresses from them, and next takes one line per call, in the
 * order of the fields. If the list can't be opened, it counts as ended.
 */
#include "crash/memory_map.h"

#include <fcntl.h>
#include <unistd.h>

namespace platform {

MemoryMap::MemoryMap() : file_(open("/proc/self/maps", O_RDONLY | O_CLOEXEC)) {}
MemoryMap::~MemoryMap() {
  if (file_ >= 0) close(file_);
}

int MemoryMap::character() {
  if (used_ == filled_) {
    const ssize_t got = file_ < 0 ? 0 : read(file_, buffer_, sizeof buffer_);
    if (got <= 0) return -1;
    filled_ = static_cast<std::size_t>(got);
    used_ = 0;
  }
  return static_cast<unsigned char>(buffer_[used_++]);
}

std::uintptr_t MemoryMap::hexNumber() {
  std::uintptr_t number = 0;
  for (;;) {
    // Uses up the character after the number too; next needs it to check for the dash.
    last_ = character();
    if (last_ >= '0' && last_ <= '9')
      number = number * 16 + static_cast<std::uintptr_t>(last_ - '0');
    else if (last_ >= 'a' && last_ <= 'f')
      number = number * 16 + static_cast<std::uintptr_t>(last_ - 'a' + 10);
    else
      return number;
  }
}

// "7f1c2000-7f1c5000 r-xp 00002000 08:01 1234   /usr/lib/libc.so.6"
bool MemoryMap::next(Mapping& mapping) {
  mapping.start = hexNumber();
  if (last_ != '-') return false;
  mapping.end = hexNumber();
  mapping.readable = character() == 'r';
  // Skips the write flag, which stands between the two that are kept.
  character();
  mapping.executable = character() == 'x';
  std::size_t length = 0;
  int blanks = 0;  // four fields stand before the name, which may hold blanks itself
  int previous = 0;
  for (int c = character(); c != '\n' && c != -1; previous = c, c = character()) {
    if (c == ' ' && previous != ' ') ++blanks;
    if (blanks < 4 || (length == 0 && c == ' ')) continue;
    // Starting over at each slash leaves just the last part: /usr/lib/libc.so.6 becomes libc.so.6.
    if (c == '/')
      length = 0;
    else if (length + 1 < sizeof mapping.name)
      mapping.name[length++] = static_cast<char>(c);
  }
  mapping.name[length] = 0;
  return true;
}

}  // namespace platform
