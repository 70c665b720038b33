/*
 * Writes two files about a crash from inside the signal handler: a dump with registers, modules,
 * likely return addresses and raw stack, and a short JSON record. writeCrashRecord first walks the
 * memory map with lookAround, then writes the dump from what that found, and the record last,
 * because it tells whether the dump succeeded. Large buffers are static to spare the handler's
 * small stack, so just one thread may be in here at a time; onFault sees to that.
 */
#include "crash/record.h"

#include <fcntl.h>
#include <unistd.h>

#include <algorithm>
#include <cstdarg>
#include <cstdio>
#include <cstring>
#include <ctime>
#include <iterator>

#include "crash/memory_map.h"

namespace platform {
namespace {

constexpr std::size_t mostStackBytes = 65536;

struct CodeName {
  std::uint32_t code;
  const char* name;
};
constexpr CodeName codeNames[] = {{0x80000003, "breakpoint"},
                                  {0xC0000005, "access violation"},
                                  {0xC0000006, "in-page error"},
                                  {0xC000001D, "illegal instruction"},
                                  {0xC000008C, "array bounds exceeded"},
                                  {0xC000008E, "float divide by zero"},
                                  {0xC0000094, "integer divide by zero"},
                                  {0xC0000096, "privileged instruction"},
                                  {0xC00000FD, "stack overflow"},
                                  {0xC0000409, "stack buffer overrun / fail fast"},
                                  {0xE0000001, "std::terminate"},
                                  {0xE0000002, "invalid parameter"},
                                  {0xE0000003, "pure virtual call"},
                                  {0xE06D7363, "C++ exception"}};

const char* nameOf(std::uint32_t code) {
  for (const CodeName& row : codeNames)
    if (row.code == code) return row.name;
  return "exception";
}

// A file written without the C library's buffers.
class PlainFile {
 public:
  explicit PlainFile(const char* path) : file_(open(path, O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, 0600)) {
    // A failed open leaves ok_ false, so put does nothing and finish reports the failure. There is
    // no destructor: the file is closed by finish alone.
    ok_ = file_ >= 0;
  }
  void put(const void* bytes, std::size_t count) {
    const char* next = static_cast<const char*>(bytes);
    while (ok_ && count > 0) {
      // write may take fewer bytes than asked, so the loop goes on with the rest. After a failure
      // ok_ stays false, and later calls add nothing behind the gap.
      const ssize_t written = write(file_, next, count);
      ok_ = written > 0;
      if (!ok_) return;
      next += written;
      count -= static_cast<std::size_t>(written);
    }
  }
  [[gnu::format(printf, 2, 3)]] void print(const char* format, ...) {
    char line[512];
    va_list values;
    va_start(values, format);
    const int length = std::vsnprintf(line, sizeof line, format, values);
    va_end(values);
    // vsnprintf returns the length the whole line would have had, so a line over 511 characters
    // must be cut here, or put would read past the buffer.
    if (length > 0) put(line, std::min(static_cast<std::size_t>(length), sizeof line - 1));
  }
  bool finish() {
    if (file_ < 0) return false;
    // fsync stands before ok_ so that it runs even after a failed write; close below does the
    // same, which keeps the file from staying open.
    ok_ = fsync(file_) == 0 && ok_;
    return close(file_) == 0 && ok_;
  }

