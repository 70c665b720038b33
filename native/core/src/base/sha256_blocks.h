#pragma once
#include <cstddef>
#include <cstdint>

namespace pv {

// Compresses whole blocks of 64 bytes into the state, with the processor's SHA instructions where it has
// them.
void addSha256Blocks(std::uint32_t* state, const std::uint8_t* data, std::size_t blocks);
// The same on any processor.
void addSha256BlocksPlain(std::uint32_t* state, const std::uint8_t* data, std::size_t blocks);

}  // namespace pv
