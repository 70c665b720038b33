#pragma once
#include <optional>
#include <string>
#include <string_view>

// For what the rider's files must not show: sessions and keys of other services. It is sealed under a random
// key that lies in a file which only this user may read; a copy of the sealed text alone is worth nothing.
namespace platform {

// The purpose is a fixed word of the caller's: what was sealed for one opens for no other. None when there is
// no key and none can be made.
std::optional<std::string> sealSecret(std::string_view plain, std::string_view purpose);
// None for whatever this user did not seal, and for changed bytes.
std::optional<std::string> openSecret(std::string_view sealed, std::string_view purpose);

// Overwrites the text before its memory is given back, then empties it.
void wipe(std::string& text);

}  // namespace platform