 private:
  int file_ = -1;
  bool ok_ = false;
};

struct UtcTime {
  int year, month, day, hour, minute, second;
};

// gmtime may take a lock. Years begin in March here, so that the leap day is the last one.
UtcTime utcNow() {
  timespec now{};
  clock_gettime(CLOCK_REALTIME, &now);
  // 1 January 1970 has the day number 719468, which gives era 4 and day 135080 of that era.
  const long days = now.tv_sec / 86400 + 719468;  // since 1 March of the year 0
  const int rest = static_cast<int>(now.tv_sec % 86400);
  // The calendar repeats after 400 years, which are 146097 days.
  const long era = days / 146097, dayOfEra = days % 146097;
  // Takes out the leap days before dividing by 365. Day 135080 becomes 135080 - 92 + 3 - 0 =
  // 134991, which is year 369.
  const long yearOfEra = (dayOfEra - dayOfEra / 1460 + dayOfEra / 36524 - dayOfEra / 146096) / 365;
  const int dayOfYear = static_cast<int>(dayOfEra - (365 * yearOfEra + yearOfEra / 4 - yearOfEra / 100));
  // Five months from March on have 153 days together. Day 306 gives 1532 / 153 = 10, which is
  // January.
  const int marchMonth = (5 * dayOfYear + 2) / 153;
  const int month = marchMonth < 10 ? marchMonth + 3 : marchMonth - 9;
  // January and February belong to the next calendar year: 369 + 1600 + 1 = 1970.
  const int year = static_cast<int>(yearOfEra + era * 400) + (month <= 2);
  return {year, month, dayOfYear - (153 * marchMonth + 2) / 5 + 1, rest / 3600, rest / 60 % 60, rest % 60};
}

// Has to be the clock behind slots.startSeconds, which comes from nowSeconds, or the difference
// would be no uptime.
double monotonicSeconds() {
  timespec now{};
  clock_gettime(CLOCK_MONOTONIC, &now);
  return static_cast<double>(now.tv_sec) + static_cast<double>(now.tv_nsec) * 1e-9;
}

// Where the fault happened, and what the dump needs of the memory map.
struct Surroundings {
  char module[260] = "?";
  // Stays 0 when no named mapping holds the address; the record then gives 0 as the offset.
  std::uintptr_t moduleBase = 0;
  std::uintptr_t stackFrom = 0, stackTo = 0;
  struct Code {
    std::uintptr_t start, end;
  } code[512];
  // Executable mappings beyond the 512th are left out, so words pointing into them don't appear
  // among the frames.
  std::size_t codeCount = 0;
};

void lookAround(const Fault& fault, Surroundings& found) {
  const auto stackPointer = static_cast<std::uintptr_t>(fault.context->uc_mcontext.gregs[REG_RSP]);
  MemoryMap map;
  static Mapping mapping;
  static char runName[sizeof mapping.name];  // a file is mapped in several pieces, one after the other
  std::uintptr_t runStart = 0;
  while (map.next(mapping)) {
    if (runStart == 0 || std::strcmp(runName, mapping.name) != 0) {
      // A new name starts a new run, and its first piece is the base of the module. With pieces at
      // 0x1000 and 0x2000 of one file, a fault at 0x2400 gets the base 0x1000 and so the offset
      // 0x1400.
      runStart = mapping.start;
      std::memcpy(runName, mapping.name, sizeof runName);
    }
    if (mapping.holds(fault.address) && mapping.name[0]) {
      copyPlain(found.module, sizeof found.module, mapping.name);
      found.moduleBase = runStart;
    }
    if (mapping.executable && found.codeCount < std::size(found.code))
      found.code[found.codeCount++] = {mapping.start, mapping.end};
    // After an overflow the pointer stands below the stack's first page.
    if (found.stackTo == 0 && mapping.readable && mapping.end > stackPointer) {
      // The list rises by address, so this is the first readable mapping that ends above the
      // pointer. Normally the pointer lies in it and the copy starts there; after an overflow it
      // starts at the mapping's own beginning, as the memory below can't be read.
      found.stackFrom = std::max(stackPointer, mapping.start);
      found.stackTo = std::min(mapping.end, found.stackFrom + mostStackBytes);
    }
  }
}

void putRegisters(PlainFile& file, const ucontext_t& context) {
  // The position in this list is the index into gregs, so the order must stay that of the system's
  // x86-64 headers.
  static constexpr const char* names[] = {"r8",  "r9",  "r10", "r11", "r12", "r13", "r14", "r15", "rdi",
                                          "rsi", "rbp", "rbx", "rdx", "rax", "rcx", "rsp", "rip"};
  for (std::size_t i = 0; i < std::size(names); ++i)
    file.print("%s 0x%llx\n", names[i], context.uc_mcontext.gregs[i]);
}

// Every word on the stack that points into code: the return addresses, and a few that once were some.
void putFrames(PlainFile& file, const Surroundings& around) {
  // Rounds up to a multiple of 8, as 0x1003 to 0x1008, and stops before a word that would reach
  // past the end. Without a stack both limits are 0 and nothing is read.
  for (std::uintptr_t at = (around.stackFrom + 7) & ~std::uintptr_t{7}; at + 8 <= around.stackTo; at += 8) {
    std::uintptr_t word = 0;
    std::memcpy(&word, reinterpret_cast<const void*>(at), sizeof word);
    for (std::size_t i = 0; i < around.codeCount; ++i)
      if (word >= around.code[i].start && word < around.code[i].end)
        file.print("0x%llx\n", static_cast<unsigned long long>(word));
  }
}

bool writeDump(const char* path, const Fault& fault, const Surroundings& around) {
  PlainFile file(path);
  file.print("pelvantir-dump/1\n\nregisters\n");
  putRegisters(file, *fault.context);
  file.print("\nmodules\n");
  MemoryMap map;
  // Apart from the one in lookAround, and static for the same reason: its name alone takes 260
  // bytes.
  static Mapping mapping;
  while (map.next(mapping))
    if (mapping.name[0])
      file.print("0x%llx 0x%llx %s\n", static_cast<unsigned long long>(mapping.start),
                 static_cast<unsigned long long>(mapping.end), mapping.name);
  file.print("\nframes\n");
  putFrames(file, around);
  const std::size_t bytes = around.stackTo - around.stackFrom;
  // The size goes first because the raw bytes after it may hold newlines or text that looks like a
  // heading.
  file.print("\nstack 0x%llx %zu\n", static_cast<unsigned long long>(around.stackFrom), bytes);
  file.put(reinterpret_cast<const void*>(around.stackFrom), bytes);
  if (file.finish()) return true;
  // Half a dump is removed, and the record then says that there is none.
  unlink(path);
  return false;
}

}  // namespace

void copyPlain(char* to, std::size_t size, const char* from) {
  std::size_t length = 0;
  // Leaves out control characters, quotes and backslashes, so the text can stand between JSON
  // quotes without escaping: a"b\c becomes abc. Bytes from 0x80 on are kept. The size must be at
  // least 1, for the closing zero.
  for (; *from && length + 1 < size; ++from)
    if (static_cast<unsigned char>(*from) >= 0x20 && *from != '"' && *from != '\\') to[length++] = *from;
  to[length] = 0;
}

void writeCrashRecord(const CrashSlots& slots, const Fault& fault) {
  // installCrashHandler leaves the folder empty when its name doesn't fit the slot; there is then
  // no place to write to.
  if (!slots.folder[0]) return;
  static Surroundings around;  // too large for the handler's stack
  lookAround(fault, around);

  const UtcTime at = utcNow();
  // The 64 bytes beyond the folder are for the time, the process number and the ending.
  static char path[sizeof slots.folder + 64];
  const int base = std::snprintf(path, sizeof path, "%s/crash-%04d%02d%02d-%02d%02d%02d-%d", slots.folder,
                                 at.year, at.month, at.day, at.hour, at.minute, at.second, getpid());
  // Both files share the name up to base, so a dump and its record can be matched; the second
  // ending later overwrites this one in place.
  std::strcpy(path + base, ".dmp");
  const bool dumped = writeDump(path, fault, around);

  char record[2048];
  const int length = std::snprintf(
      record, sizeof record,
      R"({"format":"pelvantir-crash/1","at":"%04d-%02d-%02dT%02d:%02d:%02dZ","code":"0x%08X","name":"%s",)"
      R"("address":"0x%llx","module":"%s","offset":"0x%llx","detail":"%s","version":"%s","session":"%s",)"
      R"("context":"","uptimeS":%.1f,"thread":%d,"minidump":%s})",
      at.year, at.month, at.day, at.hour, at.minute, at.second, fault.code, nameOf(fault.code),
      static_cast<unsigned long long>(fault.address), around.module,
      static_cast<unsigned long long>(around.moduleBase ? fault.address - around.moduleBase : 0),
      fault.detail, slots.version, slots.session, monotonicSeconds() - slots.startSeconds, fault.thread,
      dumped ? "true" : "false");
  std::strcpy(path + base, ".json");
  PlainFile file(path);
  // As in print, the length is that of the uncut text, so it is held to what the buffer has.
  if (length > 0) file.put(record, std::min(static_cast<std::size_t>(length), sizeof record - 1));
  (void)file.finish();  // there is nobody left to tell
}

}  // namespace platform
