#pragma once
#include <sys/types.h>
#include <ucontext.h>

#include <cstddef>
#include <cstdint>

namespace platform {

// What the records say beside the fault itself. Filled before any crash, since the handler may not ask.
struct CrashSlots {
  char folder[4096] = "";  // "": none, or one too long to name files in
  char version[64] = "";
  char session[64] = "";
  double startSeconds = 0;
};

struct Fault {
  std::uint32_t code = 0;  // as the backend groups them
  std::uintptr_t address = 0;
  char detail[96] = "";
  pid_t thread = 0;
  const ucontext_t* context = nullptr;
};

// Copies what may stand between quotes as it is.
void copyPlain(char* to, std::size_t size, const char* from);

// Only what a signal handler may do.
void writeCrashRecord(const CrashSlots& slots, const Fault& fault);

}  // namespace platform
