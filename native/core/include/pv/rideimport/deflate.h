#pragma once
#include <span>

#include "pv/base/file.h"

namespace pv::rideimport {

// Raw deflate data (RFC 1951): one block with the fixed code, the same bytes for the same input on every
// machine. Nothing for nothing. At most 2 GiB.
Bytes deflateFixed(std::span<const unsigned char> data);

}  // namespace pv::rideimport
