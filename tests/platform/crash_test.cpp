#include "platform/crash.h"

#include <cxxabi.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <stdexcept>
#include <thread>

#include "pv/base/file.h"
#include "pv/base/json.h"
#include "support.h"

namespace {

int overflow(int depth) {
  volatile char page[4096];
  page[0] = static_cast<char>(depth);
  return depth < 0 ? 0 : overflow(depth + 1) + page[0];
}

void overflowOnAThread() {
  std::thread([] {
    platform::prepareThreadForCrash();
    overflow(0);
  }).join();
}

struct Row {
  const char* name;
  void (*fault)();
  int signal;
  const char* code;
};

// Each in a process of its own, which still has to die of the signal.
TEST(crash, everyKindOfFaultIsRecorded) {
#ifdef __SANITIZE_ADDRESS__
  GTEST_SKIP() << "the address sanitizer takes the signals";
#endif
  const Row rows[] = {
      {"access violation", platform::crashOnPurpose, SIGSEGV, "0xC0000005"},
      {"stack overflow", [] { overflow(0); }, SIGSEGV, "0xC00000FD"},
      {"stack overflow", overflowOnAThread, SIGSEGV, "0xC00000FD"},
      {"illegal instruction", [] { __builtin_trap(); }, SIGILL, "0xC000001D"},
      {"integer divide by zero",
       [] {
         asm volatile("xor %%ecx, %%ecx; idiv %%ecx" ::: "eax", "ecx", "edx");
       },
       SIGFPE, "0xC0000094"},
      {"stack buffer overrun / fail fast", std::abort, SIGABRT, "0xC0000409"},
      {"std::terminate", std::terminate, SIGABRT, "0xE0000001"},
      {"C++ exception", [] { std::thread([] { throw std::runtime_error("lost"); }).join(); }, SIGABRT,
       "0xE06D7363"},
      // A compiler that sees such a call may leave it out.
      {"pure virtual call", abi::__cxa_pure_virtual, SIGABRT, "0xE0000003"},
  };
  support::forEachRow(rows, [](const Row& row) {
    const support::TemporaryHome home;
    const pid_t child = fork();
    if (child == 0) {
      close(STDERR_FILENO);
      platform::installCrashHandler(home.path(), "1\"2\\3", "ABC");
      row.fault();
      _exit(0);
    }
    int status = 0;
    waitpid(child, &status, 0);
    EXPECT_TRUE(WIFSIGNALED(status));
    EXPECT_EQ(WTERMSIG(status), row.signal);
    const std::vector<pv::FolderEntry> files = pv::listFolder(home.path());
    ASSERT_EQ(files.size(), 2u);
    pv::Bytes bytes;
    ASSERT_TRUE(pv::readFile(home.file(files[1].name), bytes));
    const pv::Json record = pv::Json::parse(bytes.data(), bytes.size());
    EXPECT_EQ(record["code"].asString(), row.code);
    EXPECT_EQ(record["name"].asString(), row.name);
    EXPECT_EQ(record["version"].asString(), "123") << "nothing in the record is escaped";
    EXPECT_EQ(record["minidump"].asBool(), true);
  });
}

}  // namespace
