/*
 * Works out from environment variables which HTTP proxy, if any, leads to a server. proxyFor first
 * asks isExcepted about the host, then takes the first variable that fits the scheme and splits it
 * into login, host and port.
 */
#include "http/proxy.h"

#include <algorithm>
#include <cstdlib>
#include <initializer_list>

#include "pv/base/text.h"

namespace platform {
namespace {

std::string firstSet(std::initializer_list<const char*> names) {
  // A variable set to nothing counts as unset, so the next name is tried.
  for (const char* name : names)
    if (const char* value = std::getenv(name); value && *value) return value;
  return "";
}

bool isExcepted(const std::string& host) {
  const std::string list = hostsWithoutProxy();
  if (list == "*") return true;
  return std::ranges::any_of(pv::splitText(list, ','), [&](const std::string& entry) {
    std::string_view name = entry;
    while (!name.empty() && (name.front() == ' ' || name.front() == '.')) name.remove_prefix(1);
    while (!name.empty() && name.back() == ' ') name.remove_suffix(1);
    if (name.empty() || host.size() < name.size()) return false;
    // The entry "corp" excepts "corp" and "git.corp" but not "mycorp": what stands before the
    // match has to be a dot.
    const std::size_t before = host.size() - name.size();
    return pv::equalsIgnoringCase(std::string_view(host).substr(before), name) &&
           (before == 0 || host[before - 1] == '.');
  });
}

}  // namespace

std::string hostsWithoutProxy() {
  const std::string fromUser = firstSet({"no_proxy", "NO_PROXY"});
  if (fromUser == "*") return fromUser;
  return "localhost,127.0.0.1,::1" + (fromUser.empty() ? "" : "," + fromUser);
}

std::optional<Proxy> proxyFor(const pv::BaseUrl& server) {
  if (isExcepted(server.host)) return {};
  // HTTP_PROXY in capitals may come from a web request's header: nobody reads it.
  std::string address = server.secure ? firstSet({"https_proxy", "HTTPS_PROXY", "all_proxy", "ALL_PROXY"})
                                      : firstSet({"http_proxy", "all_proxy", "ALL_PROXY"});
  if (const std::size_t scheme = address.find("://"); scheme != std::string::npos) {
    if (!pv::equalsIgnoringCase(std::string_view(address).substr(0, scheme), "http")) return {};
    address.erase(0, scheme + 3);
  }
  if (address.empty()) return {};
  Proxy proxy;
  // The last @ parts login from host, so a password may hold one itself.
  if (const std::size_t login = address.rfind('@'); login != std::string::npos) {
    proxy.login = pv::percentDecode(address.substr(0, login));
    address.erase(0, login + 1);
  }
  constexpr std::uint16_t usualPort = 1080;
  // The search for a port starts at the bracket, as the address has colons of its own: [::1]:3128
  // has a port, [::1] has none and gets 1080.
  const std::size_t bracket = address.find(']');  // of an IPv6 address
  const bool hasPort = address.find(':', bracket == std::string::npos ? 0 : bracket) != std::string::npos;
  const pv::BaseUrl place = pv::parseBaseUrl("http://" + address);
  proxy.host = place.host;
  proxy.port = hasPort ? place.port : usualPort;
  return proxy.host.empty() ? std::nullopt : std::optional(proxy);
}

}  // namespace platform
