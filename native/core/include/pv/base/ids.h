#pragma once
#include <cstddef>
#include <string>
#include <string_view>

namespace pv {

// Fills count bytes with randomness. The program hands in the system's, a test its own.
using RandomSource = void (*)(void* out, std::size_t count);

// The prefix, "-" and 16 lower-case hexadecimal digits: "wk-0123456789abcdef".
std::string makeId(std::string_view prefix, RandomSource random);

}  // namespace pv
