#include "platform/crash.h"

#include <pthread.h>
#include <signal.h>
#include <sys/mman.h>
#include <unistd.h>

#include <atomic>
#include <cstdio>
#include <cstdlib>
#include <exception>

#include "crash/record.h"
#include "platform/clock.h"
#include "pv/base/file.h"

namespace platform {
namespace {

constexpr int faultSignals[] = {SIGSEGV, SIGBUS, SIGILL, SIGFPE, SIGTRAP, SIGABRT};
constexpr std::uint32_t terminateCode = 0xE0000001, pureCallCode = 0xE0000003, uncaughtCode = 0xE06D7363;

CrashSlots slots;
std::atomic<pid_t> crashingThread = 0;
thread_local std::uint32_t hookCode = 0;  // why this thread calls abort

// Where this thread's stack ends. No members of ThreadStack: a thread that has none would make it in the handler, with
// memory that the crash may hold locked.
thread_local std::uintptr_t guardStart = 0, guardEnd = 0;

// A stack of its own for the handler.
struct ThreadStack {
  static constexpr std::size_t bytes = 65536;
  void* handlerStack = MAP_FAILED;

  void prepare() {
    if (handlerStack != MAP_FAILED) return;
    handlerStack = mmap(nullptr, bytes, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
    if (handlerStack == MAP_FAILED) return;
    const stack_t stack{handlerStack, 0, bytes};
    sigaltstack(&stack, nullptr);
    findGuard();
  }
  ~ThreadStack() {
    if (handlerStack == MAP_FAILED) return;
    const stack_t none{nullptr, SS_DISABLE, 0};
    sigaltstack(&none, nullptr);
    munmap(handlerStack, bytes);
  }

 private:
  // Whether the lowest address counts the guard in or not differs between threads: look on both sides.
  void findGuard() {
    pthread_attr_t attributes;
    if (pthread_getattr_np(pthread_self(), &attributes) != 0) return;
    void* lowest = nullptr;
    std::size_t size = 0, guard = 0;
    pthread_attr_getstack(&attributes, &lowest, &size);
    pthread_attr_getguardsize(&attributes, &guard);
    pthread_attr_destroy(&attributes);
    constexpr std::size_t kernelGap = 1
                                      << 20;  // below the main thread's stack, which has no guard of its own
    if (getpid() == gettid()) guard = kernelGap;
    guardStart = reinterpret_cast<std::uintptr_t>(lowest) - guard;
    guardEnd = reinterpret_cast<std::uintptr_t>(lowest) + guard;
  }
};
thread_local ThreadStack threadStack;

std::uint32_t codeOf(int signal, const siginfo_t& info) {
  const auto address = reinterpret_cast<std::uintptr_t>(info.si_addr);
  switch (signal) {
    case SIGSEGV:
      return address >= guardStart && address < guardEnd ? 0xC00000FD : 0xC0000005;
    case SIGBUS:
      return 0xC0000006;
    case SIGILL:
      return 0xC000001D;
    case SIGFPE:
      return info.si_code == FPE_INTDIV || info.si_code == FPE_INTOVF ? 0xC0000094 : 0xC000008E;
    case SIGTRAP:
      return 0x80000003;
    default:
      return hookCode ? hookCode : 0xC0000409;
  }
}

void describeAccess(const siginfo_t& info, const ucontext_t& context, Fault& fault) {
  constexpr long long pageFault = 14, writeBit = 2, fetchBit = 16;
  const auto& registers = context.uc_mcontext.gregs;
  if (registers[REG_TRAPNO] != pageFault) return;  // the processor names no address for the others
  const char* access = "read";
  if (registers[REG_ERR] & fetchBit) access = "execute";
  if (registers[REG_ERR] & writeBit) access = "write";
  std::snprintf(fault.detail, sizeof fault.detail, "%s 0x%llx", access,
                reinterpret_cast<unsigned long long>(info.si_addr));
}

[[noreturn]] void endBySignal(int number) {
  signal(number, SIG_DFL);
  sigset_t just;
  sigemptyset(&just);
  sigaddset(&just, number);
  raise(number);
  pthread_sigmask(SIG_UNBLOCK, &just, nullptr);
  _exit(128 + number);
}

void onFault(int signal, siginfo_t* info, void* context) {
  const pid_t thread = gettid();
  pid_t first = 0;
  if (!crashingThread.compare_exchange_strong(first, thread)) {
    if (first == thread) endBySignal(signal);  // the handler itself failed
    for (;;) pause();                          // the first one is still writing, and ends the process
  }
  Fault fault;
  fault.thread = thread;
  fault.context = static_cast<const ucontext_t*>(context);
  fault.code = codeOf(signal, *info);
  fault.address = static_cast<std::uintptr_t>(fault.context->uc_mcontext.gregs[REG_RIP]);
  if (fault.code == 0xC0000005) describeAccess(*info, *fault.context, fault);
  writeCrashRecord(slots, fault);
  static constexpr char line[] =
      "Pelvantir stopped unexpectedly: a crash report was written and is sent at the next start.\n";
  (void)!write(STDERR_FILENO, line, sizeof line - 1);
  endBySignal(signal);
}

[[noreturn]] void onTerminate() {
  hookCode = std::current_exception() ? uncaughtCode : terminateCode;
  std::abort();
}

}  // namespace

void installCrashHandler(const std::string& folder, const std::string& version, const std::string& session) {
  pv::makeParentDirs(pv::withTrailingSlash(folder));
  if (folder.size() < sizeof slots.folder) folder.copy(slots.folder, folder.size());
  copyPlain(slots.version, sizeof slots.version, version.c_str());
  setCrashSession(session);
  slots.startSeconds = nowSeconds();
  prepareThreadForCrash();

  struct sigaction action {};
  action.sa_sigaction = onFault;
  action.sa_flags = SA_SIGINFO | SA_ONSTACK;
  for (const int signal : faultSignals) sigaction(signal, &action, nullptr);
  std::set_terminate(onTerminate);
}

void setCrashSession(const std::string& session) {
  copyPlain(slots.session, sizeof slots.session, session.c_str());
}

void prepareThreadForCrash() {
  threadStack.prepare();
}

void crashOnPurpose() {
  volatile int* volatile nowhere = nullptr;
  *nowhere = 42;
  std::abort();
}

}  // namespace platform

// In place of the run time's own, which would only print a line.
extern "C" [[noreturn]] void __cxa_pure_virtual() {
  platform::hookCode = platform::pureCallCode;
  std::abort();
}
