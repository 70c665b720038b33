#pragma once
#include <cstdint>
#include <optional>
#include <string>

#include "pv/base/url.h"

// The proxy of the user's environment, as all connections take it: https_proxy, http_proxy, all_proxy, no_proxy.
namespace platform {

struct Proxy {
  std::string host;
  std::uint16_t port = 0;
  std::string login;  // "name:password", or ""
};

// None when the server is asked directly, also where the environment names a kind of proxy that isn't HTTP.
std::optional<Proxy> proxyFor(const pv::BaseUrl& server);

std::string hostsWithoutProxy();  // with commas between; this machine is always among them

}  // namespace platform
