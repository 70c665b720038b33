#pragma once
#include <cstdint>
#include <span>

#include "pv/base/file.h"

namespace pv::rideimport {

bool looksLikeGzip(std::span<const unsigned char> bytes);

// Every member of a .gz file, joined. Checksums are not compared. Throws Failure.
Bytes gunzipToMemory(std::span<const unsigned char> bytes, std::uint64_t limit);

}  // namespace pv::rideimport
