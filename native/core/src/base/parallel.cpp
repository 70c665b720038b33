#include "pv/base/parallel.h"

#include <algorithm>
#include <atomic>
#include <exception>
#include <mutex>
#include <system_error>
#include <thread>
#include <vector>

namespace pv::detail {

void runParallel(int count, const std::function<void(int)>& call) {
  if (count <= 0) return;
  const int processors = static_cast<int>(std::thread::hardware_concurrency());
  const int threadCount = std::min(processors > 0 ? processors : 4, count);
  if (threadCount == 1) {
    for (int i = 0; i < count; ++i) call(i);
    return;
  }

  std::atomic<int> next = 0;
  std::exception_ptr failure;
  std::mutex failureMutex;
  const auto work = [&] {
    try {
      // 64 threads at most run past the end, so the counter cannot overflow before they see it.
      for (int i = next.fetch_add(1); i < count; i = next.fetch_add(1)) call(i);
    } catch (...) {
      const std::lock_guard lock(failureMutex);
      if (!failure) failure = std::current_exception();
      next = count;
    }
  };

  std::vector<std::thread> threads;
  threads.reserve(static_cast<std::size_t>(threadCount - 1));
  try {
    while (threads.size() + 1 < static_cast<std::size_t>(threadCount)) threads.emplace_back(work);
  } catch (const std::system_error&) {
    // The system gives no more threads: those that run share the work.
  }
  work();
  for (std::thread& thread : threads) thread.join();
  if (failure) std::rethrow_exception(failure);
}

}  // namespace pv::detail
