/*
 * Adds up the processor time of this process's threads from /proc, in one sum for the device's
 * threads and one for Mesa's drawing threads, told apart by name. On Linux a new thread inherits
 * its creator's name, so DeviceThreadName renames the calling thread and later restores it.
 */
#include "gpu/processor_use.h"

#include <sys/prctl.h>

#include <filesystem>
#include <fstream>
#include <string>

#include "platform/gpu.h"

namespace platform::gpu {
namespace {

constexpr const char* deviceThread = "gpu device";
constexpr const char* pixelThreads = "llvmpipe";  // as Mesa names them, with a number

}  // namespace

DeviceThreadName::DeviceThreadName() {
  // A thread name takes at most 16 bytes with its terminating zero, which is the size of callers_.
  prctl(PR_GET_NAME, callers_);
  prctl(PR_SET_NAME, deviceThread);
}

DeviceThreadName::~DeviceThreadName() {
  prctl(PR_SET_NAME, callers_);
}

ProcessorUse Device::processorUse() const {
  ProcessorUse use;
  std::error_code gone;  // threads end meanwhile
  for (const auto& thread : std::filesystem::directory_iterator("/proc/self/task", gone)) {
    std::string name;
    // Stays 0 if the thread has ended before its file is read.
    double nanoseconds = 0;
    std::getline(std::ifstream(thread.path() / "comm"), name);
    std::ifstream(thread.path() / "schedstat") >> nanoseconds;
    if (name == deviceThread) use.deviceMs += nanoseconds * 1e-6;
    if (name.starts_with(pixelThreads)) use.pixelsMs += nanoseconds * 1e-6;
  }
  return use;
}

}  // namespace platform::gpu
