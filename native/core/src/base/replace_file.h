#pragma once
#include <cstddef>
#include <string>

// How a file takes the place of another one. For file.cpp and durable_file.cpp.
namespace pv {

enum class Lock { no, yes };

// The descriptor of the new file, which is on disk under the path; -1, with errno, on failure.
int replaceFile(const std::string& path, const void* bytes, std::size_t count, Lock lock);

}  // namespace pv
