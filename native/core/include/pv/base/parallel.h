#pragma once
#include <functional>

namespace pv {

namespace detail {
void runParallel(int count, const std::function<void(int)>& call);
}

// Calls f(0) to f(count - 1), each once, on all processors; returns when all have ended. f must be safe to
// call side by side. The first exception out of f is thrown again here, after the rest has ended.
template <typename F>
void parallelFor(int count, F&& f) {
  detail::runParallel(count, [&f](int index) { f(index); });
}

}  // namespace pv
