#pragma once
#include <string_view>

namespace platform {

// Whether whoever holds the private half of the key (64 hexadecimal digits) has signed this text.
bool isSignedBy(std::string_view keyHex, std::string_view text, std::string_view signature);

}  // namespace platform
