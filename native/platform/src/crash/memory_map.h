#pragma once
#include <cstddef>
#include <cstdint>

namespace platform {

// One line of the process's map of its own memory.
struct Mapping {
  std::uintptr_t start = 0, end = 0;
  bool readable = false, executable = false;
  char name[260] = "";  // of the file, without its folder; "" for plain memory
  bool holds(std::uintptr_t address) const { return address >= start && address < end; }
};

// Reads that map line by line inside a signal handler: without heap, lock or the loader's help.
class MemoryMap {
 public:
  MemoryMap();
  ~MemoryMap();
  MemoryMap(const MemoryMap&) = delete;
  bool next(Mapping& mapping);

 private:
  int character();  // -1 at the end
  std::uintptr_t hexNumber();

  int file_ = -1;
  char buffer_[2048];
  std::size_t used_ = 0, filled_ = 0;
  int last_ = 0;  // the character that ended the last number
};

}  // namespace platform
