#pragma once
#include <cstdint>

namespace platform {

// The program's number of a key; keyNone for keys that have none. place is its USB usage number, sign the character
// that it types alone, both as SDL reports them.
int keyFromSdl(int place, std::int32_t sign, bool numLock);

}  // namespace platform
