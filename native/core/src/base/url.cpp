#include "pv/base/url.h"

#include <charconv>

#include "pv/base/text.h"

namespace pv {
namespace {

bool takePrefix(std::string_view& text, std::string_view prefix) {
  if (!text.starts_with(prefix)) return false;
  text.remove_prefix(prefix.size());
  return true;
}

}  // namespace

bool BaseUrl::none() const {
  return host.empty() || toLower(host).ends_with(".invalid");
}

BaseUrl parseBaseUrl(std::string_view text) {
  BaseUrl url;
  while (text.ends_with('/')) text.remove_suffix(1);
  if (!takePrefix(text, "https://") && takePrefix(text, "http://")) {
    url.secure = false;
    url.port = 80;
  }
  const std::size_t slash = text.find('/');
  if (slash != std::string_view::npos) url.path = text.substr(slash);
  std::string_view host = text.substr(0, slash);

  // The colons of "[::1]" separate no port.
  const std::size_t colon = host.rfind(':');
  const std::size_t bracket = host.rfind(']');
  if (colon != std::string_view::npos && (bracket == std::string_view::npos || colon > bracket)) {
    const std::string_view digits = host.substr(colon + 1);
    std::from_chars(digits.data(), digits.data() + digits.size(), url.port);
    host = host.substr(0, colon);
  }
  if (host.starts_with('[') && host.ends_with(']')) host = host.substr(1, host.size() - 2);
  url.host = host;
  return url;
}

}  // namespace pv
