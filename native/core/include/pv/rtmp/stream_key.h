#pragma once
#include <optional>
#include <string>
#include <string_view>

// The secret that lets a rider stream, as text.
namespace pv::rtmp {

// Without the blanks that came along when it was pasted; none when it can't be a key.
std::optional<std::string> validStreamKey(std::string_view text);

// "••••-••••-ijkl": dashes and the last four characters stay.
std::string maskStreamKey(std::string_view key);

// A text from outside with the key masked wherever it holds it.
std::string maskKeyInText(std::string text, std::string_view key);

}  // namespace pv::rtmp
