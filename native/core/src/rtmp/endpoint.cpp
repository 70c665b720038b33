/*
 * Splits an rtmp or rtmps address into host, port and app, and builds a uniform url from them.
 * Each step cuts what it has read from the front of rest, so the order of the steps follows the
 * address. Anything unfitting gives an empty result.
 */
#include <algorithm>

#include "pv/base/text.h"
#include "pv/rtmp/session.h"

namespace pv::rtmp {

std::optional<Endpoint> parseRtmpUrl(std::string_view text) {
  const std::string address = trimText(text);
  std::string_view rest = address;
  const std::size_t schemeEnd = rest.find("://");
  if (schemeEnd == rest.npos) return {};
  const std::string scheme = toLower(rest.substr(0, schemeEnd));
  if (scheme != "rtmp" && scheme != "rtmps") return {};
  rest.remove_prefix(schemeEnd + 3);

  Endpoint result;
  result.secure = scheme == "rtmps";
  result.port = result.secure ? 443 : 1935;
  // Nothing found is the largest size, which min turns into the end of the text.
  const std::size_t hostEnd = std::min(rest.size(), rest.find_first_of("/:?# \t\r\n\v\f"));
  result.host = toLower(rest.substr(0, hostEnd));
  if (result.host.empty()) return {};
  result.url = scheme + "://" + result.host;
  rest.remove_prefix(hostEnd);

  if (rest.starts_with(':')) {
    rest.remove_prefix(1);
    const std::size_t digits = std::min(rest.size(), rest.find_first_not_of("0123456789"));
    // At most five digits, so stoi cannot overflow.
    if (digits < 1 || digits > 5) return {};
    result.port = std::stoi(std::string(rest.substr(0, digits)));
    if (result.port < 1 || result.port > 65535) return {};
    result.url += ":" + std::to_string(result.port);
    rest.remove_prefix(digits);
  }
  if (!rest.starts_with('/')) return {};
  rest.remove_prefix(1);
  while (rest.ends_with('/')) rest.remove_suffix(1);
  if (rest.empty() || rest.find_first_of("?# \t\r\n\v\f") != rest.npos) return {};
  result.app = rest;
  result.url += "/" + result.app;
  return result;
}

}  // namespace pv::rtmp
