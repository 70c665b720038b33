#include "pv/rtmp/stream_key.h"

#include <algorithm>

#include "pv/base/text.h"

namespace pv::rtmp {

std::optional<std::string> validStreamKey(std::string_view text) {
  std::string key = trimText(text);
  const bool good =
      std::all_of(key.begin(), key.end(), [](char c) { return c > ' ' && c <= '~' && c != '/'; });
  if (key.empty() || key.size() > 200 || !good) return {};
  return key;
}

std::string maskStreamKey(std::string_view key) {
  const std::size_t hidden = key.size() <= 4 ? key.size() : key.size() - 4;
  std::string masked;
  for (std::size_t i = 0; i < hidden; ++i) masked += key[i] == '-' && key.size() > 4 ? "-" : "•";
  return masked.append(key.substr(hidden));
}

std::string maskKeyInText(std::string text, std::string_view key) {
  return key.empty() ? text : replaceAll(std::move(text), key, maskStreamKey(key));
}

}  // namespace pv::rtmp
