#pragma once
#include <cstdint>

// Failures of a transfer, as codes beside those of the system.
namespace platform {

inline constexpr std::uint32_t httpErrors = 0x800C0000;  // plus libcurl's number
const char* httpErrorWording(std::uint32_t code);        // "Couldn't connect to server"

}  // namespace platform
