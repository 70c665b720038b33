#pragma once
#include <cstddef>
#include <cstdint>
#include <string>

// What this machine is.
namespace platform {

std::string systemName();     // distribution, version and kernel; "Linux" when unknown
std::string processorName();  // "PC" when unknown
int logicalProcessors();
std::int64_t totalPhysicalMemoryMB();
std::int64_t availablePhysicalMemoryMB();  // for this process; 0 when unknown
std::string localeName();                  // "en-US"
bool usesUsMeasures();
std::string timeZoneName();  // standard name
void randomBytes(void* out, std::size_t count);

}  // namespace platform
